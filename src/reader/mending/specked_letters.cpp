#include "reader/mending/specked_letters.h"

#include <algorithm>
#include <string_view>

#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

constexpr std::u16string_view capitals_shaped_as_small = u"COSUVWXZ";
constexpr std::u16string_view letters_of_x_height = u"acemnorsuvwxz";

// Of the ink within the x-height. The top of a true capital has a third as much or more.
constexpr double max_speck_share = 0.2;

int ink_in(const tagRECT& area, const CImage& bilevel) {
  const tagRECT inside = area & bilevel.bounds();
  int ink = 0;
  for (int y = inside.top; y < inside.bottom; ++y) {
    for (int x = inside.left; x < inside.right; ++x) ink += bilevel.GetPixel(x, y);
  }
  return ink;
}

// The top of the nearest letter in the same word that shows the x-height.
std::optional<int> x_line_before(std::span<const LETTER> letters, std::size_t index) {
  for (; index > 0 && ChrUIsLower(letters[index - 1].code); --index) {
    if (letters_of_x_height.find(letters[index - 1].code) != letters_of_x_height.npos) return letters[index - 1].top;
  }
  return std::nullopt;
}

}  // namespace

void lower_specked_letters(std::span<LETTER> letters, const CImage& bilevel) {
  for (std::size_t index = 0; index < letters.size(); ++index) {
    LETTER& letter = letters[index];
    if (capitals_shaped_as_small.find(letter.code) == capitals_shaped_as_small.npos) continue;
    const std::optional<int> x_line = x_line_before(letters, index);
    if (!x_line) continue;
    const int above = ink_in({letter.left, letter.top, letter.right(), *x_line}, bilevel);
    const int body = ink_in({letter.left, *x_line, letter.right(), letter.bottom()}, bilevel);
    if (above < max_speck_share * body) letter.code = ChrUConv2Lower(letter.code);
  }
}

}  // namespace zelk::reader
