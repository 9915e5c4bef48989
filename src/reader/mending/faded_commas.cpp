#include "reader/mending/faded_commas.h"

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "host/language/character_classes.h"
#include "reader/mending/listed_words.h"

namespace zelk::reader {
namespace {

constexpr std::size_t min_stops_amid_sentences = 3;
constexpr std::size_t min_letters_of_word = 4;  // a shorter one may be an abbreviation, as "max" and "art" are

// The first letter of the next word; a space where there is none in the zone, or only the mark of an item, as "b)".
char16_t first_of_next_word(std::span<const LETTER> letters, std::size_t stop) {
  std::size_t next = stop + 1;
  if (next >= letters.size() || !letters[next].is_space()) return u' ';
  while (next < letters.size() && letters[next].is_space()) ++next;
  if (next >= letters.size() || letters[next].zone != letters[stop].zone) return u' ';
  const char16_t second = next + 1 < letters.size() ? letters[next + 1].code : u' ';
  const bool is_item = second == u')' || second == u'.' || (second == u' ' && letters[stop + 1].ends_line());
  return is_item ? u' ' : letters[next].code;
}

// Empty unless it is a whole word that a comma may follow.
std::u16string word_before(std::span<const LETTER> letters, std::size_t stop, const LanguageSet& languages) {
  std::size_t start = stop;
  while (start > 0 && ChrUIsAlpha(letters[start - 1].code)) --start;
  if (stop - start < min_letters_of_word || (start > 0 && !letters[start - 1].is_space())) return {};
  std::u16string word;
  for (std::size_t index = start; index < stop; ++index) word += letters[index].code;
  return ChrUIsLower(word.back()) && is_listed(word, languages) ? word : std::u16string();
}

// On a clean page such stops are true ones, as at the ends of the short entries of a reference card.
bool is_worn(std::span<const LETTER> letters) {
  constexpr double min_share = 0.01;  // of the small letters; clean pages have up to 0.004, worn ones from 0.016
  constexpr int min_error_of_worn_letter = 40;
  const auto is_small = [](const LETTER& letter) { return ChrUIsLower(letter.code); };
  const auto is_worn_letter = [&](const LETTER& letter) {
    return is_small(letter) && letter.error_estimate() > min_error_of_worn_letter;
  };
  return static_cast<double>(std::ranges::count_if(letters, is_worn_letter)) >=
         min_share * static_cast<double>(std::ranges::count_if(letters, is_small));
}

}  // namespace

void restore_faded_commas(CLetterCont& container, const LanguageSet& languages) {
  const std::span<LETTER> letters = container.GetText();
  if (!is_worn(letters)) return;
  std::map<std::u16string, std::vector<std::size_t>> amid_sentences;  // by the word before the stop
  std::size_t sentences = 0;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (letters[index].code != u'.' || letters[index].leader != LeaderKind::none) continue;
    const char16_t next = first_of_next_word(letters, index);
    sentences += ChrUIsUpper(next);
    if (!ChrUIsLower(next)) continue;
    if (const std::u16string word = word_before(letters, index, languages); !word.empty())
      amid_sentences[word].push_back(index);
  }
  // An invoice has "incl. tax" and "incl. postage", but few words have a comma after them twice on a page.
  std::erase_if(amid_sentences, [](const auto& stops) { return stops.second.size() > 1; });
  // Some people write no capitals at all.
  if (amid_sentences.size() < min_stops_amid_sentences || amid_sentences.size() > sentences) return;
  for (const auto& [word, stops] : amid_sentences) container.read_as(u',', letters[stops.front()]);
}

}  // namespace zelk::reader
