// Tells by the ink whether the end of a line, beyond a crossing, is really the same line.
#pragma once

#include "engine/postprocess/lines/crossed_line.h"

namespace zelk {

// True when the line is as thick as it claims to be up to the crossing, but not beyond it.
bool end_piece_looks_different(const DirectedPage& page, const CrossedLine& line, int crossing, LineEnd which);

}  // namespace zelk
