// Finds where runs of text start and end, and where characters part, and follows what lines up from row to row.
#pragma once

#include <optional>

#include "engine/layout/textlines/grid/clump_grid.h"

namespace zelk {

// White that is wider than this many typical heights is not looked across.
inline constexpr int text_run_reach = 3;

void mark_text_features(BK_GRID& grid);

// Adds the lines of one feature to its list, unsorted. Answers the slope that all lines then share, if it measured one.
std::optional<double> trace_alignments(BK_GRID& grid, Feature feature, Alignments& alignments);

}  // namespace zelk
