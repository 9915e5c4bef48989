/*
 * Draws rows of letter-like shapes from filled rectangles and counts them, taking the letters in
 * turn from a fixed pattern.
 */
#include "tests/support/mock_text.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace zelk::test {

int draw_mock_text(CImage& image, const tagRECT& area, const MockText& text) {
  // "b" has an ascender, "p" a descender and "n" neither.
  constexpr std::string_view words = "bnnb nbn. npnnb bn nnbnn. bnpn nb bnnn ";
  const int x_height = text.height * 2 / 3;
  // A height of 30 gives an x-height of 20, a width of 18 and a stroke of 3.
  const int width = text.height * 3 / 5;
  const int stroke = std::max(text.height / 8, 1);
  const auto fill = [&](const tagRECT& rect) { image.FillRect(&rect, text.ink); };
  int shapes = 0;
  std::size_t next = 0;
  // `line` is the foot of the letters before any slope; a row is drawn only if its descenders fit
  // above the bottom.
  for (int line = area.top + text.height; line + text.height / 3 <= area.bottom; line += 2 * text.height) {
    for (int x = area.left; x + width <= area.right; x += width + stroke + 1) {
      const char letter = words[next++ % words.size()];
      const int foot = line + static_cast<int>(std::lround(text.slope * (x - area.left)));
      if (letter == ' ') continue;
      ++shapes;
      if (letter == '.') {
        fill({x, foot - stroke - 1, x + stroke + 1, foot});
        continue;
      }
      const int head = foot - (letter == 'b' ? text.height : x_height);
      // Stem, top bar and right leg overlap, so a letter is one connected shape.
      fill({x, head, x + stroke, foot + (letter == 'p' ? text.height / 3 : 0)});
      fill({x, foot - x_height, x + width, foot - x_height + stroke});
      fill({x + width - stroke, foot - x_height, x + width, foot});
    }
  }
  return shapes;
}

}  // namespace zelk::test
