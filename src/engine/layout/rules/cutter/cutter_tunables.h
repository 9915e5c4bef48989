// The tunables that several files of the line cutter read. Lengths are pixels whatever the resolution.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// For horizontal lines on pages finer than 200 dpi, and for vertical lines always.
inline DOUBLE_THRESHOLD linechop_run_tolerance{"linechop_run_tolerance", 2.25};
inline DOUBLE_THRESHOLD linechop_cluster_tolerance{"linechop_cluster_tolerance", 3.0};

// Averaged for the fit at a segment's end.
inline INT_THRESHOLD linechop_end_points{"linechop_end_points", 10, {0, 1000}};
inline INT_THRESHOLD linechop_long_segment{"linechop_long_segment", 38};  // in pixels; shorter edges alone make no line
// Share of its length that the two edges of a solid line cover.
inline DOUBLE_THRESHOLD linechop_solid_fill{"linechop_solid_fill", 0.66};
inline DOUBLE_THRESHOLD linechop_max_thickness{"linechop_max_thickness", 25.0};  // in pixels; a thicker bar is no line
inline DOUBLE_THRESHOLD linechop_max_slope{"linechop_max_slope", 0.035};         // a steeper one is part of a drawing

}  // namespace zelk
