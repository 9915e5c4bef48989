// The colour page parse: it sees a page as a few areas of colour, where the bilevel parse sees ink on paper.
#pragma once

#include <memory>

#include "engine/colour/parse/colour_outlines.h"

namespace zelk {

struct ColourDecomposition {
  std::unique_ptr<POLY_VECT> outlines;  // the page with its areas; null for an image that cannot be parsed
  Palette palette{};                    // of their colours
  CImage edges;                         // 8 bits, at a resolution of its own; empty for a textual PDF page
};

// `image` has 24 or 8 bits a pixel. The outlines come in its pixels multiplied by `scale`.
ColourDecomposition color_decomp_image(const CImage& image, ColourOrigin origin, float scale);

// Smaller by `factor` along both sides; empty when nothing would be left. Without `smooth` no new values arise.
CImage downsample_image_area(const CImage& source, int factor, bool smooth);

}  // namespace zelk
