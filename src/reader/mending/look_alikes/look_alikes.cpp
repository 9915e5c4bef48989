#include "reader/mending/look_alikes/look_alikes.h"

#include <algorithm>
#include <limits>
#include <string>

#include "host/base/threshold.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/language/utf8.h"
#include "host/services/log.h"
#include "reader/mending/look_alikes/doubtful_word.h"
#include "reader/mending/look_alikes/print_measures.h"
#include "reader/mending/look_alikes/print_witness.h"
#include "reader/mending/look_alikes/text_witness.h"

namespace zelk::reader {
namespace {

// An i in a number is a 1, unless the classifiers are sure of its dot: those of "SiO2" and "i386" have an error of 0,
// and a worn 1 has 28 or more.
constexpr int min_error_without_dot = 25;

// What the text must say of a character for it to show what the others of its kind look like.
constexpr float min_odds_of_example = 5;

// Where the text says as much for the character that was read, no print overrules it, and it need not be measured.
DOUBLE_THRESHOLD look_alikes_sure_text{"look_alikes_sure_text", 3.5};

// What the text must say for a 1 in place of an i, which neither witness knows.
constexpr float min_odds_of_one_for_i = 3;

const LookAlikes* doubted_kind_of(std::span<const LETTER> letters, std::size_t index) {
  const LETTER& letter = letters[index];
  if (letter.code != u'i') return look_alikes_of(latin_twin(letter.code));
  const auto may_be_figure = [&](std::size_t at) {
    return at < letters.size() &&
           (ChrUIsDigit(letters[at].code) || strokes.index_of(letters[at].code) != strokes.readings.npos);
  };
  const bool may_be_one =
      letter.error_estimate() >= min_error_without_dot && (may_be_figure(index - 1) || may_be_figure(index + 1));
  return may_be_one ? &all_look_alikes.front() : nullptr;
}

float odds_of(const Likelihoods& likelihoods, std::size_t best) {
  float next = -std::numeric_limits<float>::max();
  for (std::size_t i = 0; i < likelihoods.size(); ++i)
    if (i != best) next = std::max(next, likelihoods[i]);
  return likelihoods[best] - next;
}

// An i without a dot is like an l, which stands where an i does, and neither changes into the other.
std::size_t place_as_read(const LETTER& letter, const LookAlikes& kind) {
  return kind.index_of(letter.code == u'i' ? u'l' : latin_twin(letter.code));
}

// As the letters of its word are written: Greek and Cyrillic words have an O of their own, also behind a figure.
char16_t in_script_of_word(char16_t reading, std::span<const LETTER> letters, std::size_t at) {
  if (!ChrUIsAlpha(reading)) return reading;
  const auto is_in_word = [&](std::size_t i) { return i < letters.size() && ChrUIsAlNum(letters[i].code); };
  std::size_t start = at;
  while (is_in_word(start - 1)) --start;  // wraps around before the first character
  for (const LANGUAGES language : {LANGUAGES::greek, LANGUAGES::ukrainian}) {
    for (std::size_t i = start; is_in_word(i); ++i) {
      const char16_t letter = letters[i].code;
      if (!is_latin_letter(letter) && ChrUIsAlpha(letter) && in_alphabet(language, letter))
        return look_alike_in(language, reading);
    }
  }
  return reading;
}

// Whether that ring may be an o behind figures, as in "1o de maio" and "2ο", the Greek for "2nd". To the text these are
// tens, but no zero is lower than the figure before it, unless that hangs below the line in old-style type.
bool may_end_ordinal(std::span<const LETTER> letters, std::size_t at) {
  constexpr double max_height = 0.85;      // of the figure's; an o has 0.75
  constexpr std::size_t most_figures = 2;  // "2500" and "6.500" are no ordinals, however worn
  const auto is_figure = [&](std::size_t i) { return i < letters.size() && ChrUIsDigit(letters[i].code); };
  const bool ends_word = at + 1 == letters.size() || !ChrUIsAlNum(letters[at + 1].code);
  std::size_t start = at;
  while (is_figure(start - 1)) --start;  // wraps around before the first character
  const bool follows_point = start > 0 && is_one_of(letters[start - 1].code, u".,") && is_figure(start - 2);
  if (!ends_word || at == start || at - start > most_figures || follows_point) return false;
  const LETTER& letter = letters[at];
  const LETTER& figure = letters[at - 1];
  return letter.height < max_height * figure.height && figure.bottom() - letter.bottom() < letter.height / 10;
}

// What the text says of them. Those of which it is sure become examples of their print.
std::vector<DoubtfulLetter> read_by_text(std::span<const LETTER> letters, std::u16string_view text,
                                         PrintMeasures& print) {
  const TextWitness* witness = TextWitness::instance();
  if (!witness) return {};
  TextQuestions questions(*witness, text);
  std::vector<DoubtfulLetter> doubtful;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    const LookAlikes* kind = doubted_kind_of(letters, i);
    if (!kind) continue;
    const Likelihoods by_text =
        *kind == rings && may_end_ordinal(letters, i) ? Likelihoods{} : questions.likelihoods(i, *kind);
    const std::size_t best = likeliest(by_text);
    if (odds_of(by_text, best) >= min_odds_of_example) print.add_example(i, best);
    doubtful.push_back({.index = i, .kind = kind, .by_text = by_text, .measures = {}});
  }
  return doubtful;
}

// An i becomes a 1 or stays.
bool may_become(char16_t reading, float by_text, const LETTER& letter) {
  return letter.code != u'i' || (reading == u'1' && by_text >= min_odds_of_one_for_i);
}

Doubt weigh(const DoubtfulLetter& doubtful, const Likelihoods& by_print, const LETTER& letter) {
  const LookAlikes& kind = *doubtful.kind;
  Doubt doubt{.index = doubtful.index,
              .kind = &kind,
              .read = place_as_read(letter, kind),
              .by_text = doubtful.by_text,
              .by_print = by_print};
  for (std::size_t i = 0; i < kind.readings.size(); ++i) {
    doubt.odds[i] = doubt.by_text[i] + by_print[i] - doubt.by_text[doubt.read] - by_print[doubt.read];
    if (i != doubt.read && !may_become(kind.readings[i], odds_of(doubt.by_text, i), letter))
      doubt.odds[i] = -std::numeric_limits<float>::infinity();
  }
  return doubt;
}

}  // namespace

std::u16string text_of(std::span<const LETTER> letters) {
  std::u16string text;
  for (const LETTER& letter : letters) text += letter.is_space() && letter.ends_line() ? u'\n' : letter.code;
  return text;
}

std::vector<DoubtfulLetter> doubtful_letters(std::span<const LETTER> letters, const CImage* grey,
                                             const CImage* bilevel) {
  PrintMeasures print(letters, grey, bilevel);
  std::vector<DoubtfulLetter> doubtful = read_by_text(letters, text_of(letters), print);
  for (DoubtfulLetter& letter : doubtful) letter.measures = print.of(letter.index);
  return doubtful;
}

void judge_look_alikes(CLetterCont& container, const CImage* grey, const CImage* bilevel) {
  const PrintWitness* witness = PrintWitness::instance();
  if (!witness) return;
  const std::span<LETTER> letters = container.GetText();
  const std::u16string text = text_of(letters);
  PrintMeasures print(letters, grey, bilevel);
  std::vector<Doubt> doubts;
  for (const DoubtfulLetter& doubtful : read_by_text(letters, text, print)) {
    const auto& [index, kind, by_text, unmeasured] = doubtful;
    const bool is_sure = odds_of(by_text, place_as_read(letters[index], *kind)) > look_alikes_sure_text;
    const Likelihoods by_print =
        is_sure ? Likelihoods{}
                : witness->likelihoods(*kind, by_text, print_inputs(print.of(index), by_text, text, index));
    doubts.push_back(weigh(doubtful, by_print, letters[index]));
  }
  for (std::span<const Doubt> left = doubts; !left.empty();) {
    const DoubtfulWord word(text, left);
    const std::vector<std::size_t> readings = word.judged();
    float by_text = 0;  // what spoke for the word as it was read
    float by_print = 0;
    bool is_changed = false;
    for (std::size_t i = 0; i < readings.size(); ++i) {
      const Doubt& doubt = left[i];
      if (readings[i] == doubt.read) continue;
      is_changed = true;
      by_text += doubt.by_text[doubt.read] - doubt.by_text[readings[i]];
      by_print += doubt.by_print[doubt.read] - doubt.by_print[readings[i]];
      LETTER& letter = letters[doubt.index];
      // Figures among small capitals have the mark of full ones. It would put all of "LU04 764O" in lower case.
      if (ChrUIsDigit(letter.code)) letter.marks.clear(LetterMark::clump_mark);
      container.read_as(in_script_of_word(doubt.kind->readings[readings[i]], letters, doubt.index), letter);
    }
    if (is_changed)
      log_message(LogLevel::correction, "\"%s\" -> \"%s\": text %.1f, print %.1f", to_utf8(word.text()).c_str(),
                  to_utf8(word.text_with(readings)).c_str(), by_text, by_print);
    left = left.subspan(readings.size());
  }
}

}  // namespace zelk::reader
