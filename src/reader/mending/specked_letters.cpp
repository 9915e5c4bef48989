#include "reader/mending/specked_letters.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk::reader {
namespace {

constexpr std::u16string_view capitals_shaped_as_small = u"COSUVWXZ";
constexpr std::u16string_view letters_of_x_height = u"acemnorsuvwxz";

int ink_in(const tagRECT& area, const CImage& bilevel) {
  const tagRECT inside = area & bilevel.bounds();
  int ink = 0;
  for (int y = inside.top; y < inside.bottom; ++y) {
    for (int x = inside.left; x < inside.right; ++x) ink += bilevel.GetPixel(x, y);
  }
  return ink;
}

bool has_x_height(const LETTER& letter) { return is_one_of(letter.code, letters_of_x_height); }

// The top of a letter in the same word that shows the x-height. The first letter may well be a capital.
std::optional<int> x_line_beside(std::span<const LETTER> letters, std::size_t index) {
  if (index == 0 || !ChrUIsAlpha(letters[index - 1].code)) return std::nullopt;
  for (std::size_t i = index; i > 0 && ChrUIsLower(letters[i - 1].code); --i) {
    if (has_x_height(letters[i - 1])) return letters[i - 1].top;
  }
  for (std::size_t i = index + 1; i < letters.size() && ChrUIsLower(letters[i].code); ++i) {
    if (has_x_height(letters[i])) return letters[i].top;
  }
  return std::nullopt;
}

// As in "tO" and "Of" amid a line: the middle one of the nearest letters that show the x-height, since specks may lie
// over those, too.
std::optional<int> x_line_around(std::span<const LETTER> letters, std::size_t index) {
  constexpr std::size_t letters_asked = 3;
  constexpr std::size_t longest_reach = 12;
  const LETTER& letter = letters[index];
  const char16_t before = index > 0 ? letters[index - 1].code : u' ';
  const char16_t after = index + 1 < letters.size() ? letters[index + 1].code : u' ';
  if (ChrUIsUpper(before) || ChrUIsUpper(after) || !(ChrUIsLower(before) || ChrUIsLower(after))) return std::nullopt;
  std::vector<int> tops;
  const auto is_on_line = [&](const LETTER& other) {
    return other.zone == letter.zone && other.size == letter.size &&
           8 * std::abs(other.baseline - letter.baseline) < letter.size;
  };
  const auto ask = [&](std::size_t i) {
    if (i < letters.size() && has_x_height(letters[i]) && is_on_line(letters[i])) tops.push_back(letters[i].top);
  };
  for (std::size_t reach = 1; reach <= longest_reach && tops.size() < letters_asked; ++reach) {
    ask(index - reach);
    ask(index + reach);
  }
  if (tops.size() < letters_asked) return std::nullopt;
  return median_of(std::move(tops));
}

// "ViSit" has no other letter of x-height, but a true capital would be as high as the first.
bool is_lower_than_first_capital(std::span<const LETTER> letters, std::size_t index) {
  constexpr double min_step = 0.1;  // of the first capital's height
  std::size_t first = index;
  while (first > 0 && ChrUIsLower(letters[first - 1].code)) --first;
  if (first == 0 || first == index || !ChrUIsUpper(letters[first - 1].code)) return false;
  const LETTER& capital = letters[first - 1];
  return letters[index].top - capital.top >= min_step * capital.height && letters[index].height < capital.height;
}

// Of small capitals, recognition takes those for small letters that have their shape, and leaves the others: "PLus".
bool is_small_capital(std::span<const LETTER> letters, std::size_t index) {
  constexpr double min_step = 0.15;  // of the full capital's height
  constexpr double tolerance = 0.1;  // of the letter's own
  const LETTER& letter = letters[index];
  const std::optional<int> x_line = x_line_beside(letters, index);
  if (!x_line || !ChrUIsUpper(letter.code) || !ChrUIsUpper(letters[index - 1].code)) return false;
  const LETTER& full = letters[index - 1];
  return letter.top - full.top >= min_step * full.height && std::abs(letter.top - *x_line) <= tolerance * letter.height;
}

// Whether the strokes go on above the x-line, and not just a speck or the roundness of the letter.
bool reaches_above(int x_line, const tagRECT& letter, const CImage& bilevel) {
  constexpr double max_rise = 0.1;  // of a small letter, in its height
  // Of the ink in a row below the x-line. Specks have 0.3, and the top of a capital begins at 0.54.
  constexpr double min_density = 0.42;
  const int rise = x_line - letter.top;
  if (rise <= max_rise * letter.height()) return false;
  const double above = ink_in({letter.left, letter.top, letter.right, x_line}, bilevel);
  const double body = ink_in({letter.left, x_line, letter.right, letter.bottom}, bilevel);
  return above / rise >= min_density * body / std::max(letter.bottom - x_line, 1);
}

}  // namespace

void lower_specked_letters(CLetterCont& container, const CImage& bilevel) {
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t index = 0; index < letters.size(); ++index) {
    LETTER& letter = letters[index];
    if (!is_one_of(letter.code, capitals_shaped_as_small)) {
      if (is_small_capital(letters, index)) container.read_as(ChrUConv2Lower(letter.code), letter);
      continue;
    }
    std::optional<int> x_line = x_line_beside(letters, index);
    if (!x_line && is_lower_than_first_capital(letters, index)) {
      container.read_as(ChrUConv2Lower(letter.code), letter);
      continue;
    }
    if (!x_line) x_line = x_line_around(letters, index);
    if (!x_line) continue;
    // The arm of a "Y" or "f" may reach over the letter.
    const int free_left =
        index > 0 ? std::clamp<int>(letters[index - 1].right(), letter.left, letter.right()) : letter.left;
    const tagRECT free_part{free_left, letter.top, letter.right(), letter.bottom()};
    if (!reaches_above(*x_line, free_part, bilevel)) container.read_as(ChrUConv2Lower(letter.code), letter);
  }
}

}  // namespace zelk::reader
