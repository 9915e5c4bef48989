// The tunables of region tidying that several of its steps read. Those of one step stand beside it.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// A region narrower than this many line spacings is not split between its lines.
inline DOUBLE_THRESHOLD regntidy_min_split_width{"regntidy_min_split_width", 6.0};
// How far the baselines of lines in one row may differ at the most, in x-heights.
inline DOUBLE_THRESHOLD regntidy_baseline_agreement{"regntidy_baseline_agreement", 0.6};

// Column estimation. Rows whose line heights differ by more are cut apart: in pixels at first, then as a ratio.
inline INT_THRESHOLD regntidy_column_heightdiff{"regntidy_column_heightdiff", 20};
inline DOUBLE_THRESHOLD regntidy_column_heightratio{"regntidy_column_heightratio", 3.0};
inline INT_THRESHOLD regntidy_display_layers{"regntidy_display_layers", 0};

// Column seeding. A region that is this wide starts a column of the whole page.
inline DOUBLE_THRESHOLD regntidy_seed_page_share{"regntidy_seed_page_share", 0.9};
inline INT_THRESHOLD regntidy_seed_min_lines{"regntidy_seed_min_lines", 6};   // fewer lines are no column
inline DOUBLE_THRESHOLD regntidy_seed_overlap{"regntidy_seed_overlap", 0.8};  // of the narrower region's width
// What this exceeds 1 by is the share of their width by which regions that line up may miss each other.
inline DOUBLE_THRESHOLD regntidy_seed_alignment_ratio{"regntidy_seed_alignment_ratio", 1.05};

}  // namespace zelk
