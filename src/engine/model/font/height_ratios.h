// How high capitals are, in x-heights, in any typeface that is to be read.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// Heights whose ratio lies outside are not those of one font.
inline DOUBLE_THRESHOLD xheight_min_cap_ratio{"xheight_min_cap_ratio", 1.19, {0.1, 10}};
inline DOUBLE_THRESHOLD xheight_max_cap_ratio{"xheight_max_cap_ratio", 1.8, {0.1, 10}};

}  // namespace zelk
