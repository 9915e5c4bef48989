// A printed line as clumps that know their sublines, and which letter each pixel came from.
#pragma once

#include <cmath>

#include "engine/recognition/chop/vector/chop_points.h"
#include "tests/support/clump_line.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {

inline Sublines true_sublines(const RenderedPage& page) {
  const training::TrueLine& line = page.lines.front();
  const auto rounded = [](float value) { return static_cast<int>(std::lround(value)); };
  return Sublines::from_heights(rounded(line.origin.y), rounded(line.x_height), rounded(line.cap_height),
                                rounded(std::abs(line.descender)));
}

struct PrintedLine : ClumpLine {
  explicit PrintedLine(RenderedPage printed)
      : ClumpLine(bilevel_pixels(printed), true_sublines(printed)), page(std::move(printed)) {}

  void find_seams() {
    for (CLUMP* clump : ink()) VECT_CHOP::vchop_clump(*clump);
  }

  int area() {
    int sum = 0;
    for (const CLUMP* clump : ink()) sum += clump->area();
    return sum;
  }

  // Whether the two pieces hold most of the first and of the second letter, going by their boxes.
  bool are_first_two_letters(const ChopPieces& pieces) const {
    constexpr int tolerance = 3;
    return pieces && std::abs(pieces.first->box.right - page.glyphs[0].box.right) <= tolerance &&
           std::abs(pieces.second->box.left - page.glyphs[1].box.left) <= tolerance;
  }

  RenderedPage page;
};

// Two letters, set just tight enough to be one shape.
inline RenderedPage touching_pair(std::u16string_view pair, const char* font) {
  for (float tracking = 0;; tracking -= 0.015f) {
    RenderedPage page = render_line(pair, {.font = font, .tracking = tracking});
    if (ClumpLine(bilevel_pixels(page)).ink().size() == 1) return page;
  }
}

// Erases a column of the first letter, at that share of its width.
inline RenderedPage broken_at(RenderedPage page, double share) {
  const auto box = page.glyphs[0].box;
  const int x = box.left + static_cast<int>(share * (box.right - box.left));
  for (int y = box.top; y < box.bottom; ++y) page.ink.at(x, y) = 0;
  return page;
}

}  // namespace zelk::test
