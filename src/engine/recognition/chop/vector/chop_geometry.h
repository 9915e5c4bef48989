// The measures by which the vector chopper judges a cut. Most are members of CHOP_DETAIL.
#pragma once

#include <limits>

#include "engine/geometry/outline/chop_point.h"
#include "host/base/threshold.h"

namespace zelk {

// The values of CHOP_PT::dir. A cut runs from its point into the ink.
inline constexpr int cut_downwards = 1;
inline constexpr int cut_upwards = -1;

// A seam distance, divided by this, must beat a point's present cost before its distance factor is worked out.
inline INT_THRESHOLD chop_prefilter_divisor{"chop_prefilter_divisor", 6, {1, 1000}};

// A seam is invalid when it runs backwards, or more than 45 degrees off the upright.
inline constexpr int invalid_seam = -1;                                         // chop_seam_distance, full_distance
inline constexpr int unusable_seam_distance = std::numeric_limits<int>::max();  // seam_internal_dist, seam_array_dist

// What CHOP_DETAIL::evaluate_partnership answers. From 0 on, the number is also the penalty.
enum Partnership {
  no_partnership = -1,
  mutual_partner = 0,
  dead_partner = 1,
  partner_of_same_group = 2,  // the partner chose a neighbour of this point
  partner_nearly_mutual = 3,  // it chose another point, at not much less cost
  partner_without_partner = 4,
};

// Null when a cut on the way has no far end.
inline CHOP_DETAIL* seam_end(const CHOP_DETAIL& start) {
  CHOP_DETAIL* end = start.detailed_partner();
  while (end && end->next_chop) end = end->detailed_next()->detailed_partner();
  return end;
}

// Grows with the angle from a to b: 0 for the same direction, 1 or -1 for a right angle, 2 for the opposite.
float angle_delta(I2COORD a, I2COORD b);

// The squared length of a cut from a point of direction `dir`, in which the part across `upright` weighs more.
int chop_seam_distance(I2COORD cut, int dir, int size, I2COORD upright);

}  // namespace zelk
