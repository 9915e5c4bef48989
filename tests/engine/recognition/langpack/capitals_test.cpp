/*
 * Checks how settle_acronyms chooses between a dictionary word in capitals and the letters that
 * were printed. The fixture lays five clumps in one word, gives the middle classifier choices to
 * one clump, and lets the settling function change the word_lp of two competing readings. The
 * reading with the higher value afterwards is the winner.
 */
#include <gtest/gtest.h>

#include <array>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/model/choice/choice_order.h"
#include "engine/model/font/font_manager.h"
#include "engine/model/word/hypothesis.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/words/acronyms.h"
#include "tests/support/clump_line.h"

namespace zelk {
namespace {

using enum CLASSIFIER_NAME;

class Capitals : public testing::Test {
 protected:
  ~Capitals() override { font_mgr.shutdown(); }

  WORDGRP& word() { return line.word(0); }

  // Letter i is placed on clump i, so a text may have at most five letters. The reading points at
  // choices owned by the groups.
  WORD_CH* read(std::u16string_view text, WordSource source) {
    std::vector<GRPNCH> pairs;
    for (int i = 0; i < std::ssize(text); ++i) {
      CLUMPGRP& group = line.group(i);
      pairs.push_back({&group, group.choices.emplace_back(text[i], RCOMB, 0)});
    }
    WORD_CH* reading = word().hypotheses.emplace_back();
    reading->setup(pairs);
    reading->source = source;
    return reading;
  }

  // Which of them wins, the first being thought the better word.
  std::u16string winner(std::u16string_view better, std::u16string_view other, auto settle) {
    WordPoset slots;
    slots[WordPoset::dictionary] = read(better, WordSource::SYS_DICT);
    slots[WordPoset::top_choice] = read(other, WordSource::TOPCHOICE);
    // Puts the top choice behind at the start, so it can win only if settling changes the values.
    slots[WordPoset::top_choice]->word_lp = -1000;
    settle(slots);
    const bool stays = slots[WordPoset::dictionary]->word_lp > slots[WordPoset::top_choice]->word_lp;
    return slots[stays ? WordPoset::dictionary : WordPoset::top_choice]->string();
  }

  // The boxes stand 2 apart, less than the 10 at which words are broken, so all five fall into one
  // word.
  test::ClumpLine line = [] {
    test::ClumpLine made = test::ClumpLine::of_boxes(
        {{5, 10, 15, 20}, {17, 10, 27, 20}, {29, 10, 39, 20}, {41, 10, 51, 20}, {53, 10, 63, 20}}, {20, 10, 5, 25});
    made.break_words(10);
    return made;
  }();
};

TEST_F(Capitals, AShortWordStaysAsAllClassifiersSeeIt) {
  const auto first_choices = [&](std::u16string_view letters) {
    CLUMPGRP& group = line.group(1);
    group.clear_choices();
    for (int i = 0; i < 3; ++i) {
      insert_choice_into_poset(std::make_unique<CLASS_CH>(std::array{CSEL, PCC, ZPX}[i], 0, letters[i]), group.choices);
    }
  };
  first_choices(u"DDD");
  // All three classifiers see a D in the middle, so the O of the listed word is refused. The
  // mixed-case pair with the same choices is left alone, and one vote for O, from CSEL below, is
  // enough to keep COD.
  EXPECT_EQ(winner(u"COD", u"CDD", settle_acronyms), u"CDD");
  EXPECT_EQ(winner(u"Cod", u"Cdd", settle_acronyms), u"Cod");
  first_choices(u"DOD");
  EXPECT_EQ(winner(u"COD", u"CDD", settle_acronyms), u"COD");
}

}  // namespace
}  // namespace zelk
