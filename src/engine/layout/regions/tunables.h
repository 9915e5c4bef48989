// The tunables of region tidying that several of its steps read. Those of one step stand beside it.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// A region narrower than this many line spacings is not split between its lines.
inline DOUBLE_THRESHOLD regntidy_min_split_width{"regntidy_min_split_width", 6.0};
// How far the baselines of lines in one row may differ at the most, in x-heights.
inline DOUBLE_THRESHOLD regntidy_baseline_agreement{"regntidy_baseline_agreement", 0.6};

// Column estimation.
inline INT_THRESHOLD regntidy_column_heightdiff{"regntidy_column_heightdiff", 20};
inline DOUBLE_THRESHOLD regntidy_column_heightratio{"regntidy_column_heightratio", 3.0};
inline INT_THRESHOLD regntidy_display_layers{"regntidy_display_layers", 0};

// Column seeding.
inline DOUBLE_THRESHOLD regntidy_seed_page_share{"regntidy_seed_page_share", 0.9};
inline INT_THRESHOLD regntidy_seed_min_lines{"regntidy_seed_min_lines", 6};
inline DOUBLE_THRESHOLD regntidy_seed_overlap{"regntidy_seed_overlap", 0.8};
inline DOUBLE_THRESHOLD regntidy_seed_alignment_ratio{"regntidy_seed_alignment_ratio", 1.05};

}  // namespace zelk
