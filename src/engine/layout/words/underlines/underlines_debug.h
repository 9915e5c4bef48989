// Pictures of the strokes that are cut from the text or given back to it.
#pragma once

#include <span>

namespace zelk {

class BK_LINE;
class CLUMP;
class MANWIN;
class PIXELS;
class POLY_REGN;

// The remnants of a glyph, and the glyph as it was traced anew. Only while "pparse_display_rechecklines" is set.
void show_retracing(const PIXELS& image, std::span<CLUMP* const> replaced, const POLY_REGN& traced);

// The straight line through the main horizontal strokes of the line's clumps.
void show_stroke_row_fit(const BK_LINE& line, MANWIN& window);

}  // namespace zelk
