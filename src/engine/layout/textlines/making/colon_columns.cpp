/*
 * Joins the dots of a region that holds nothing but colons, two by two, into one clump each. The
 * dots are ordered by their tops, and each pair must pass every check before the first join is
 * made, so a region that fails anywhere keeps its dots as they were.
 */
#include "engine/layout/textlines/making/colon_columns.h"

#include <algorithm>
#include <vector>

#include "engine/model/clump/clump.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr int dots_per_inch = 25;  // that of a heading; the lowest figures are higher
constexpr double max_aspect = 1.6;
constexpr double max_size_ratio = 1.5;  // of the two dots
constexpr double min_row_step = 1.5;    // from one colon to the next, in steps between their dots
constexpr int highest_colon = 7;        // in dots

bool are_colon(const I2BOX& upper, const I2BOX& lower) {
  return 2 * upper.h_overlap(lower) >= std::max(upper.width(), lower.width()) && upper.v_overlap(lower) < 0 &&
         approximately_equal(upper.height(), lower.height(), max_size_ratio) &&
         lower.bottom - upper.top <= highest_colon * std::max(upper.height(), lower.height());
}

}  // namespace

void join_colons_of_column(POLY_REGN& region, int resolution) {
  // At a resolution of 300, a dot may be at most 12 pixels high, since 25 * 12 = 300.
  const auto is_dot = [&](const I2BOX& box) {
    return dots_per_inch * box.height() <= resolution && approximately_equal(box.width(), box.height(), max_aspect);
  };
  std::vector<CLUMP*> dots = region.clumps.pointers();
  if (dots.size() % 2 != 0) return;
  std::ranges::sort(dots, {}, [](const CLUMP* dot) { return dot->box.top; });
  for (std::size_t i = 0; i < dots.size(); i += 2) {
    const I2BOX& upper = dots[i]->box;
    const I2BOX& lower = dots[i + 1]->box;
    if (!is_dot(upper) || !is_dot(lower) || !are_colon(upper, lower)) return;
    // Evenly spaced dots fail here, as their step is 1 and not 1.5.
    if (i > 0 && upper.top - dots[i - 1]->box.top < min_row_step * (lower.top - upper.top)) return;
  }
  for (std::size_t i = 0; i < dots.size(); i += 2) dots[i]->add_clump(take_from_list(dots[i + 1]));
}

}  // namespace zelk
