// What shape a polygon has, and how much it overlaps another.

#include <algorithm>
#include <cmath>
#include <tuple>
#include <vector>

#include "engine/geometry/outline/box_core.h"
#include "engine/geometry/outline/shares.h"
#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {

// Of a box's border that a polygon follows.
DOUBLE_THRESHOLD polyvect_box_perimeter_ratio{"polyvect_box_perimeter_ratio", 0.9};
DOUBLE_THRESHOLD polyvect_box_side_ratio{"polyvect_box_side_ratio", 0.68};           // and of each side
DOUBLE_THRESHOLD polyvect_box_intrusion_ratio{"polyvect_box_intrusion_ratio", 0.2};  // a deeper dent makes it no box

namespace {

constexpr int min_box_margin = 2;
constexpr int min_size_for_margin = 5;
constexpr int max_unbalanced_margin = 10;
constexpr int min_aspect_percent = 50;  // A box outside these is elongated.
constexpr int max_aspect_percent = 200;

struct VERT_EDGE {
  int x;
  bool entering;
};

// The vertical edges that cross the stretch between two successive vertex rows, from left to right.
using Band = std::vector<VERT_EDGE>;

// Needs a closed polygon without slanted edges, which check_shape has established before the call;
// the search below then finds each edge's top in `rows` exactly.
std::vector<Band> split_into_bands(const POLY_VECT& polygon) {
  std::vector<int> rows;
  for (const PolygonEdge edge : polygon.edges()) rows.push_back(edge.from.y);
  std::ranges::sort(rows);
  rows.erase(std::unique(rows.begin(), rows.end()), rows.end());

  std::vector<Band> bands(std::max<std::size_t>(rows.size(), 1) - 1);
  for (const PolygonEdge edge : polygon.edges()) {
    const I2BOX extent(edge.from, edge.to());
    // y grows downwards. With a positive area the interior lies to the right of an edge going
    // down; a negative area turns that round.
    const bool entering = (edge.vector.y > 0) == (polygon.area >= 0);
    // A level edge has equal top and bottom and so enters no band. With rows 0, 4 and 9, an edge
    // from 0 to 9 enters both bands.
    for (auto row = std::ranges::lower_bound(rows, extent.top); *row < extent.bottom; ++row) {
      bands[row - rows.begin()].push_back({edge.from.x, entering});
    }
  }
  // At equal x the entering edge goes first. A run of no width thus still alternates and is caught
  // by its zero width, while two runs that touch read enter, enter, leave, leave.
  for (Band& band : bands)
    std::ranges::sort(band, {}, [](VERT_EDGE edge) { return std::tuple(edge.x, !edge.entering); });
  return bands;
}

bool alternates(const Band& band) {
  for (std::size_t i = 0; i < band.size(); ++i) {
    if (band[i].entering != (i % 2 == 0)) return false;
  }
  return true;
}

int interior_width(const Band& band) {
  int width = 0;
  for (const VERT_EDGE edge : band) width += edge.entering ? -edge.x : edge.x;
  return width;
}

// Both bands must have passed alternates, so that even indexes open a run. Runs that only meet do
// not count: 0 to 5 does not overlap 5 to 8.
bool runs_overlap(const Band& band, const Band& above) {
  for (std::size_t i = 0; i + 1 < band.size(); i += 2) {
    for (std::size_t j = 0; j + 1 < above.size(); j += 2) {
      if (above[j + 1].x > band[i].x && above[j].x < band[i + 1].x) return true;
    }
  }
  return false;
}

double y_at(const PolygonEdge& edge, int x) {
  return edge.from.y + static_cast<double>(x - edge.from.x) * edge.vector.y / edge.vector.x;
}

int half_rounded(double twice_area) { return static_cast<int>(std::lround(twice_area / 2)); }

}  // namespace

I2BOX box_interior(const I2BOX& box, I2COORD tolerance) {
  const auto widened = [](int margin, int size) {
    return size < min_size_for_margin ? margin : std::max(margin, min_box_margin);
  };
  int margin_x = widened(tolerance.x, box.width());
  int margin_y = widened(tolerance.y, box.height());
  // The height must not be zero; check_box_shape returns before that. A box of 400 by 100 with
  // margins 4 and 15 gives 400 percent, so 15 is halved to 7 and 4 doubled to 8.
  const int aspect_percent = box.width() * 100 / box.height();
  if ((aspect_percent < min_aspect_percent || aspect_percent > max_aspect_percent) &&
      std::max(margin_x, margin_y) > max_unbalanced_margin) {
    const bool x_is_larger = margin_x > margin_y;
    (x_is_larger ? margin_x : margin_y) /= 2;
    (x_is_larger ? margin_y : margin_x) *= 2;
  }
  return box_core(box, widened(margin_x, box.width()), widened(margin_y, box.height()));
}

// The first test that fails decides, and later ones rely on it: bands need a closed path without
// slants, widths and overlaps need alternating edges.
PolygonCheck POLY_VECT::check_shape() const {
  I2COORD sum;
  for (const I2COORD vector : vectors_) sum += vector;
  if (sum != I2COORD()) return PolygonCheck::open;
  if (std::ranges::any_of(vectors_, [](I2COORD v) { return v.x != 0 && v.y != 0; })) return PolygonCheck::slanted;

  const std::vector<Band> bands = split_into_bands(*this);
  std::size_t max_crossings = 0;
  for (std::size_t i = 0; i < bands.size(); ++i) {
    if (!alternates(bands[i])) return PolygonCheck::crossed;
    if (interior_width(bands[i]) == 0 || (i > 0 && !runs_overlap(bands[i], bands[i - 1]))) {
      return PolygonCheck::disconnected;
    }
    max_crossings = std::max(max_crossings, bands[i].size());
  }
  return max_crossings == 2 ? PolygonCheck::one_run_per_row : PolygonCheck::several_runs;
}

bool POLY_VECT::check_box_shape(I2COORD tolerance) const {
  const int width = box.width();
  const int height = box.height();
  if (height <= 0) return false;
  const I2BOX inner = box_interior(box, tolerance);

  int top = 0, left = 0, bottom = 0, right = 0;
  I2BOX dent;
  // Successive vertices strictly inside `inner` build up a dent, judged once the path returns to
  // the margin. It must be both too wide and too high to reject, so a long shallow one passes.
  for (const auto [vertex, vector] : edges()) {
    if (inner.left < vertex.x && vertex.x < inner.right && inner.top < vertex.y && vertex.y < inner.bottom) {
      dent |= vertex;
      continue;
    }
    if (exceeds_share(dent.width(), width, polyvect_box_intrusion_ratio) &&
        exceeds_share(dent.height(), height, polyvect_box_intrusion_ratio)) {
      return false;
    }
    dent = {};
    // Each edge is credited by its first vertex, with the signs of a positive outline: left side
    // down, bottom rightwards, right side up, top leftwards. Stretches running back are
    // subtracted.
    if (vertex.y <= inner.top) top -= vector.x;
    if (vertex.x <= inner.left) left += vector.y;
    if (vertex.y >= inner.bottom) bottom += vector.x;
    if (vertex.x >= inner.right) right -= vector.y;
  }
  // At the default ratios a box of 100 by 50 needs more than 270 of its 300 covered, more than 34
  // on both left and right, and more than 68 on both top and bottom.
  return exceeds_share(top + left + bottom + right, 2 * (width + height), polyvect_box_perimeter_ratio) &&
         exceeds_share(std::min(left, right), height, polyvect_box_side_ratio) &&
         exceeds_share(std::min(top, bottom), width, polyvect_box_side_ratio);
}

// The path is taken to be closed, so the first two of the four alternating edges lead to the
// opposite corner.
std::optional<I2BOX> POLY_VECT::is_rectangle() const {
  if (count != 4) return std::nullopt;
  const auto& v = vectors_;
  const bool horizontal_first = v[0].y == 0 && v[1].x == 0 && v[2].y == 0 && v[3].x == 0;
  const bool vertical_first = v[0].x == 0 && v[1].y == 0 && v[2].x == 0 && v[3].y == 0;
  if (!horizontal_first && !vertical_first) return std::nullopt;
  return I2BOX(start, start + v[0] + v[1]);
}

// Twice the signed area between y = 0 and the smaller y of both edges over their common x range,
// negative when they run in opposite x directions. Summed over the edge pairs of two closed
// polygons, only the overlap remains: sides at y 0 and 10 against 2 and 6 give 6 - 2 - 0 + 0 = 4.
// Vertical edges return early, before y_at would divide by zero.
double edge_pair_area(const PolygonEdge& a, const PolygonEdge& b) {
  const int left = std::max(std::min(a.from.x, a.to().x), std::min(b.from.x, b.to().x));
  const int right = std::min(std::max(a.from.x, a.to().x), std::max(b.from.x, b.to().x));
  if (left >= right) return 0;

  const double a_left = y_at(a, left), a_right = y_at(a, right);
  const double b_left = y_at(b, left), b_right = y_at(b, right);
  const double at_left = std::min(a_left, b_left);
  const double at_right = std::min(a_right, b_right);
  double twice_mean = at_left + at_right;
  // Edges that cross swap which is smaller, so each part is averaged by itself. From 0 to 10
  // against 10 to 0, the share is 0.5, the crossing 5 and the doubled mean 5 instead of 0.
  if ((a_left - b_left) * (a_right - b_right) < 0) {
    const double share = (a_left - b_left) / ((a_left - b_left) - (a_right - b_right));
    const double at_crossing = a_left + share * (a_right - a_left);
    twice_mean = share * (at_left + at_crossing) + (1 - share) * (at_crossing + at_right);
  }
  return twice_mean * ((a.vector.x > 0) == (b.vector.x > 0) ? right - left : left - right);
}

int POLY_VECT::intersect(const POLY_VECT& other) const {
  if (!box.overlaps(other.box)) return 0;
  double twice_area = 0;
  for (const PolygonEdge edge : edges()) {
    if (edge.vector.x == 0) continue;
    for (const PolygonEdge other_edge : other.edges()) twice_area += edge_pair_area(edge, other_edge);
  }
  return half_rounded(twice_area);
}

int POLY_VECT::intersect(const I2BOX& window) const {
  if (!box.overlaps(window)) return 0;
  // The window's upright sides would add nothing, so these two edges stand for it, wound like an
  // outer outline.
  const PolygonEdge bottom{{window.left, window.bottom}, {window.width(), 0}};
  const PolygonEdge top{{window.right, window.top}, {-window.width(), 0}};
  double twice_area = 0;
  for (const PolygonEdge edge : edges()) twice_area += edge_pair_area(edge, bottom) + edge_pair_area(edge, top);
  return half_rounded(twice_area);
}

// Equal areas mean that nothing of the box is cut off, up to rounding. A hole's overlap is
// negative, so it contains no box that has an area.
bool POLY_VECT::contains(const I2BOX& inner) const { return box.contains(inner) && intersect(inner) == inner.area(); }

}  // namespace zelk
