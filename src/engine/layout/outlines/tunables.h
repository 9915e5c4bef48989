// Tunables of outlines that several steps of layout read.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

inline INT_THRESHOLD pparse_child_height_floor{"pparse_child_height_floor", 5};  // lower holes do not count
// Lower than the smallest print.
inline DOUBLE_THRESHOLD pparse_small_height_inches{"pparse_small_height_inches", 0.105};
inline DOUBLE_THRESHOLD pparse_narrow_width_inches{"pparse_narrow_width_inches", 0.333};  // narrower than a word
// Below this many pixels, the edges of an outline say little about its shape.
inline DOUBLE_THRESHOLD pparse_small_outline_size{"pparse_small_outline_size", 16.0};

// Tells the security patterns of envelopes from text.
inline INT_THRESHOLD pparse_envelopenoise_detection{"pparse_envelopenoise_detection", 1};

}  // namespace zelk
