// Redraws a face with other proportions, so that a few hundred fonts stand for the thousands in print.
#pragma once

#include <vector>

#include "training/corpus/font_catalogue.h"
#include "training/corpus/random.h"
#include "training/corpus/typeface.h"

namespace zelk::training {

// Lengths are in ems. The defaults change nothing.
struct TypeVariation {
  float width = 1;
  float slant = 0;
  float x_height = 1;  // moves the x-line while the capitals keep their height
  float descender = 1;
  Point weight;  // added to each side of the stems (x) and of the horizontal strokes (y)
  Point warp;    // amplitude of a slow wave that bends the letter
  Point warp_frequency;
  Point warp_phase;

  float height_of(float y, const FontMetrics& metrics) const;
  // The glyph's contours, with its origin `pen` ems to the right.
  std::vector<Contour> apply(const GlyphOutline& glyph, const FontMetrics& metrics, float pen) const;
};

TypeVariation random_variation(Random& random, float strength = 1);

// What a word processor does to a face whose family lacks the wanted style: it thickens or slants the regular one. Also
// the narrow letters of receipt printers and of full tables.
void imitate_style(TypeVariation& variation, const FontEntry& font, bool is_cyrillic, Random& random);

}  // namespace zelk::training
