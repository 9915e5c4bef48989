// Tells the edges of strokes from segments that merely happen to line up.
#pragma once

#include "engine/layout/rules/cutter/crossing_line.h"

namespace zelk {

// Sets `valid`, `fill` and `on_outline`. A line that fails may be cut down to a segment longer than `long_piece`, and a
// new line made of what follows it.
void validate_crossing_lines(int direction, int min_length, int long_piece, const POLY_STEP& outline,
                             CROSSING_LINE_LIST& lines);

}  // namespace zelk
