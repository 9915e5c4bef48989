// Follows a bent baseline with a chain of cubic segments.
#pragma once

#include <span>

#include "engine/geometry/region/curves.h"
#include "engine/layout/records/basebox.h"
#include "host/base/threshold.h"

namespace zelk {

inline INT_THRESHOLD baseline_segment_boxes{"baseline_segment_boxes", 5};  // The fewest for a segment.
// The mean distance of the boxes from the curve, in pixels, that is good enough.
inline DOUBLE_THRESHOLD baseline_curve_tolerance{"baseline_curve_tolerance", 0.5};

// A curve through the bottom left corners of the boxes, which starts and ends at the given slope. Changes their
// `base_dist` and `curve_param`.
BSPLINE fit_segments(std::span<BASEBOX* const> boxes, double slope);

}  // namespace zelk
