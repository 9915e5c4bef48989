// How far a polygon reaches between two rows, between two columns, or on each row.

#include <algorithm>
#include <limits>

#include "engine/geometry/outline/vertex_polygon.h"
#include "engine/geometry/region/polygon_scan.h"

namespace zelk {
namespace {

// Finds how far a polygon reaches inside a band, window or column, in two ways. The sub_box and
// split methods and the two edge profiles walk the edges and adjust values that the caller passes
// in, so those must hold usable starting values. The two box profiles take runs from a
// POLY_VECT_RUN_IT instead and set their output afresh. split_extent and tb_profile_box transpose
// the edges or the window so that the row code also serves for columns.
INT_THRESHOLD polyvect_fix_subboxtbchop{"polyvect_fix_subboxtbchop", 0};  // which of the two ways below is used

// Divides by vector.y, so callers first apply a crossing test, which no horizontal edge passes.
// The fraction is dropped: from (10, 0) with vector (5, 10), row 5 gives 25 / 10 = 2, hence x =
// 12.
int x_on_row(const PolygonEdge& edge, int y) { return (y - edge.from.y) * edge.vector.x / edge.vector.y + edge.from.x; }

// Whether the edge passes through the pixel row that lies below (above) the line y.
bool crosses_below(const PolygonEdge& edge, int y) { return (edge.from.y <= y) != (edge.to().y <= y); }
bool crosses_above(const PolygonEdge& edge, int y) { return crosses_below(edge, y - 1); }

// An x beyond a limit is ignored, not clamped to it, so the part keeps the side it had.
struct Widener {
  I2BOX& part;
  int left_limit;
  int right_limit;

  void operator()(int x) const {
    if (x < part.left && x >= left_limit) part.left = static_cast<std::int16_t>(x);
    if (x > part.right && x <= right_limit) part.right = static_cast<std::int16_t>(x);
  }
};

// Pairs the polygon's edges with the two horizontal sides of the column from x to x + 1. The sides
// run in opposite directions, as they would around a closed box. Vertical edges are left out of
// the sum.
bool covers_some_of_column(const POLY_VECT& polygon, int x, int top, int bottom) {
  const PolygonEdge lower_side{{x, bottom}, {1, 0}};
  const PolygonEdge upper_side{{x + 1, top}, {-1, 0}};
  double area = 0;
  for (const PolygonEdge edge : polygon.edges()) {
    if (edge.vector.x != 0) area += edge_pair_area(edge, lower_side) + edge_pair_area(edge, upper_side);
  }
  return area != 0;
}

// `outermost` chooses between two x values.
template <class Choose>
void edge_profile(const POLY_VECT& polygon, int top, int bottom, std::span<int> profile, Choose outermost) {
  for (const PolygonEdge edge : polygon.edges()) {
    const I2BOX bounds(edge.from, edge.to());
    // Both end rows of the edge are included, so a vertex row is seen by the two edges that meet
    // there. The profile needs bottom - top entries.
    for (int y = std::max<int>(bounds.top, top); y <= bounds.bottom && y < bottom; ++y) {
      const int x = edge.vector.y == 0
                        ? outermost(bounds.left, bounds.right)
                        : static_cast<int>(edge.from.x + 0.5 +
                                           static_cast<double>(edge.vector.x) * (y - edge.from.y) / edge.vector.y);
      // Merges with what the entry already holds, so the caller must fill the profile beforehand
      // with values that any real x replaces.
      profile[y - top] = outermost(profile[y - top], x);
    }
  }
}

// The extent of the runs of each row of the window.
template <class Scan>
void window_profile(const I2BOX& window, std::span<int> lows, std::span<int> highs, Scan runs_of) {
  for (int row = 0; row < window.height(); ++row) {
    // A row without a run in the window keeps these extremes, so its low exceeds its high.
    lows[row] = std::numeric_limits<int>::max();
    highs[row] = std::numeric_limits<int>::min();
    for (const I2COORD run : runs_of(window.top + row)) {
      if (run.y <= window.left || run.x >= window.right) continue;
      lows[row] = std::min<int>(lows[row], std::max(run.x, window.left));
      // Plain assignment is enough because runs come sorted, so the last one reaches furthest. For
      // a window of 10 to 20 with runs 5-8, 12-15 and 18-25, the first is skipped and the row gets
      // 12 and 20.
      highs[row] = std::min(run.y, window.right);
    }
  }
}

}  // namespace

void POLY_VECT::sub_box_tbchop(int top, int bottom, I2BOX& part, int left_limit, int right_limit) const {
  if (polyvect_fix_subboxtbchop) {
    sub_box_tbchop_fix(top, bottom, part, left_limit, right_limit);
  } else {
    sub_box_tbchop_old(top, bottom, part, left_limit, right_limit);
  }
}

// Looks only at the edges that pass strictly between the two rows.
void POLY_VECT::sub_box_tbchop_old(int top, int bottom, I2BOX& part, int left_limit, int right_limit) const {
  const Widener widen{part, left_limit, right_limit};
  for (const PolygonEdge edge : edges()) {
    if (top < edge.from.y && edge.from.y < bottom) widen(edge.from.x);
    if (crosses_below(edge, top)) widen(x_on_row(edge, top));
    if (crosses_above(edge, bottom)) widen(x_on_row(edge, bottom));
  }
  // The part's left and right on entry are the starting values; its old top and bottom are
  // replaced.
  part = I2BOX(part.left, top, part.right, bottom);
}

// Also counts what touches the two rows, and notices when the polygon runs on beyond a limit.
void POLY_VECT::sub_box_tbchop_fix(int top, int bottom, I2BOX& part, int left_limit, int right_limit) const {
  const Widener widen{part, left_limit, right_limit};
  for (const PolygonEdge edge : edges()) {
    if (top <= edge.from.y && edge.from.y <= bottom) widen(edge.from.x);
    if (crosses_above(edge, top)) widen(x_on_row(edge, top));
    if (crosses_below(edge, bottom)) widen(x_on_row(edge, bottom));
  }
  // The widener ignores any x past a limit, so a polygon that runs on beyond it may leave no trace
  // in the part. The outermost pixel column inside each limit is therefore tested, and the side
  // goes to the limit when it is covered.
  part = I2BOX(covers_some_of_column(*this, left_limit, top, bottom) ? left_limit : part.left, top,
               covers_some_of_column(*this, right_limit - 1, top, bottom) ? right_limit : part.right, bottom);
}

void POLY_VECT::sub_box_lrchop(I2BOX& part, BoxSide side) const {
  std::int16_t lowest = part.top;
  std::int16_t highest = part.bottom;
  for (const PolygonEdge edge : edges()) {
    const I2COORD to = edge.to();
    // An edge that spans the part from left to right passes only this test, and one that spans it
    // from right to left only the next. If no edge qualifies, lowest stays at part.top and the
    // chosen bottom leaves the part with no height.
    if (edge.from.x < part.right && to.x > part.left && to.y <= part.bottom) lowest = std::max(lowest, to.y);
    if (to.x < part.right && edge.from.x > part.left && to.y >= part.top) highest = std::min(highest, to.y);
  }
  if (side == BoxSide::bottom) part.bottom = lowest;
  if (side == BoxSide::top) part.top = highest;
}

void POLY_VECT::split_extent(I2COORD point, int& top, int& bottom) const {
  for (const PolygonEdge edge : edges()) {
    const PolygonEdge transposed{edge.from.transposed(), edge.vector.transposed()};
    if (!crosses_above(transposed, point.x)) continue;
    const int y = x_on_row(transposed, point.x);
    // Tightens the caller's limits to the nearest crossings on either side of the point. With
    // point.y 50, limits 0 and 100 and crossings at 20, 35 and 70, the result is 36 to 69. A
    // crossing at point.y itself changes nothing.
    if (y < point.y && y >= top) top = y + 1;
    if (y > point.y && y <= bottom) bottom = y - 1;
  }
}

void POLY_VECT::left_edge_profile(int top, int bottom, std::span<int> profile) const {
  edge_profile(*this, top, bottom, profile, [](int a, int b) { return std::min(a, b); });
}

void POLY_VECT::right_edge_profile(int top, int bottom, std::span<int> profile) const {
  edge_profile(*this, top, bottom, profile, [](int a, int b) { return std::max(a, b); });
}

void POLY_VECT::lr_profile_box(const I2BOX& window, std::span<int> lefts, std::span<int> rights) const {
  // Scans without children, so holes do not affect the extents.
  POLY_VECT_RUN_IT scanner(*this, false);
  window_profile(window, lefts, rights, [&](int y) { return scanner.scan_line(y); });
}

void POLY_VECT::tb_profile_box(const I2BOX& window, std::span<int> tops, std::span<int> bottoms) const {
  POLY_VECT_RUN_IT scanner(*this, false);
  window_profile(window.transposed(), tops, bottoms, [&](int x) { return scanner.scan_column(x); });
}

}  // namespace zelk
