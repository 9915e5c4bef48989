// Slices a polygon into bands at the rows of its vertices.

#include "engine/geometry/rects/polygon_rects.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>

#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {
namespace {

// Cuts a polygon into rectangles in two ways and measures overlaps between polygons and sets of
// rectangles. PolyToRectArray moves two cursors down from the top vertex, one each way round the
// outline, and so sees one run per row. Poly2Shape turns the edges into vertical sides, sweeps a
// list of active ones from row to row, pairs them into bands and joins bands with equal columns.
// Up to this many edges, both answer with a single bounding rectangle, even if the edges slant.
constexpr int box_edge_count = 4;

tagRECT bounds_of(const std::vector<I2COORD>& vertices, I2COORD start) {
  // Starting from the start point gives a polygon without edges an empty rectangle at that point.
  tagRECT bounds{start.x, start.y, start.x, start.y};
  for (const I2COORD vertex : vertices) {
    bounds = {std::min<int>(bounds.left, vertex.x), std::min<int>(bounds.top, vertex.y),
              std::max<int>(bounds.right, vertex.x), std::max<int>(bounds.bottom, vertex.y)};
  }
  return bounds;
}

// A vertical stand-in for one edge of the polygon.
struct Side {
  int top;
  int bottom;
  int x;
  bool is_left;
};

std::vector<Side> sides_from_top(const POLY_VECT& polygon) {
  // Twice the enclosed area, with a sign that tells the direction of the outline. A box 10 wide
  // and 5 high at x = 0 that runs down its left side gives 0 - 5 * 20 = -100.
  std::int64_t signed_area = 0;
  for (const PolygonEdge edge : polygon.edges())
    signed_area += std::int64_t{edge.vector.y} * (edge.from.x + edge.to().x);

  std::vector<Side> sides;
  for (const PolygonEdge edge : polygon.edges()) {
    const I2COORD from = edge.from;
    const I2COORD to = edge.to();
    // A horizontal edge bounds no rows; the sides that meet it carry the outline on.
    if (from.y == to.y) continue;
    // With a negative sum the edges that run down are left sides, with a positive one those that
    // run up. Either direction of the outline thus gives the same sides.
    const bool is_left = (to.y > from.y) != (signed_area > 0);
    sides.push_back({std::min(from.y, to.y), std::max(from.y, to.y),
                     is_left ? std::min(from.x, to.x) : std::max(from.x, to.x), is_left});
  }
  std::ranges::stable_sort(sides, {}, [](const Side& side) { return std::tuple(side.top, side.x); });
  return sides;
}

void append_band(const std::vector<Side>& active, int top, int bottom, std::vector<tagRECT>& rects) {
  const Side* opening = nullptr;
  int depth = 0;
  for (const Side& side : active) {
    if (depth == 0) opening = &side;
    // Widened sides can nest or cross, so a run closes only when the sides balance. Lefts at 0 and
    // 5 followed by rights at 8 and 12 count 1, 2, 1, 0 and give one run from 0 to 12.
    depth += side.is_left == opening->is_left ? 1 : -1;
    if (depth != 0 || opening->x >= side.x) continue;
    // Runs that touch within a band become one rectangle.
    if (!rects.empty() && rects.back().top == top && rects.back().right == opening->x) {
      rects.back().right = side.x;
    } else {
      rects.push_back({opening->x, top, side.x, bottom});
    }
  }
}

std::vector<tagRECT> join_bands(const std::vector<tagRECT>& bands) {
  std::vector<tagRECT> joined;
  for (const tagRECT& band : bands) {
    // Searches all the rectangles so far, not just the last, so that columns standing side by side
    // can each grow downwards.
    const auto above =
        std::ranges::find_if(joined, [&](const tagRECT& r) { return r.bottom == band.top && same_columns(r, band); });
    if (above == joined.end()) {
      joined.push_back(band);
    } else {
      above->bottom = band.bottom;
    }
  }
  return joined;
}

}  // namespace

// Walks down both sides of the polygon from its top vertex.
std::vector<tagRECT> PolyToRectArray(const POLY_VECT& polygon) {
  std::vector<I2COORD> vertices;
  for (const PolygonEdge edge : polygon.edges()) vertices.push_back(edge.to());
  const tagRECT bounds = bounds_of(vertices, polygon.start);
  if (polygon.count <= box_edge_count || bounds.top >= bounds.bottom) return {bounds};

  const std::size_t count = vertices.size();
  std::size_t forward = std::ranges::min_element(vertices, {}, &I2COORD::y) - vertices.begin();
  std::size_t backward = forward;
  std::vector<tagRECT> bands;
  // Both cursors skip to the next vertex below the level, and the nearer one ends the band, so
  // each band has some height. For the outline (0,0), (0,20), (10,20), (10,10), (5,10), (5,0) the
  // bands are 0..5 in rows 0..10 and 0..10 in rows 10..20.
  for (int level = bounds.top; level < bounds.bottom; level = bands.back().bottom) {
    while (vertices[forward].y <= level) forward = (forward + 1) % count;
    while (vertices[backward].y <= level) backward = (backward + count - 1) % count;
    const I2COORD a = vertices[forward];
    const I2COORD b = vertices[backward];
    const tagRECT band{std::min(a.x, b.x), level, std::max(a.x, b.x), std::min(a.y, b.y)};
    if (!bands.empty() && same_columns(bands.back(), band)) {
      bands.back().bottom = band.bottom;
    } else {
      bands.push_back(band);
    }
  }
  return bands;
}

// Slices the whole polygon just to count; if the rectangles are needed too, take the size of the
// array instead.
int PolyGetNumRects(const POLY_VECT& polygon) { return static_cast<int>(PolyToRectArray(polygon).size()); }

// Sweeps down the polygon, pairing the sides that cross each band.
std::vector<tagRECT> Poly2Shape(const POLY_VECT& polygon) {
  if (polygon.count <= box_edge_count) return {to_rect(polygon.box)};

  const std::vector<Side> sides = sides_from_top(polygon);
  std::vector<Side> active;
  std::vector<tagRECT> bands;
  int top = 0;
  for (auto next = sides.begin(); next != sides.end() || !active.empty();) {
    // The next level is the nearest row where a side starts or ends. No side is active in the
    // first round, so the initial top is never used for a band.
    int level = next != sides.end() ? next->top : active.front().bottom;
    for (const Side& side : active) level = std::min(level, side.bottom);
    // The active sides still describe the rows above the level, so the band is written before the
    // list changes. Ending sides then leave before new ones enter, or both would count in the next
    // band.
    append_band(active, top, level, bands);
    std::erase_if(active, [&](const Side& side) { return side.bottom == level; });
    for (; next != sides.end() && next->top == level; ++next) {
      active.insert(std::ranges::upper_bound(active, next->x, {}, &Side::x), *next);
    }
    top = level;
  }
  return join_bands(bands);
}

bool rect_overlaps_list(const tagRECT& box, std::span<const tagRECT> rects) {
  return std::ranges::any_of(rects, [&](const tagRECT& rect) { return rect.overlaps(box); });
}

bool poly_contains_rect(const POLY_VECT& polygon, const tagRECT& rect) { return polygon.contains(to_box(rect)); }

std::uint32_t AIntersectRect(const tagRECT& a, const tagRECT& b) { return static_cast<std::uint32_t>((a & b).area()); }

std::uint32_t IntersectRegions(std::span<const tagRECT> a, std::span<const tagRECT> b) {
  std::uint32_t area = 0;
  for (const tagRECT& first : a) {
    for (const tagRECT& second : b) area += AIntersectRect(first, second);
  }
  return area;
}

std::uint32_t IntersectPoly(const POLY_VECT& a, const POLY_VECT& b) {
  // The overlap is signed and comes out negative for outlines that run opposite ways; only its
  // size is wanted.
  return static_cast<std::uint32_t>(std::abs(a.intersect(b)));
}

}  // namespace zelk
