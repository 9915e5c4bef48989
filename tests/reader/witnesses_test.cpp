// The judges of look-alikes, with the files that are committed.

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "host/base/checksum_trailer.h"
#include "host/language/utf8.h"
#include "reader/mending/look_alikes/doubts.h"
#include "reader/mending/look_alikes/print_witness.h"
#include "reader/mending/look_alikes/text_witness.h"
#include "tests/support/paths.h"
#include "training/corpus/random.h"

namespace zelk::reader {
namespace {

LoadedFile committed(std::string_view name) { return LoadedFile::open(test::source_folder() / "data" / name).value(); }

Likelihoods by_text(std::u16string_view text, std::size_t place, std::u16string_view kind) {
  static const TextWitness witness = TextWitness::parse(committed(TextWitness::file_name).bytes()).value();
  return TextQuestions(witness, text).likelihoods(place, kind);
}

// By how much the text speaks for the character in square brackets, against the likeliest other.
float odds_by_text(std::u16string text) {
  const std::size_t place = text.find(u'[');
  const char16_t truth = text.at(place + 1);
  text.replace(place, 3, 1, truth);
  const std::u16string_view kind = look_alikes_of(truth);
  return odds_of(kind.find(truth), by_text(text, place, kind));
}

TEST(TextWitness, TellsLookAlikesByWhatStandsAround) {
  constexpr std::u16string_view texts[] = {
      u"on [0]1Aug2018 at noon", u"on 01Aug2[0]18 at noon", u"sales of $36.[0]bn",   u"a glass of c[o]ld water",
      u"THE HIST[O]RY OF ROME",  u"LEEDS LS1 [0]AB",        u"ЛЕНИНГРАД И М[O]СКВА", u"the C[O]2 in the air",
      u"when [I] was young",     u"Louis X[I]V of France",  u"he wa[l]ked home",     u"page [1]24 of 300",
      u"Friday, [1]0 October",   u"wanted t[o] go home",    u"two paralle[l] lines", u"since 5 May 194[1] when",
      u"в мае 2[0]19 года",      u"сумма 3[0] руб.",
  };
  for (const std::u16string_view text : texts) {
    EXPECT_GT(odds_by_text(std::u16string(text)), 1) << to_utf8(text);
  }
}

TEST(TextWitness, LeavesOpenWhatTheTextDoesNotTell) {
  for (const std::u16string_view text : {u"code 7K[O]X4W", u"[I]", u"serial ZT5[0]KE"})
    EXPECT_LT(std::abs(odds_by_text(std::u16string(text))), 3) << to_utf8(text);
}

TEST(TextWitness, TakesNoNoticeOfWhichLookAlikeWasRead) {
  EXPECT_EQ(by_text(u"5 July 2O1O", 8, rings), by_text(u"5 Ju1y 20l0", 8, rings));
}

TEST(PrintWitness, SaysNothingWithoutTheMeasuresItHasLearnt) {
  const PrintWitness witness = PrintWitness::parse(committed(PrintWitness::file_name).bytes()).value();
  EXPECT_FALSE(witness.by_both(rings, {0, -5, -7}, {}));
}

// Without its checksum, damage gets as far as the parser. It may go unnoticed, but must do no harm.
template <class Witness>
void read_damaged(const auto& ask) {
  const LoadedFile file = committed(Witness::file_name);
  EXPECT_TRUE(Witness::parse(file.bytes()));
  const ByteSpan contents = checked_contents(file.bytes());
  training::Random random(1);
  for (int round = 0; round < 200; ++round) {
    std::vector<std::uint8_t> damaged(contents.begin(), contents.end());
    if (round % 4 == 0) {
      damaged.resize(random.below(damaged.size()));
      EXPECT_FALSE(Witness::parse(damaged));
      continue;
    }
    const std::size_t reach = round % 4 == 1 ? 100 : damaged.size();
    for (int count = 0; count < 4; ++count) damaged[random.below(reach)] = static_cast<std::uint8_t>(random.below(256));
    if (const std::optional<Witness> witness = Witness::parse(damaged)) ask(*witness);
  }
}

TEST(Witnesses, SurviveDamagedFiles) {
  read_damaged<TextWitness>([](const TextWitness& witness) {
    for (const std::u16string_view kind : {strokes, rings}) TextQuestions(witness, u"No. 10 O'l").likelihoods(4, kind);
  });
  read_damaged<PrintWitness>([](const PrintWitness& witness) {
    for (std::size_t count = 0; count < 200; ++count) witness.by_both(rings, {}, std::vector<float>(count, 0.5f));
  });
}

// What the witnesses say of a word's doubtful characters, and what comes of it.
struct DoubtfulWordCase {
  std::u16string_view text;
  std::vector<Likelihoods> odds;  // one for each look-alike of the text
  std::u16string_view judged;
};

TEST(DoubtfulWord, MixesSortsOfCharactersOnlyWhereTheOddsAreClear) {
  constexpr float never = -9;
  const DoubtfulWordCase cases[] = {
      {u"ll", {{2.2f, 0, 4.5f}, {never, 0, -0.7f}}, u"11"},
      {u"to", {{never, 1.9f, 0}}, u"to"},
      {u"to", {{never, 3, 0}}, u"t0"},
      {u"t0", {{never, 0, 0}}, u"to"},
      {u"21", {{never, 1.6f, 0}}, u"21"},
      {u"lst", {{never, 0, 2.1f}}, u"1st"},
      {u"HVBORK", {{0, 1.1f, never}}, u"HVB0RK"},
      {u"7KO", {{0, 1.2f, never}}, u"7K0"},
      {u"I", {{0, never, 0.9f}}, u"I"},
      {u"I", {{0, never, 1.1f}}, u"1"},
      {u"Ill", {{0, never, never}, {0.6f, 0, never}, {2.2f, 0, never}}, u"III"},
      {u"Ill", {{0, never, never}, {never, 0, never}, {1.5f, 0, never}}, u"Ill"},
      {u"mailId", {{never, 0, never}, {3, 0, never}}, u"mailId"},
  };
  for (const DoubtfulWordCase& word : cases) {
    std::u16string text = u"5 " + std::u16string(word.text) + u" o";
    std::vector<Doubt> doubts;
    for (std::size_t at = 0; at < text.size(); ++at) {
      const std::u16string_view kind = look_alikes_of(text[at]);
      if (kind.empty()) continue;
      const Likelihoods odds = doubts.size() < word.odds.size() ? word.odds[doubts.size()] : Likelihoods{9, 9, 0};
      doubts.push_back({.index = at, .kind = kind, .read = kind.find(text[at]), .by_both = odds});
    }
    text = judged(text, doubts);
    EXPECT_EQ(to_utf8(text.substr(2, word.text.size())), to_utf8(word.judged));
  }
}

}  // namespace
}  // namespace zelk::reader
