// The tunables of region boxing. Lengths are in pixels unless they say otherwise.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

// Margins between the lines of neighbouring regions.
inline INT_THRESHOLD boxize_max_line_margin{"boxize_max_line_margin", 100};
// Rows that a text line may share with a graphic's line; also the margin within which a graphic claims text.
inline INT_THRESHOLD boxize_graphic_reach{"boxize_graphic_reach", 50};

// When a graphic swallows text. One that covers more of the page than this swallows nothing.
inline DOUBLE_THRESHOLD boxize_max_swallower_page_share{"boxize_max_swallower_page_share", 0.9};
// A graphic must be so many times larger than text that is nearly sure, and less for weaker text.
inline DOUBLE_THRESHOLD boxize_swallow_area_factor{"boxize_swallow_area_factor", 5.0};
// Text is sure from a tally of base + numerator / (height in inches) - offset, but at least of the base.
inline INT_THRESHOLD boxize_text_tally_base{"boxize_text_tally_base", 250};
inline INT_THRESHOLD boxize_spacing_term_offset{"boxize_spacing_term_offset", 500};
inline INT_THRESHOLD boxize_spacing_term_numerator{"boxize_spacing_term_numerator", 50};
// Text that is wider, or sticks out by this share of its height, is not swallowed, unless it is very low.
inline INT_THRESHOLD boxize_wide_text_inches{"boxize_wide_text_inches", 5};
inline DOUBLE_THRESHOLD boxize_wide_text_overhang{"boxize_wide_text_overhang", 0.35};
inline DOUBLE_THRESHOLD boxize_wide_text_min_height_inches{"boxize_wide_text_min_height_inches", 0.07};
// Up to the first tally, text inside a drawing is swallowed if its lines look doubtful, and below the second always.
inline INT_THRESHOLD boxize_weak_text_tally{"boxize_weak_text_tally", 500};
inline INT_THRESHOLD boxize_graphic_like_tally{"boxize_graphic_like_tally", 51};
inline INT_THRESHOLD boxize_weak_text_min_clumps{"boxize_weak_text_min_clumps", 5};  // a line with fewer is doubtful
inline INT_THRESHOLD boxize_text_like_count{"boxize_text_like_count", 10};  // so many letter-like clumps save a text

// The bands of non-text regions.
// The least size of a band, as a share of the larger side of the region.
inline DOUBLE_THRESHOLD boxize_min_band_share{"boxize_min_band_share", 0.065};
// A band is too wide when it exceeds the mean by this share.
inline DOUBLE_THRESHOLD boxize_overwide_excess{"boxize_overwide_excess", 0.66};
inline DOUBLE_THRESHOLD boxize_mostly_narrow_share{"boxize_mostly_narrow_share", 0.8};  // of the rows

// A notch of less than this area, or this share of the region's, may be filled.
inline INT_THRESHOLD boxize_notch_area{"boxize_notch_area", 90000};
inline DOUBLE_THRESHOLD boxize_notch_area_share{"boxize_notch_area_share", 0.08};

// The strip beside a ruling line that an outline must cover to absorb it.
inline INT_THRESHOLD boxize_rule_strip_depth{"boxize_rule_strip_depth", 20};
inline INT_THRESHOLD boxize_rule_strip_inset{"boxize_rule_strip_inset", 20};

// For debugging: pictures, files and log entries.
inline BOOL_THRESHOLD boxize_display_pieces{"boxize_display_pieces", false};
inline BOOL_THRESHOLD boxize_display_split_graphics{"boxize_display_split_graphics", false};

}  // namespace zelk
