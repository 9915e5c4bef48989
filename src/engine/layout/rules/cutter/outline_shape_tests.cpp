// Recognises the grid of a table, and a bar with teeth, from the whole outline.

#include "engine/layout/rules/cutter/outline_shape_tests.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <limits>
#include <vector>

#include "engine/layout/rules/cutter/cutter_tunables.h"
#include "engine/layout/rules/cutter/line_chop.h"
#include "engine/layout/rules/cutter/segment_finder.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Judges an outline as a whole, without searching it for lines. The grid test sorts the holes by
// size and weighs the ink against the straight part of all contours. The dash test first looks for
// a wide bar in the lower rows of ink, then counts the turns of the top edge to see whether there
// are enough teeth. In both, the cheap conditions come first and guard the divisions and profiles
// that follow.
constexpr int small_parts_per_inch = 6;

constexpr int max_tiny_hole = 4;
constexpr int ink_per_tiny_hole = 1000;
constexpr int max_ink_per_straight_step = 19;
constexpr int boxy_holes_per_bonus = 3;
constexpr double min_straight_share = 0.94;
constexpr int min_sides_followed = 3;

constexpr int min_dash_height = 12;
constexpr int max_dash_height = 255;
constexpr int min_bar_sixteenths = 11;  // Of the width.
constexpr int max_teeth_tenths = 6;     // Of the width, in the top third.
constexpr int bar_row_tenths = 8;       // Of the widest row.
constexpr int heights_per_bar_row = 15;
constexpr int min_tooth = 5;

// The slack grows with the side, as a slightly tilted long side drifts further, and the added 1
// allows for a pixel even on a short one.
bool is_boxy(const POLY_STEP& hole) {
  const auto margin = [](int side) { return static_cast<int>(dblmuldbl(side, linechop_max_slope) + 1); };
  return hole.check_box_shape({margin(hole.box.height()), margin(hole.box.width())});
}

struct GridHoles {
  int tiny = 0;
  int small = 0;
  int big = 0;
  int boxy = 0;  // Of the big ones.
  int steps = 0;
  int straight_steps = 0;
};

GridHoles count_holes(const POLY_STEP& outline, I2COORD big_size) {
  GridHoles holes;
  for (const POLY_STEP& hole : only<POLY_STEP>(outline.children)) {
    holes.steps += hole.count;
    holes.straight_steps += hole.line_perimeter();
    const I2COORD size = hole.box.size();
    if (size.x <= max_tiny_hole && size.y <= max_tiny_hole) {
      ++holes.tiny;
    } else if (size.x < big_size.x && size.y < big_size.y) {
      ++holes.small;
    } else {
      ++holes.big;
      holes.boxy += is_boxy(hole);
    }
  }
  return holes;
}

DashProfile judge_rows(const POLY_STEP& outline) {
  const int width = outline.box.width();
  const int height = outline.box.height();
  std::vector<int> ink(height);
  outline.horizontal_profile(outline.box.top, outline.box.bottom, true, ink);
  // Flips the sign for an outline with negative area, so that more ink is always a larger number
  // below.
  if (outline.area < 0) std::ranges::transform(ink, ink.begin(), std::negate());

  // Searching from the bottom finds the lowest of several equally wide rows. There must be at
  // least one row, which the height check in the caller ensures.
  const auto widest = std::prev(std::max_element(ink.rbegin(), ink.rend()).base());
  const auto top_third_end = ink.begin() + height / 3;
  // At a width of 160 the widest row needs 110 pixels of ink and must lie below the top third,
  // where no row may have more than 96.
  if (widest < top_third_end || 16 * *widest < min_bar_sixteenths * width ||
      10 * *std::max_element(ink.begin(), top_third_end) > max_teeth_tenths * width) {
    return DashProfile::no_low_bar;
  }
  // The bar consists of the adjoining rows, up and down from the widest, that have more than 80
  // percent of its ink. At a height of 60 it needs 4 rows; below a height of 30 the widest row is
  // enough.
  const auto outside_bar = [&](int row_ink) { return row_ink <= bar_row_tenths * *widest / 10; };
  const auto bar_top = std::find_if(std::make_reverse_iterator(widest), ink.rend(), outside_bar).base();
  const auto bar_end = std::find_if(widest, ink.end(), outside_bar);
  return bar_end - bar_top < height / heights_per_bar_row ? DashProfile::thin_bar : DashProfile::toothed_bar;
}

std::vector<int> top_edge(const POLY_STEP& outline) {
  // One more than the width, because the contour also has points on the right border of the box.
  std::vector<int> tops(outline.box.width() + 1, std::numeric_limits<int>::max());
  for (const OutlineStep step : outline.steps()) {
    int& top = tops[step.x - outline.box.left];
    top = std::min(top, step.y);
  }
  return tops;
}

struct Extremum {
  // How much further it goes its own way than another value.
  int excess_over(int other) const { return sign * (value - other); }

  int value;
  int sign;  // 1 for a maximum, -1 for a minimum.
};

// A plateau counts at its right end.
bool is_extremum(const std::vector<int>& values, int index, int sign) {
  const Extremum candidate{values[index], sign};
  const int last = static_cast<int>(values.size()) - 1;
  for (int near = std::max(index - 2, 0); near <= std::min(index + 2, last); ++near) {
    if (candidate.excess_over(values[near]) < 0) return false;
  }
  // In 5 3 3 7 the first 3 is refused because its neighbour is equal. The second is accepted as a
  // minimum, since the walk back over the plateau ends at the higher 5.
  if (index < last && values[index + 1] == candidate.value) return false;
  while (index >= 0 && values[index] == candidate.value) --index;
  return index < 0 || candidate.excess_over(values[index]) > 0;
}

std::vector<Extremum> alternating_extrema(const std::vector<int>& values) {
  std::vector<Extremum> extrema;
  for (int index = 0; index < std::ssize(values); ++index) {
    const int sign = is_extremum(values, index, -1) ? -1 : is_extremum(values, index, 1) ? 1 : 0;
    if (sign == 0) continue;
    const Extremum found{values[index], sign};
    if (extrema.empty() || extrema.back().sign != sign) {
      // Of several extrema of one kind in a row the furthest is kept, and the later one on a tie,
      // so that the signs alternate.
      extrema.push_back(found);
    } else if (found.excess_over(extrema.back().value) >= 0) {
      extrema.back() = found;
    }
  }
  return extrema;
}

int count_significant(const std::vector<Extremum>& extrema) {
  std::vector<Extremum> kept;
  for (const Extremum& extremum : extrema) {
    if (kept.empty() || extremum.excess_over(kept.back().value) >= min_tooth) {
      kept.push_back(extremum);
    } else if (&extremum != &extrema.back()) {
      // A swing that is too small is removed together with the extremum before it. After a maximum
      // of 30 and a minimum of 10, a maximum of 12 removes the 10 and itself, and a following
      // minimum of 8 is measured against the 30. The last extremum has no successor, so it is
      // merely left out.
      kept.pop_back();
    }
  }
  return static_cast<int>(kept.size());
}

}  // namespace

DashProfile short_dash_profile_code(const POLY_STEP& outline) {
  const int height = outline.box.height();
  if (height < min_dash_height || height > max_dash_height) return DashProfile::wrong_height;
  if (const DashProfile rows = judge_rows(outline); rows != DashProfile::toothed_bar) return rows;
  const int turns = count_significant(alternating_extrema(top_edge(outline)));
  // Asks for one turn per stretch of width equal to the height: an outline 20 high and 200 wide
  // needs 10.
  return turns * height < outline.box.width() ? DashProfile::few_teeth : DashProfile::toothed_bar;
}

// At 300 dpi the outline must be less than 600 wide and 150 high, and wider than 4/3 of its
// height. The profile is only computed if all this holds.
bool is_short_dash_outline(const POLY_STEP& outline, int dpi) {
  const POLY_SHAPE shape = outline.shape_metric();
  const I2BOX& box = outline.box;
  return (shape == POLY_SHAPE::smooth || shape == POLY_SHAPE::straight) && box.width() < 2 * dpi &&
         box.height() < dpi / 2 && 3 * box.width() > 4 * box.height() && has_short_dash_profile(outline);
}

bool LINE_CHOP::check_grid_shape(const POLY_STEP& outline, int sides) const {
  if (outline.shape_metric() != POLY_SHAPE::straight) return false;
  const GridHoles holes = count_holes(outline, I2COORD(x_resolution(), y_resolution()) / small_parts_per_inch);
  const int steps = outline.count + holes.steps;
  const int straight_steps = outline.line_perimeter() + holes.straight_steps;
  const int ink = std::abs(outline.two_level_area());
  // Zero straight steps are caught before they divide. With 5000 of ink, 5 tiny holes are too
  // many, and with less than 1000 the quotient is 0, so the outline is refused even without any.
  if (straight_steps == 0 || holes.tiny >= ink / ink_per_tiny_hole ||
      ink / straight_steps > max_ink_per_straight_step) {
    return false;
  }
  // With 6 big holes, all of them boxy, the bonus is 2 and up to 7 small holes are accepted.
  return holes.small < holes.big + holes.boxy / boxy_holes_per_bonus ||
         (straight_steps > min_straight_share * steps && sides >= min_sides_followed);
}

// Uses the run tolerance from the setup, so a page must have been bound before.
int LINE_CHOP::orthogonal_contour_length(const POLY_STEP& outline) const {
  return straight_run_length(outline, run_tolerance_, y_resolution() / small_parts_per_inch);
}

}  // namespace zelk
