// The tunables of the clump line stage: the tolerance of sizes, and a switch for each debug picture.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// Sizes agree within the size over the divisor, but at least within the threshold.
inline INT_THRESHOLD clumpline_linesize_thr{"clumpline_linesize_thr", 2};
inline INT_THRESHOLD clumpline_linesize_div{"clumpline_linesize_div", 5, {1, 1000}};

// What the pictures show. Lines: 2 their levels. Blocks: 2 their lines, and with 4 their characters too.
inline INT_THRESHOLD clumpline_display_lines{"clumpline_display_lines", 0};
inline INT_THRESHOLD clumpline_display_blocks{"clumpline_display_blocks", 0};

// For debugging: pictures, files and log entries.
inline INT_THRESHOLD clumpline_display_baselines{"clumpline_display_baselines", 0};
inline INT_THRESHOLD clumpline_display_processlines{"clumpline_display_processlines", 0};
inline INT_THRESHOLD clumpline_display_merge_miscchars{"clumpline_display_merge_miscchars", 0};
inline INT_THRESHOLD clumpline_display_merge_aftermiscchars{"clumpline_display_merge_aftermiscchars", 0};
inline INT_THRESHOLD clumpline_display_merge_smalllines{"clumpline_display_merge_smalllines", 0};
inline INT_THRESHOLD clumpline_display_merge_baselines{"clumpline_display_merge_baselines", 0};
inline INT_THRESHOLD clumpline_display_merge_lines_leftright{"clumpline_display_merge_lines_leftright", 0};
inline INT_THRESHOLD clumpline_display_merge_blocks{"clumpline_display_merge_blocks", 0};
inline INT_THRESHOLD clumpline_display_merge_2blocks{"clumpline_display_merge_2blocks", 0};
inline INT_THRESHOLD clumpline_display_merge_justified{"clumpline_display_merge_justified", 0};
inline INT_THRESHOLD clumpline_display_merge_justified_last{"clumpline_display_merge_justified_last", 0};
inline INT_THRESHOLD clumpline_display_merge_accents{"clumpline_display_merge_accents", 0};
inline INT_THRESHOLD clumpline_display_merge_smallblocks{"clumpline_display_merge_smallblocks", 0};
inline INT_THRESHOLD clumpline_display_3lines{"clumpline_display_3lines", 0};
inline INT_THRESHOLD clumpline_display_merge3lines{"clumpline_display_merge3lines", 0};
inline INT_THRESHOLD clumpline_display_mergebullets{"clumpline_display_mergebullets", 0};
inline INT_THRESHOLD clline_display_createblocks{"clline_display_createblocks", 0};

}  // namespace zelk
