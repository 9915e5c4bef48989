// The limits that the search for ruling lines hands to the cutter.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// A shorter stroke may be a letter's.
inline DOUBLE_THRESHOLD touchline_line_aspect_ratio{"touchline_line_aspect_ratio", 14.5};
inline INT_THRESHOLD touchline_line_removal_minlength{"touchline_line_removal_minlength", 0};  // in pixels
inline INT_THRESHOLD linechop_long_piece{"linechop_long_piece", 150};  // in pixels; such a piece stands for itself

// The least that counts as a line.
struct THR_PARAM {
  double aspect_ratio = touchline_line_aspect_ratio;
  int min_length = touchline_line_removal_minlength;  // 0: derive it from the resolution.
  int long_piece = linechop_long_piece;
};

}  // namespace zelk
