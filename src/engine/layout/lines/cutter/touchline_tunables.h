// The tunables of the search for ruling lines, and the limits that it hands to the cutter. The tolerance of the box
// test is page decomposition's touchline_skew_tolerance.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

inline DOUBLE_THRESHOLD touchline_line_aspect_ratio{"touchline_line_aspect_ratio", 14.5};
inline INT_THRESHOLD touchline_line_removal_minlength{"touchline_line_removal_minlength", 0};

// The least that counts as a line.
struct THR_PARAM {
  double aspect_ratio = touchline_line_aspect_ratio;
  int min_length = touchline_line_removal_minlength;  // 0: derive it from the resolution.
};

// Which outlines are tried.
inline INT_THRESHOLD touchline_test_box_shape{"touchline_test_box_shape", 1};
inline DOUBLE_THRESHOLD touchline_wide_ratio{"touchline_wide_ratio", 3.0};
inline INT_THRESHOLD touchline_aspectratiothreshold{"touchline_aspectratiothreshold", 18};

// Whether a thin outline joins a line that was found before.
inline DOUBLE_THRESHOLD touchline_join_reach{"touchline_join_reach", 0.03};
inline DOUBLE_THRESHOLD touchline_join_score_margin{"touchline_join_score_margin", 15.0};
inline INT_THRESHOLD touchline_join_min_aspect{"touchline_join_min_aspect", 50};

// Cutting, and judging the cut.
inline INT_THRESHOLD touchline_touchchar_ImproveTouchingCharacters{"touchline_touchchar_ImproveTouchingCharacters", 1};
inline DOUBLE_THRESHOLD touchline_max_shrinkage{"touchline_max_shrinkage", 1.27};
inline DOUBLE_THRESHOLD touchline_max_growth{"touchline_max_growth", 1.33};
inline INT_THRESHOLD touchline_min_crossed_boxes{"touchline_min_crossed_boxes", 4};

// Tables: the share of vertical lines that must be borders, of a cell's side that a line must cover, and of the
// table's side that an outermost line must cover.
inline DOUBLE_THRESHOLD touchline_min_border_share{"touchline_min_border_share", 0.7};
inline DOUBLE_THRESHOLD touchline_cell_side_share{"touchline_cell_side_share", 0.75};
inline DOUBLE_THRESHOLD touchline_palette_cell_side_share{"touchline_palette_cell_side_share", 0.85};
inline DOUBLE_THRESHOLD touchline_table_side_share{"touchline_table_side_share", 0.8};

inline INT_THRESHOLD pparse_noise_MarkLinePartClumps{"pparse_noise_MarkLinePartClumps", 1};

// Debug pictures.
inline INT_THRESHOLD touchline_DisplayUnderlinesOutline{"touchline_DisplayUnderlinesOutline", 0};
inline INT_THRESHOLD touchline_DisplayLineconnections{"touchline_DisplayLineconnections", 0};
inline INT_THRESHOLD touchline_display_outlines{"touchline_display_outlines", 0};
inline INT_THRESHOLD touchline_display_lists{"touchline_display_lists", 0};
inline INT_THRESHOLD touchline_display_chars{"touchline_display_chars", 0};
inline INT_THRESHOLD touchline_displaylineremovalfailure{"touchline_displaylineremovalfailure", 0};
inline INT_THRESHOLD touchline_display_roughlyequaloutlines{"touchline_display_roughlyequaloutlines", 0};
inline INT_THRESHOLD touchline_display_cells{"touchline_display_cells", 0};
inline INT_THRESHOLD touchline_display_chopped{"touchline_display_chopped", 0};
inline INT_THRESHOLD touchline_display_tabletype1{"touchline_display_tabletype1", 0};
inline INT_THRESHOLD touchline_display_combs{"touchline_display_combs", 0};

}  // namespace zelk
