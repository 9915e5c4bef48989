// Traces the large areas of one colour in an index image into a tree of polygons.
#pragma once

#include <memory>

#include "engine/colour/palette/consolidation.h"
#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {

// Where the colours of a page come from, which decides how much cleaning they need.
struct ColourOrigin {
  bool textual_pdf = false;  // rendered, so they are exact
  bool paletted = false;     // indexes already
};

// The root is the page, and every node has a positive area and a palette index for its colour. The borders of boxes
// are erased from `edges`, which may be null.
std::unique_ptr<POLY_VECT> make_color_outlines(const IndexImage& image, CImage* edges, ColourOrigin origin);

void scale_color_outlines(POLY_BASE& root, float factor);

}  // namespace zelk
