#include "reader/mending/look_alikes/look_alikes.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "host/base/threshold.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "host/services/trained_file.h"
#include "reader/mending/listed_words.h"
#include "reader/mending/look_alikes/print_measures.h"
#include "reader/mending/look_alikes/print_witness.h"
#include "reader/mending/look_alikes/text_witness.h"

namespace zelk::reader {
namespace {

// Where the text says as much for the character that was read, no print overrules it, and it need not be measured.
DOUBLE_THRESHOLD look_alikes_sure_text{"look_alikes_sure_text", 3.5};
// The same in a code. Codes hold more surprises: among sums, the text would take the diagnosis "I48.0" for "148.0".
DOUBLE_THRESHOLD look_alikes_sure_text_of_code{"look_alikes_sure_text_of_code", 7};

constexpr float surely_not = -20;  // a log-likelihood

// Those that resemble nothing else.
std::ptrdiff_t clear_small_letters(std::u16string_view word) {
  return std::ranges::count_if(word,
                               [](char16_t c) { return ChrUIsLower(c) && look_alikes_of(latin_twin(c)).empty(); });
}

// Whatever a worn sum looks like, no letter stands in it but at its start.
double sure_text_at(std::u16string_view text, std::size_t place) {
  const std::u16string_view word = word_around(text, place);
  const bool has_clear_capital =
      std::ranges::any_of(word, [](char16_t c) { return ChrUIsUpper(c) && look_alikes_of(latin_twin(c)).empty(); });
  const bool may_be_code = has_clear_capital || word.data() == text.data() + place;
  return may_be_code && clear_small_letters(word) == 0 ? look_alikes_sure_text_of_code : look_alikes_sure_text;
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

// As the zeros of "Opt02" and "Bay00". Formulas have an O among figures, but no two small letters before them.
bool is_in_number_behind_word(std::u16string_view text, std::size_t at) {
  const auto is_figure = [&](std::size_t i) { return i < text.size() && (ChrUIsDigit(text[i]) || text[i] == u'O'); };
  std::size_t start = at;
  while (start > 0 && is_figure(start - 1)) --start;
  const bool follows_word = start >= 2 && ChrUIsLower(text[start - 1]) && ChrUIsLower(text[start - 2]);
  return follows_word && (start < at || is_figure(at + 1));
}

// There, a lone stroke is mostly a 1, and seldom the l of "where l is the length". In small print, a 1 with a level
// flag looks like the l of typewriters: "Fry l onion". Behind a figure an l stands for litres.
bool is_lone_between_words(std::u16string_view text, std::size_t at) {
  const std::size_t start = text.rfind(u'\n', at) + 1;  // 0 if there is none
  const bool begins_line = at == start && (start < 2 || !ChrUIsDigit(text[start - 2]));
  const bool follows_word = at >= start + 2 && text[at - 1] == u' ' && ChrUIsLower(text[at - 2]);
  return (begins_line || follows_word) && at + 2 < text.size() && text[at + 1] == u' ' && ChrUIsLower(text[at + 2]);
}

// The language whose alphabet most letters are in, apart from those in question; English for the Latin one.
LANGUAGES main_alphabet(std::u16string_view text) {
  std::ptrdiff_t latin = 0;
  std::ptrdiff_t greek = 0;
  std::ptrdiff_t cyrillic = 0;
  for (const char16_t letter : text) {
    if (!ChrUIsAlpha(letter) || !look_alikes_of(letter).empty()) continue;
    const Script script = ChrUGetChrInfo(letter).value_or(ChrInfo{}).script;
    ++(script == Script::greek ? greek : script == Script::cyrillic ? cyrillic : latin);
  }
  if (latin >= greek + cyrillic) return LANGUAGES::english;
  return greek > cyrillic ? LANGUAGES::greek : LANGUAGES::ukrainian;
}

// Greek and Cyrillic words have an O of their own. One without other letters, as the "ООО" before the name of a Russian
// company or the Greek "88ο", is written as its line. But the I of "I25.1" is Latin everywhere.
char16_t in_alphabet_around(std::u16string_view text, std::size_t at, char16_t reading) {
  const std::u16string_view word = word_around(text, at);
  const auto is_no_ring = [](char16_t c) { return ChrUIsAlpha(c) && look_alikes_of(latin_twin(c)) != rings; };
  if (is_no_ring(reading) || std::ranges::any_of(word, is_no_ring)) return look_alike_in(main_alphabet(word), reading);
  const std::size_t start = text.rfind(u'\n', at) + 1;  // 0 if there is none
  const std::u16string_view line = text.substr(start, text.find(u'\n', at) - start);
  return look_alike_in(main_alphabet(std::ranges::any_of(line, ChrUIsAlpha) ? line : text), reading);
}

bool is_listed_with(std::size_t reading, const Doubt& doubt, std::u16string_view text, const LanguageSet& languages) {
  const std::u16string_view around = word_around(text, doubt.index);
  std::u16string word(around);
  word[doubt.index - (around.data() - text.data())] = in_alphabet_around(text, doubt.index, doubt.kind[reading]);
  if (std::ranges::any_of(word.substr(1), ChrUIsUpper)) return false;
  const EntryFlag spelling = ChrUIsUpper(word.front()) ? EntryFlag::capitalised : EntryFlag::lower_case;
  return std::ranges::any_of(languages.list(),
                             [&](LANGUAGES language) { return spellings_of(word, language).has(spelling); });
}

// Where the text calls for another character than was read, and only one of them makes a word, that one is right. The
// o of a worn "according" may be as large as a capital, and a rare name may teach the text that "Ioans" is likelier
// than "loans". Words as short as "Ox" and "Is" turn up by chance.
std::optional<std::size_t> reading_by_dictionary(const Doubt& doubt, std::u16string_view text,
                                                 const LanguageSet& languages) {
  constexpr int fewest_clear_letters = 3;
  const std::size_t other = likeliest(doubt.by_text);
  if (other == doubt.read || clear_small_letters(word_around(text, doubt.index)) < fewest_clear_letters) return {};
  const bool is_word = is_listed_with(doubt.read, doubt, text, languages);
  if (is_word == is_listed_with(other, doubt, text, languages)) return {};
  return is_word ? doubt.read : other;
}

}  // namespace

std::vector<Doubt> find_doubts(std::span<const LETTER> letters, std::u16string_view text) {
  const TextWitness* witness = learnt_from_data_folder<TextWitness>();
  if (!witness) return {};
  TextQuestions questions(*witness, text);
  std::vector<Doubt> doubts;
  for (std::size_t i = 0; i < letters.size(); ++i) {
    const char16_t read = latin_twin(letters[i].code);
    const std::u16string_view kind = look_alikes_of(read);
    if (kind.empty()) continue;
    Likelihoods by_text{};
    if (kind != rings || !may_end_ordinal(letters, i)) by_text = questions.likelihoods(i, kind);
    if (kind == rings && is_in_number_behind_word(text, i)) by_text[rings.find(u'O')] = surely_not;
    doubts.push_back({.index = i, .kind = kind, .read = kind.find(read), .by_text = by_text, .by_both = by_text});
  }
  return doubts;
}

void judge_look_alikes(CLetterCont& container, const LanguageSet& languages, const CImage* grey,
                       const CImage* bilevel) {
  const PrintWitness* witness = learnt_from_data_folder<PrintWitness>();
  if (!witness) return;
  const std::span<LETTER> letters = container.GetText();
  const std::u16string text = text_of(letters);
  std::vector<Doubt> doubts = find_doubts(letters, text);
  const PrintMeasures measures_of = print_measures(letters, doubts, grey, bilevel);
  for (Doubt& doubt : doubts) {
    if (const std::optional<std::size_t> reading = reading_by_dictionary(doubt, text, languages)) {
      doubt.by_both.fill(surely_not);
      doubt.by_both[*reading] = 0;
    } else if (odds_of(doubt.read, doubt.by_text) <= sure_text_at(text, doubt.index)) {
      const std::vector<float> inputs = print_inputs(measures_of(doubt), doubt.by_text, text, doubt.index);
      const std::optional<Likelihoods> by_both = witness->by_both(doubt.kind, doubt.by_text, inputs);
      if (!by_both) return warn_damaged_data_file(data_path(PrintWitness::file_name));
      doubt.by_both = *by_both;
      // With 2, one in sixteen l's of such formulas would become a number.
      constexpr float odds_for_one = 1.25F;
      if (doubt.kind == strokes && is_lone_between_words(text, doubt.index))
        doubt.by_both[strokes.find(u'1')] += odds_for_one;
    }
  }
  const std::u16string best = judged(text, doubts);
  for (const Doubt& doubt : doubts) {
    const char16_t reading = best[doubt.index];
    if (reading == doubt.kind[doubt.read]) continue;
    LETTER& letter = letters[doubt.index];
    // Figures among small capitals have the mark of full ones. It would put all of "LU04 764O" in lower case.
    if (ChrUIsDigit(letter.code)) letter.marks.clear(LetterMark::clump_mark);
    container.read_as(in_alphabet_around(text, doubt.index, reading), letter);
  }
}

}  // namespace zelk::reader
