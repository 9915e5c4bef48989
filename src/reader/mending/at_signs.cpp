/*
 * Turns an a, o or e into "@" when a letter or figure precedes it, the text after it ends like a
 * domain, and its top rises above the small letters of that domain. The domain is found first,
 * because its letters supply the x-height by which both the rise and a possible gap before the
 * sign are measured. Such gaps are collected on the way and removed at the end.
 */
#include "reader/mending/at_signs.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "reader/mending/spaces.h"

namespace zelk::reader {
namespace {

constexpr std::u16string_view likenesses = u"aoe";  // no capital: those of "Visit Green.org" are as high
// These have neither ascenders nor descenders, so their tops and heights give the x-height.
constexpr std::u16string_view low_letters = u"acemnorsuvwxz";

bool is_in_address(const LETTER& letter) {
  return ChrUIsAlNum(letter.code) || letter.code == u'.' || letter.code == u'-' || letter.code == u'_';
}

// Of the characters from `first`, as far as an address may go on; nothing unless they end like "example.co.uk".
std::optional<std::size_t> end_of_domain(std::span<const LETTER> letters, std::size_t first) {
  constexpr std::size_t min_name = 3;
  constexpr std::size_t longest_ending = 4;
  std::size_t end = first;
  while (end < letters.size() && is_in_address(letters[end])) ++end;
  while (end > first && letters[end - 1].code == u'.') --end;
  std::size_t ending = end;
  while (ending > first && ChrUIsLower(letters[ending - 1].code)) --ending;
  const std::size_t length = end - ending;
  // In "example.co.uk." the last point is dropped and the ending is "uk", so the result is first +
  // 13. "ex.de" is refused, as its name has fewer than three characters. The lower bound on the
  // ending also keeps the two reads before it within the text.
  const bool is_domain = length >= 2 && length <= longest_ending && ending >= first + min_name + 1 &&
                         letters[ending - 1].code == u'.' && ChrUIsAlNum(letters[ending - 2].code);
  return is_domain ? std::optional(end) : std::nullopt;
}

struct XHeight {
  int top;
  int height;
};

std::optional<XHeight> x_height_of(std::span<const LETTER> word) {
  std::vector<int> tops;
  std::vector<int> heights;
  for (const LETTER& letter : word) {
    if (low_letters.find(letter.code) == low_letters.npos) continue;
    tops.push_back(letter.top);
    heights.push_back(letter.height);
  }
  if (tops.size() < 3) return std::nullopt;
  return XHeight{median_of(tops), median_of(heights)};
}

}  // namespace

void read_worn_at_signs(CLetterCont& container) {
  constexpr double min_rise = 0.15;    // of the x-height, as is the next
  constexpr double widest_gap = 0.65;  // that may have passed for a space; those between words begin at 0.75
  const std::span<LETTER> letters = container.GetText();
  std::vector<std::size_t> gaps;
  for (std::size_t index = 1; index + 1 < letters.size(); ++index) {
    LETTER& letter = letters[index];
    if (likenesses.find(letter.code) == likenesses.npos) continue;
    // A space at index 0 has no letter before it, so index must exceed 1 for the step back by 2.
    const bool follows_gap = letters[index - 1].is_space() && !letters[index - 1].ends_line() && index > 1;
    const LETTER& before = letters[index - (follows_gap ? 2 : 1)];
    if (!ChrUIsAlNum(before.code)) continue;
    const std::optional<std::size_t> end = end_of_domain(letters, index + 1);
    if (!end) continue;
    const std::optional<XHeight> usual = x_height_of(letters.subspan(index + 1, *end - index - 1));
    // Tops grow downwards, so a higher letter has the smaller one. At an x-height of 20 the rise
    // must be 3 and the gap at most 13; at 10 the floor of 2 replaces 1.5.
    if (!usual || usual->top - letter.top < std::max(min_rise * usual->height, 2.0) ||
        (follows_gap && letter.left - before.right() > widest_gap * usual->height))
      continue;
    container.read_as(u'@', letter);
    if (follows_gap) gaps.push_back(index - 1);
  }
  // Taking spaces out earlier would shift the places that the loop still uses.
  take_out_spaces(container, gaps);
}

}  // namespace zelk::reader
