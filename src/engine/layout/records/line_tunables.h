// Size classes of a text line's clumps that several blocking steps share, as multiples of the height of the text.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

inline DOUBLE_THRESHOLD bkline_wide_factor{"bkline_wide_factor", 1.5};    // a wider clump may be several letters
inline DOUBLE_THRESHOLD bkline_tall_factor{"bkline_tall_factor", 3.5};    // a taller one spans lines
inline DOUBLE_THRESHOLD bkline_small_factor{"bkline_small_factor", 0.4};  // a lower one is a mark
inline DOUBLE_THRESHOLD bkline_flat_factor{"bkline_flat_factor", 0.1};    // one this flat is a dash or a rule
// Lines whose levels differ by more than this are not one line.
inline DOUBLE_THRESHOLD bkline_step_tolerance{"bkline_step_tolerance", 0.375};

// Columns by which a pitch cut may miss a chop point.
inline INT_THRESHOLD fpchop_chop_point_reach{"fpchop_chop_point_reach", 1};

}  // namespace zelk
