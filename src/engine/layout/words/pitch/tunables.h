// Tunables that several of the pitch steps read.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// The fractions by which a step may miss the pitch: a generous one and a close one.
inline DOUBLE_THRESHOLD fpdetect_tolerance{"fpdetect_tolerance", 0.18, {0, 1}};
inline DOUBLE_THRESHOLD fpdetect_close_tolerance{"fpdetect_close_tolerance", 0.1, {0, 1}};

// The largest distance at which a reading is trusted.
inline INT_THRESHOLD fpdetect_confident_distance{"fpdetect_confident_distance", 2};

// From 1 on, proportional regions are tried at the page's pitches, and from 2 on a fit without faults will do. At 3 the
// pitch groups allow more between cap heights, and at 4 they also compare descenders.
inline INT_THRESHOLD fpdetect_retry_level{"fpdetect_retry_level", 4};

}  // namespace zelk
