/*
 * Cuts each glyph out of a rendered page and pairs it with sublines taken from the known line
 * measures, in glyph order.
 */
#include "tests/support/csel_segments.h"

#include <cmath>

namespace zelk::test {

Sublines true_sublines(const RenderedPage& page, int glyph) {
  const training::TrueLine& line = page.lines[page.words[page.glyphs[glyph].word].line];
  const auto rounded = [](float value) { return static_cast<int>(std::lround(value)); };
  // The baseline is taken at the glyph's left edge, so it follows a sloping line.
  return Sublines::from_heights(rounded(line.baseline_at(static_cast<float>(page.glyphs[glyph].box.left))),
                                rounded(line.x_height), rounded(line.cap_height), rounded(line.descender));
}

std::vector<segment_struct> glyph_segments(const RenderedPage& page) {
  std::vector<segment_struct> segments;
  for (int glyph = 0; glyph < std::ssize(page.glyphs); ++glyph) {
    // From page rows to rows of the cropped glyph: baseline 130 with box top 100 becomes 30.
    const Sublines lines = true_sublines(page, glyph).shifted(-page.glyphs[glyph].box.top);
    segments.push_back(pixels_to_segment(to_pixels(glyph_ink(page, glyph)), lines));
  }
  return segments;
}

}  // namespace zelk::test
