// Rendered glyphs in the form that the shape classifier takes them.
#pragma once

#include <vector>

#include "engine/recognition/csel/segment.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {

// In page rows.
Sublines true_sublines(const RenderedPage& page, int glyph);

// One for each glyph of the page, with its true sublines.
std::vector<segment_struct> glyph_segments(const RenderedPage& page);

}  // namespace zelk::test
