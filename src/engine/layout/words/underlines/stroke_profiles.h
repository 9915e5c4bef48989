// Tells the horizontal strokes of Arabic script from underlines.
#pragma once

#include <optional>

#include "engine/layout/records/line_record.h"

namespace zelk {

// A small flat shape that is thinnest in its middle: two dots that have run together.
bool is_pinched_stroke(const POLY_STEP& outline, int x_height);

// Two well separated rows are mostly ink. Also true for a clump whose size rules the test out.
bool has_double_bar(const CLUMP& clump);

// The page row of a wide clump's only main horizontal stroke.
std::optional<int> strongest_stroke_row(const CLUMP& clump);

}  // namespace zelk
