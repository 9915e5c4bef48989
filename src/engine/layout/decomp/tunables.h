// Tunables of page decomposition that several of its files, or the line finder, read.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// Taken off an outline's compactness, so that letters come out negative and lines positive.
inline INT_THRESHOLD pparse_lininess_offset{"pparse_lininess_offset", 17};
inline INT_THRESHOLD pparse_child_height_floor{"pparse_child_height_floor", 5};  // lower holes do not count
inline DOUBLE_THRESHOLD pparse_small_height_inches{"pparse_small_height_inches", 0.105};
inline DOUBLE_THRESHOLD pparse_narrow_width_inches{"pparse_narrow_width_inches", 0.333};
// Below this many pixels, the edges of an outline say little about its shape.
inline DOUBLE_THRESHOLD pparse_small_outline_size{"pparse_small_outline_size", 16.0};
// How far above and below itself a lone line of text reaches.
inline DOUBLE_THRESHOLD pparse_line_margin_inches{"pparse_line_margin_inches", 0.05};
// The slope that the sides of a box-shaped outline may have.
inline DOUBLE_THRESHOLD touchline_skew_tolerance{"touchline_skew_tolerance", 0.035};

inline INT_THRESHOLD pparse_envelopenoise_detection{"pparse_envelopenoise_detection", 1};
inline INT_THRESHOLD pparse_use_pdf_text{"pparse_use_pdf_text", 1};

inline INT_THRESHOLD decomp_trace_switch{"decomp_trace_switch", 0};
inline INT_THRESHOLD decomp_dump_maps{"decomp_dump_maps", 0};
inline INT_THRESHOLD imf_MRC_savelayers{"imf_MRC_savelayers", 0};  // also shows the outlines between the steps

}  // namespace zelk
