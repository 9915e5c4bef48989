// The limits that the measuring of line heights and word heights share.
#pragma once

#include "engine/layout/records/height_word.h"

namespace zelk {

// A measure with this many samples needs no help from other words.
inline INT_THRESHOLD xheight_enough_evidence{"xheight_enough_evidence", 10};
// How far a top may lie from a height and still be a sample of it, as a fraction of the height.
inline DOUBLE_THRESHOLD xheight_tolerance{"xheight_tolerance", 0.1};
inline DOUBLE_THRESHOLD xheight_cap_tolerance{"xheight_cap_tolerance", 0.15};

// In x-heights, for text that does not show them.
inline constexpr double typical_cap_height = 1.35;
inline constexpr double typical_descender = 0.5;

// Keeps the variance of a sum of squares above zero.
inline constexpr double sumsq_allowance = 0.125;

// Whether the two can be the x-height and the cap height of one font.
inline bool are_partner_heights(double xheight, double capheight, double max_ratio = xheight_max_cap_ratio) {
  return xheight > 0 && capheight / xheight >= xheight_min_cap_ratio && capheight / xheight <= max_ratio;
}

// Makes resolved heights tentative, and tentative ones resolved.
inline void negate_counts(BK_WORD& word) {
  word.xheight_count = -word.xheight_count;
  word.capheight_count = -word.capheight_count;
}

inline bool has_all_heights(const BK_WORD& word) {
  return std::min({word.xheight_count, word.capheight_count, word.descender_count}) >= xheight_enough_evidence;
}

inline bool has_all_measures(const BK_WORD& word) {
  return has_all_heights(word) && word.gap_count >= xheight_enough_evidence;
}

}  // namespace zelk
