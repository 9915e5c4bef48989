// Tunables of page decomposition that several files read.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// How far above and below itself a lone line of text reaches.
inline DOUBLE_THRESHOLD pparse_line_margin_inches{"pparse_line_margin_inches", 0.05};

// For debugging: pictures, files and log entries.
inline INT_THRESHOLD decomp_trace_switch{"decomp_trace_switch", 0};
inline INT_THRESHOLD decomp_dump_maps{"decomp_dump_maps", 0};
inline INT_THRESHOLD imf_MRC_savelayers{"imf_MRC_savelayers", 0};  // also shows the outlines between the steps

}  // namespace zelk
