// From a chain code to a short polygon that ignores the pixel staircase.

#include "engine/geometry/measure/glyph_polygon.h"

#include <cstdlib>

namespace zelk {
namespace {

constexpr int half_window = 2;
// A single pixel has four steps that all turn, hence only four moves, and is turned away here.
constexpr std::size_t min_contour_points = 5;
constexpr std::size_t min_points_to_reduce = 9;
constexpr std::size_t min_vertices = 4;
constexpr int reduction_tolerances[] = {2, 3, 4};  // In glyph units.
constexpr int steep_percent = 567;
constexpr int flat_percent = 17;

using Ring = std::vector<tagPOINT>;

tagPOINT difference(tagPOINT to, tagPOINT from) { return {to.x - from.x, to.y - from.y}; }

// From the middle of each step to the middle of the next, in half pixels: a corner becomes one diagonal move.
std::vector<I2COORD> eight_way_moves(const POLY_STEP& outline) {
  std::vector<I2COORD> moves;
  for (int i = 0; i < outline.count; ++i) {
    const I2COORD before = outline.step((i + outline.count - 1) % outline.count);
    if (before == outline.step(i)) {
      moves.insert(moves.end(), 2, before);
    } else {
      moves.push_back(before + outline.step(i));
    }
  }
  return moves;
}

// Summing four half-pixel moves averages them in eighths of a pixel.
Ring smoothed_contour(const POLY_STEP& outline) {
  const std::vector<I2COORD> moves = eight_way_moves(outline);
  if (moves.size() < min_contour_points) return {};
  Ring points;
  tagPOINT point{outline.start.x * glyph_units_per_pixel, outline.start.y * glyph_units_per_pixel};
  for (std::size_t i = 0; i < moves.size(); ++i) {
    points.push_back(point);
    I2COORD sum;
    // The remainder wraps the window round the ring. Each move enters four sums and the moves of a
    // closed outline cancel, so the points close as well. A straight run east sums to (4, 0), half
    // a pixel.
    for (int k = -half_window; k < half_window; ++k) sum += moves[(i + moves.size() + k) % moves.size()];
    point = {point.x + sum.x, point.y + sum.y};
  }
  return points;
}

bool chord_fits(const Ring& points, std::size_t from, std::size_t to, int tolerance) {
  const tagPOINT chord = difference(points[to % points.size()], points[from]);
  const double squared_length = 1.0 * chord.x * chord.x + 1.0 * chord.y * chord.y;
  for (std::size_t i = from + 1; i < to; ++i) {
    const tagPOINT offset = difference(points[i], points[from]);
    // The cross product is the distance from the chord's line times the chord's length; comparing
    // squares avoids a root. A chord of zero length fails once a point lies between its ends.
    const double across = 1.0 * chord.x * offset.y - 1.0 * chord.y * offset.x;
    if (across * across >= tolerance * tolerance * squared_length) return false;
  }
  return true;
}

Ring reduced_once(const Ring& points, int tolerance) {
  Ring kept;
  for (std::size_t from = 0, to; from < points.size(); from = to) {
    kept.push_back(points[from]);
    // `to + 1` may equal the size, which chord_fits wraps to the first point, so the closing edge
    // is tested too.
    for (to = from + 1; to < points.size() && chord_fits(points, from, to + 1, tolerance);) ++to;
  }
  return kept;
}

Ring reduced(Ring points) {
  if (points.size() < min_points_to_reduce) return points;
  for (const int tolerance : reduction_tolerances) {
    // Each pass measures against the points the last one left, so it can drop more; `before`
    // starts at 0 to force a first pass.
    for (std::size_t before = 0; before != points.size();) {
      before = points.size();
      points = reduced_once(points, tolerance);
    }
  }
  return points;
}

Heading heading_of(tagPOINT edge) {
  if (edge == tagPOINT()) return Heading::none;
  // An edge of (10, -3) has slope 30 and goes up_right, (10, -1) has 10 and counts as right, (1,
  // -6) has 600 and counts as up.
  const int slope_percent = edge.x == 0 ? steep_percent : 100 * std::abs(edge.y) / std::abs(edge.x);
  if (slope_percent >= steep_percent) return edge.y < 0 ? Heading::up : Heading::down;
  if (slope_percent < flat_percent) return edge.x > 0 ? Heading::right : Heading::left;
  if (edge.x > 0) return edge.y < 0 ? Heading::up_right : Heading::down_right;
  return edge.y < 0 ? Heading::up_left : Heading::down_left;
}

std::vector<GlyphVertex> with_edges(const Ring& points) {
  std::vector<GlyphVertex> vertices;
  for (std::size_t i = 0; i < points.size(); ++i) {
    const tagPOINT edge = difference(points[(i + 1) % points.size()], points[i]);
    const Heading before = heading_of(difference(points[i], points[(i + points.size() - 1) % points.size()]));
    // From up_left (7) to up (0) gives 1; from down (4) to right (2) gives 6, which becomes -2.
    const int eighths = (static_cast<int>(heading_of(edge)) - static_cast<int>(before)) & 7;
    vertices.push_back({points[i], edge, heading_of(edge), eighths > 4 ? eighths - 8 : eighths});
  }
  return vertices;
}

}  // namespace

std::vector<GlyphVertex> glyph_polygon(const POLY_STEP& outline) {
  if (outline.area < 0) return {};
  Ring corners;
  for (const GlyphVertex& vertex : with_edges(reduced(smoothed_contour(outline)))) {
    // Neighbouring edges of one heading add up to an edge of that heading, so the vertex between
    // them can go. The edges are then built anew, since the old ones may end at dropped vertices.
    if (vertex.turn != 0) corners.push_back(vertex.position);
  }
  if (corners.size() < min_vertices) return {};
  return with_edges(corners);
}

}  // namespace zelk
