// Shape tests of the line search. None of them changes anything.

#include "engine/layout/rules/shapes/line_shape_tests.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "engine/geometry/region/region.h"
#include "engine/layout/axis.h"
#include "engine/layout/outlines/metrics.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Length over thickness of a plain line.
INT_THRESHOLD touchline_aspectratiothreshold{"touchline_aspectratiothreshold", 18};
// A little less will do for one that ends on another line.
DOUBLE_THRESHOLD touchline_lininess_margin{"touchline_lininess_margin", 15.0};
DOUBLE_THRESHOLD touchline_line_end_tolerance{"touchline_line_end_tolerance", 0.03};  // in inches

constexpr double elongation_bonus = 9;

// If not, a few stray pixels are what makes the box as high as it is.
bool touches_both_long_sides_often(const POLY_STEP& outline) {
  const bool vertical = outline.box.height() > outline.box.width();
  const I2BOX box = along_line(outline.box, vertical);
  // For a box shorter than 10 pixels this is 0, and the first step along the line is enough.
  const int enough = box.width() / 10;
  int top_contacts = 0;
  int bottom_contacts = 0;
  for (const OutlineStep step : outline.steps()) {
    // Steps across the line say nothing about its long sides.
    if (step.vertical() == vertical) continue;
    const int row = along_line(step.from(), vertical).y;
    top_contacts += row == box.top;
    bottom_contacts += row == box.bottom;
    if (top_contacts >= enough && bottom_contacts >= enough) return true;
  }
  return false;
}

// The step count that a frame must exceed. A rejoined outline of 3000 steps with a score of -5
// gets by with 2500 if `relaxed` is set; a traced one needs a score above -3 and more than 3500
// steps. Otherwise the general threshold holds.
int min_frame_steps(const POLY_STEP& outline, bool relaxed, double score) {
  struct Concession {
    double min_score;
    int steps;
  };
  constexpr Concession for_rejoined{-6, 2500};
  constexpr Concession for_traced{-3, 3500};
  const Concession& concession = outline.flag(POLY_FLAGS::rejoined) ? for_rejoined : for_traced;
  const bool applies = relaxed && score > concession.min_score && outline.count > concession.steps;
  return applies ? concession.steps : polystep_line_length.value();
}

bool is_mostly_rectangular_holes(const POLY_STEP& outline, I2COORD tolerances) {
  constexpr int max_small_hole_area = 5000;
  const std::int64_t area = std::abs(outline.area);
  // More than six tenths left over both levels means that the holes take too little away.
  if (std::abs(outline.two_level_area()) > area * 6 / 10) return false;
  int hollow = 0;
  for (const POLY_STEP& hole : only<POLY_STEP>(outline.children)) {
    // Small holes are left out, since the counters of letters can look like boxes too. With an
    // area of 90000, the larger ones must add up to more than 30000.
    if (std::abs(hole.area) > max_small_hole_area && hole.check_box_shape(tolerances)) hollow += std::abs(hole.area);
  }
  return hollow > area / 3;
}

}  // namespace

double straight_edge_bonus(const POLY_STEP& outline) {
  const auto [shorter, longer] = std::minmax({outline.box.width(), outline.box.height()});
  const int aspect = touchline_aspectratiothreshold;
  if (aspect * shorter < longer) return elongation_bonus;
  // At an aspect of 18, an outline 10 thick and 175 long misses the plain test, as 180 is not
  // below 175, but 18 * 9 = 162 is. It then gets the bonus only if one of its long sides is seldom
  // touched.
  const bool misses_by_a_pixel = shorter >= 2 && aspect * (shorter - 1) < longer;
  return misses_by_a_pixel && !touches_both_long_sides_often(outline) ? elongation_bonus : 0;
}

double line_score(const POLY_STEP& outline) { return evaluate_lininess_metric(outline) + straight_edge_bonus(outline); }

bool is_thick_block_with_holes(const POLY_STEP& outline, int dpi) {
  constexpr double min_filled_share = 0.8;
  constexpr int min_holes = 4;
  const bool vertical = outline.box.width() <= outline.box.height();
  const int height = along_line(outline.box, vertical).height();
  const int min_thickness = dpi / 8;
  // Area over half the contour comes close to the thickness of a long bar: 1000 by 50 has about
  // 2100 steps, which gives 47.6. Ragged edges lengthen the contour and lower the value, so such
  // blocks drop out below.
  const float thickness = 2 * static_cast<float>(outline.area) / static_cast<float>(outline.count);
  if (height < min_thickness || thickness <= min_thickness || thickness <= min_filled_share * height) return false;
  return std::ranges::count_if(outline.children, [&](const POLY_BASE& hole) {
           return along_line(hole.box, vertical).height() >= dpi / 12;
         }) >= min_holes;
}

bool ends_on_crossing_line(const POLY_STEP& outline, LineEnds* line_ends, int dpi) {
  const bool vertical = outline.box.width() < outline.box.height();
  const I2BOX box = along_line(outline.box, vertical);
  // At 300 dpi the box may be 25 thick and must be longer than 60. This also keeps the width above
  // zero for the division that follows.
  if (!line_ends || box.height() > dpi / 12 || box.width() <= dpi / 5) return false;
  if (std::abs(outline.area) / box.width() >= dpi / 25) return false;

  const int tolerance = static_cast<int>(dblmuldbl(dpi, touchline_line_end_tolerance));
  for (const int end : {box.left, box.right}) {
    const I2COORD point = along_line(I2COORD(end, box.centre_y()), vertical);
    if (const CROSSING_LINE* line = line_ends->line_ending_near(point, tolerance, !vertical)) {
      // The first end that meets a line settles the answer, and only a line with a partner counts.
      return line->partner != nullptr;
    }
  }
  return false;
}

bool is_spur_of_crossing_line(const POLY_STEP& outline, double score, LineEnds* line_ends, int dpi) {
  // The score is tested first, so that the ends are searched only for outlines that just fall
  // short.
  return score < 0 && score > -touchline_lininess_margin && ends_on_crossing_line(outline, line_ends, dpi);
}

// What is missing of its box tells the radius of the arcs, and that where each point of the contour should lie.
bool is_rounded_box(const POLY_STEP& outline) {
  constexpr double cut_off = 4 - std::numbers::pi;  // in the four corners together, in squares of the radius
  constexpr double min_share_in_place = 0.95;
  const I2BOX& box = outline.box;
  const I2COORD tolerances = skew_tolerances(box);
  const int tolerance = std::max(tolerances.x, tolerances.y);
  // Four arcs of radius r leave (4 - pi) * r * r of the box empty. A box of 100 by 100 that lacks
  // 343 pixels thus has a radius of 20. An area larger than the box counts as nothing missing,
  // which keeps the root real.
  const double radius = std::sqrt(std::max(box.area() - std::abs(outline.area), 0) / cut_off);
  // Arcs cannot be wider than half the shorter side. An ellipse of 200 by 100 lacks about 4292
  // pixels, which gives a radius of 70.7 against 50 and the tolerance.
  if (radius > std::min(box.width(), box.height()) / 2 + tolerance) return false;

  int in_place = 0;
  for (const OutlineStep step : outline.steps()) {
    const int from_side = std::min(step.x - box.left, box.right - step.x);
    const int from_end = std::min(step.y - box.top, box.bottom - step.y);
    // Within a corner square the point is measured against the arc, elsewhere against the nearest
    // side. With a radius of 20, a point 6 from both sides is 19.8 from the centre of the arc, and
    // so 0.2 out of place.
    const double distance = std::max(from_side, from_end) < radius
                                ? std::abs(radius - std::hypot(radius - from_side, radius - from_end))
                                : std::min(from_side, from_end);
    in_place += distance <= tolerance;
  }
  return in_place >= min_share_in_place * outline.count;
}

bool is_long_frame_outline(const POLY_STEP& outline, bool relaxed, double score) {
  if (outline.count <= min_frame_steps(outline, relaxed, score)) return false;
  if (outline.shape_metric() != POLY_SHAPE::straight) return false;
  const I2COORD tolerances = skew_tolerances(outline.box);
  // A plain box is left out unless it is hollow, since a filled one may be a picture or a dark
  // panel rather than a frame.
  return !outline.check_box_shape(tolerances) || is_mostly_rectangular_holes(outline, tolerances);
}

void count_straight_step_runs(const POLY_STEP& outline, StraightRuns& counts) {
  const int n = outline.count;
  // Added to what is there, so one StraightRuns can gather the steps of several outlines.
  counts.steps += n;
  std::array<int, 4> window{};
  for (int i = 2; i < n + 2; ++i) {
    ++window[outline.chain_code(i % n)];
    const bool one_direction =
        std::ranges::max(window) >= 3 && std::ranges::count_if(window, [](int steps) { return steps > 1; }) == 1;
    counts.straight += one_direction;
    --window[outline.chain_code((i - 4 + n) % n)];
  }
}

bool has_only_tiny_children(const POLY_BASE& outline) {
  constexpr int max_tiny_area = 4;
  // An outline without children passes too.
  return std::ranges::all_of(outline.children,
                             [](const POLY_BASE& child) { return std::abs(child.area) <= max_tiny_area; });
}

bool passes_area_sign_filter(const POLY_BASE& outline, LineModes modes) {
  // Ink has a positive area and a hole a negative one; an area of zero passes either way. If both
  // modes are set, black_only wins.
  if (modes.has(LineMode::black_only)) return outline.area >= 0;
  return !modes.has(LineMode::holes_only) || outline.area <= 0;
}

bool fills_table_region(const POLY_BASE& outline) {
  const POLY_REGN* table = region_of_type(outline.parent, REGN_TYPE::TABL);
  if (!table) return false;
  const I2COORD spare = table->box.size() - outline.box.size();
  // For a table of 1000 by 600, the outline must come within 20 pixels of its width and 12 of its
  // height.
  return spare.x < table->box.width() / 50 && spare.y < table->box.height() / 50;
}

bool is_huge_outline(const POLY_BASE& outline) {
  constexpr int min_holes = 5000;
  constexpr int max_perimeter = 1'000'000;
  return outline.children.size() >= min_holes && outline.full_perimeter() > max_perimeter;
}

bool is_profile_line_candidate(const POLY_STEP& outline, int dpi) {
  const int width = outline.box.width();
  // At 300 dpi this lets through widths from 101 to 299. The profile is taken last, only for
  // outlines of a fitting size.
  return width > dpi / 3 && width < dpi && outline.box.height() < width / 2 && outline_profile_test(outline);
}

bool is_rectangular_outline(const POLY_STEP& outline, Resolution dpi, bool palette) {
  constexpr double unfilled_when_rendered = 0.05;
  constexpr double min_unfilled_when_scanned = 0.06;

  const int width = outline.box.width();
  const int height = outline.box.height();
  const int area = std::abs(outline.area);
  // At 300 dpi both sides must exceed 30 and the area 3000, so a box of 31 by 31 is still too
  // small.
  if (width <= dpi.x / 10 || height <= dpi.y / 10 || area <= dpi.x / 10 * dpi.x / 3) return false;

  // A scanned frame is a little tilted and frayed, so it does not quite fill its box.
  const auto lost_to_tilt = [](double side, double other) { return std::max(side / 100, 3.0) / other; };
  // A tilt costs most in relation to the short side. A scanned frame of 800 by 100 is allowed
  // max(8, 3) / 100 = 0.08, more than the usual 0.06.
  const double unfilled =
      palette ? unfilled_when_rendered
              : std::max({min_unfilled_when_scanned, lost_to_tilt(height, width), lost_to_tilt(width, height)});
  return approximately_equal(outline.box.area(), area, 1 + unfilled) &&
         outline.check_box_shape(slope_tolerances(outline.box, 50));
}

I2COORD slope_tolerances(const I2BOX& box, int run) {
  constexpr int min_tolerance = 5;
  // Each side drifts in proportion to its own length, so the height sets the margin in x and the
  // width that in y. A box 1000 wide and 200 high with a run of 50 gets 20 in y, and in x the
  // minimum of 5 instead of 4.
  return {std::max(box.height() / run, min_tolerance), std::max(box.width() / run, min_tolerance)};
}

bool is_roughly_equal_outline(const POLY_BASE& original, const POLY_BASE& piece) {
  return original.box == piece.box &&
         (original.area == piece.area || (original.parent && original.parent->box == piece.box));
}

bool has_same_box_and_area(const POLY_BASE& outline, const POLY_BASE_LIST& others) {
  return std::ranges::any_of(others, [&](const POLY_BASE& other) {
    // Signs are ignored, so a hole matches an outline of the same size.
    return other.box == outline.box && std::abs(other.area) == std::abs(outline.area);
  });
}

}  // namespace zelk
