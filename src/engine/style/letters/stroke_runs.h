// Measures of a letter's weight, taken from the runs of ink in its box on the page.
#pragma once

#include <optional>

#include "engine/style/letters/galley_letter.h"

namespace zelk::style {

// Answers the number of ink pixels, and sets the letter's stroke width where its character has upright strokes.
int measure_letter_ink(GalleyLetter& letter, const CImage& image);

enum class Along { rows, columns };

// The white that lies between strokes, and the ink, in pixels.
int row_gap_total(const GalleyLetter& letter, const CImage& image);
int column_gap_total(const GalleyLetter& letter, const CImage& image);
int row_ink_total(const GalleyLetter& letter, const CImage& image);
// The one in percent of the other; nothing for a blank box.
std::optional<int> gap_ink_ratio(const GalleyLetter& letter, const CImage& image, Along direction);

// The width of the first stroke at a height where the character has no bar or serif. Nothing for other characters.
std::optional<int> band_stem_width(const GalleyLetter& letter, const CImage& image);

// A pixel in the letter's top or bottom row with white on its left, within the columns of `area`.
std::optional<tagPOINT> edge_run_probe(const GalleyLetter& letter, const tagRECT& area, const CImage& image);

struct BoxPixels {
  int black = 0;
  int boundary = 0;  // black pixels with a white one, or the edge of the box, beside, above or below them
};
BoxPixels count_box_pixels(const tagRECT& box, const CImage& image);

}  // namespace zelk::style
