// Text dumps of the polygons in which glyph cuts are looked for.
#pragma once

#include <optional>
#include <span>

#include "engine/geometry/measure/glyph_cut.h"
#include "engine/geometry/measure/glyph_polygon.h"

namespace zelk {

// Appends to files in the debug folder that are named after the page. `middle` is the vertex that led to the cut.
void glyph_cut_desc_dump(const CImage& page_image, std::span<const GlyphVertex> polygon, const GlyphVertex* middle,
                         const std::optional<GlyphCut>& cut);

}  // namespace zelk
