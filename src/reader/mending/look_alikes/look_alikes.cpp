#include "reader/mending/look_alikes/look_alikes.h"

#include <algorithm>
#include <array>
#include <functional>
#include <iterator>
#include <limits>
#include <string>

#include "host/base/threshold.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/utf8.h"
#include "host/services/log.h"
#include "reader/mending/look_alikes/print_measures.h"
#include "reader/mending/look_alikes/print_witness.h"
#include "reader/mending/look_alikes/text_witness.h"

namespace zelk::reader {
namespace {

// An i of which the classifiers saw so little has no dot, and was only chosen for the word that it makes.
constexpr int min_error_without_dot = 70;

// What the text must say of a character for it to show what the others of its kind look like.
constexpr float min_odds_of_example = 5;

// Below it, the character stays as recognition read it.
DOUBLE_THRESHOLD look_alikes_min_odds{"look_alikes_min_odds", 1};

// Recognition went by the print, too. Where the text says as much for the character that was read, it stands, or the
// print of a screen would make a "τΟ" of "το" (6.3 or more), but not an "OHz" of "0Hz" (4 to 6). Typewriter type is
// worn more often, and would make a "by1" of "byl" (3.6).
DOUBLE_THRESHOLD look_alikes_sure_text{"look_alikes_sure_text", 6};
DOUBLE_THRESHOLD look_alikes_sure_typed_text{"look_alikes_sure_typed_text", 3};

// What the text must say for a 1 in place of an i, which neither witness knows.
constexpr float min_odds_of_one_for_i = 3;

const LookAlikes* doubted_kind_of(std::span<const LETTER> letters, std::size_t index) {
  const LETTER& letter = letters[index];
  if (letter.code != u'i') return look_alikes_of(latin_twin(letter.code));
  const bool is_before_figure = index + 1 < letters.size() && ChrUIsDigit(letters[index + 1].code);
  const bool may_lack_dot = is_before_figure || letter.error_estimate() >= min_error_without_dot;
  return may_lack_dot ? look_alikes_of(u'l') : nullptr;
}

float odds_of(const Likelihoods& likelihoods, std::size_t best) {
  float next = -std::numeric_limits<float>::max();
  for (std::size_t i = 0; i < likelihoods.size(); ++i)
    if (i != best) next = std::max(next, likelihoods[i]);
  return likelihoods[best] - next;
}

std::size_t best_of(const Likelihoods& likelihoods) {
  return std::ranges::max_element(likelihoods) - likelihoods.begin();
}

// An i without a dot is like an l, which stands where an i does, and neither changes into the other.
std::size_t place_as_read(const LETTER& letter, const LookAlikes& kind) {
  return kind.index_of(letter.code == u'i' ? u'l' : latin_twin(letter.code));
}

// As the letters beside it are written: a Greek or Cyrillic word has an O of its own.
char16_t in_script_of_word(char16_t reading, std::span<const LETTER> letters, std::size_t at) {
  if (!ChrUIsAlpha(reading)) return reading;
  for (const LANGUAGES language : {LANGUAGES::greek, LANGUAGES::ukrainian}) {
    const auto is_of_script = [&](std::size_t i) {
      return i < letters.size() && !is_latin_letter(letters[i].code) && ChrUIsAlpha(letters[i].code) &&
             in_alphabet(language, letters[i].code);
    };
    if (is_of_script(at - 1) || is_of_script(at + 1)) return look_alike_in(language, reading);
  }
  return reading;
}

// Many typewriters have no key for the 1, and some none for the 0: their typists wrote "l942" and "lOO". It shows in
// what the text is sure to mean by a figure.
bool prints_letters_for_figures(std::span<const LETTER> letters, std::span<const DoubtfulLetter> doubtful,
                                const LookAlikes& kind) {
  int as_letters = 0;
  int as_figures = 0;
  for (const DoubtfulLetter& doubt : doubtful) {
    const std::size_t best = best_of(doubt.by_text);
    if (*doubt.kind != kind || !ChrUIsDigit(kind.readings[best]) || odds_of(doubt.by_text, best) < min_odds_of_example)
      continue;
    const LETTER& letter = letters[doubt.index];
    const char16_t seen = letter.clear_reading ? letter.clear_reading : letter.code;
    ++(ChrUIsDigit(seen) ? as_figures : as_letters);
  }
  return as_letters > as_figures;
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
    const Likelihoods by_text = questions.likelihoods(i, *kind);
    const std::size_t best = best_of(by_text);
    if (odds_of(by_text, best) >= min_odds_of_example) print.add_example(i, best);
    doubtful.push_back({.index = i, .kind = kind, .by_text = by_text, .measures = {}});
  }
  return doubtful;
}

// For the log: how much spoke for the word as it was read, against what it has become.
class Evidence {
 public:
  explicit Evidence(std::span<const LETTER> letters)
      : letters_(letters), before_(log_enabled(LogLevel::correction) ? text_of(letters) : u"") {}
  Evidence(const Evidence&) = delete;
  Evidence& operator=(const Evidence&) = delete;
  ~Evidence() { tell(); }

  void note(std::size_t index, float by_text, float by_print) {
    if (before_.empty()) return;
    if (index >= end_) {
      tell();
      const auto is_gap = [](char16_t c) { return c == u' ' || c == u'\n'; };
      const auto place = before_.begin() + static_cast<std::ptrdiff_t>(index);
      start_ = std::find_if(std::make_reverse_iterator(place), before_.rend(), is_gap).base() - before_.begin();
      end_ = std::find_if(place, before_.end(), is_gap) - before_.begin();
    }
    by_text_ += by_text;
    by_print_ += by_print;
  }

 private:
  void tell() {
    if (end_ == 0) return;
    log_message(LogLevel::correction, "\"%s\" -> \"%s\": text %.1f, print %.1f",
                to_utf8(before_.substr(start_, end_ - start_)).c_str(),
                to_utf8(text_of(letters_.subspan(start_, end_ - start_))).c_str(), by_text_, by_print_);
    by_text_ = by_print_ = 0;
  }

  std::span<const LETTER> letters_;
  const std::u16string before_;
  std::size_t start_ = 0;  // of the word that was changed last
  std::size_t end_ = 0;
  float by_text_ = 0;
  float by_print_ = 0;
};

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
  Evidence evidence(letters);
  PrintMeasures print(letters, grey, bilevel);
  const std::vector<DoubtfulLetter> doubtful = read_by_text(letters, text, print);
  std::array<bool, all_look_alikes.size()> lacks_figure{};
  std::ranges::transform(all_look_alikes, lacks_figure.begin(),
                         [&](const LookAlikes& kind) { return prints_letters_for_figures(letters, doubtful, kind); });
  for (const auto& [index, kind, by_text, unmeasured] : doubtful) {
    const std::size_t read = place_as_read(letters[index], *kind);
    const bool is_typed = letters[index].style.has(LetterStyle::fixed_pitch);
    const double sure_text = is_typed ? look_alikes_sure_typed_text : look_alikes_sure_text;
    if (odds_of(by_text, read) > sure_text) continue;
    Likelihoods by_print = witness->likelihoods(*kind, by_text, print_inputs(print.of(index), by_text, text, index));
    const bool is_typed_for_figure = lacks_figure[kind - all_look_alikes.data()];
    if (is_typed_for_figure) {
      float& of_figure = by_print[std::ranges::find_if(kind->readings, ChrUIsDigit) - kind->readings.begin()];
      of_figure = std::max(of_figure, *std::ranges::max_element(by_print));
    }
    Likelihoods sums;
    std::ranges::transform(by_text, by_print, sums.begin(), std::plus());
    const std::size_t best = best_of(sums);
    const bool begins_number = is_typed_for_figure && ChrUIsDigit(kind->readings[best]) &&
                               (index == 0 || !ChrUIsAlpha(letters[index - 1].code));
    if (best == read || by_text[read] - by_text[best] > sure_text) continue;
    const double min_odds = begins_number ? 0 : look_alikes_min_odds;  // recognition had no more to go by
    if (sums[best] - sums[read] < min_odds) continue;
    if (letters[index].code == u'i' && (kind->readings[best] != u'1' || odds_of(by_text, best) < min_odds_of_one_for_i))
      continue;
    evidence.note(index, by_text[read] - by_text[best], by_print[read] - by_print[best]);
    // Figures among small capitals have the mark of full ones. It would put all of "LU04 764O" in lower case.
    if (ChrUIsDigit(letters[index].code)) letters[index].marks.clear(LetterMark::clump_mark);
    container.read_as(in_script_of_word(kind->readings[best], letters, index), letters[index]);
  }
}

}  // namespace zelk::reader
