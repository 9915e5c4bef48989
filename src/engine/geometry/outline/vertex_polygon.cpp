// Setting up polygons.

#include "engine/geometry/outline/vertex_polygon.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/outline/region_nodes.h"

namespace zelk {
namespace {

// Of its size, to which a polygon's edge is straightened.
DOUBLE_THRESHOLD polyvect_simplify_box_tolerance{"polyvect_simplify_box_tolerance", 0.035};

bool doubles_back(I2COORD a, I2COORD b) { return a.cross(b) == 0 && a.dot(b) < 0; }

// Leaves out zero vectors and the part of each edge that the next one retraces. A spike at the start moves it.
std::vector<I2COORD> without_spikes(std::span<const I2COORD> vectors, I2COORD& start) {
  std::vector<I2COORD> kept;
  kept.reserve(vectors.size());
  for (I2COORD vector : vectors) {
    // An edge of 5 followed by 3 back leaves 2. A remainder that opposes the edge before it is
    // folded again; a zero one ends the loop and is dropped.
    for (; !kept.empty() && doubles_back(kept.back(), vector); kept.pop_back()) vector += kept.back();
    if (vector != I2COORD()) kept.push_back(vector);
  }
  if (kept.size() < 2 || !doubles_back(kept.back(), kept.front())) return kept;
  // On a closed path the last vector ends at the start, so the spike can be folded across that
  // seam. The joined vector may be zero or double back itself, hence the recursion, with one
  // vector fewer each time.
  start -= kept.back();
  kept.front() += kept.back();
  kept.pop_back();
  return without_spikes(kept, start);
}

// Without spikes, parallel neighbours point the same way and can be added. The last run is not
// joined to the first, so the start stays a vertex even in the middle of a side.
void merge_straight_runs(std::vector<I2COORD>& vectors) {
  std::size_t last = 0;
  for (std::size_t i = 1; i < vectors.size(); ++i) {
    if (vectors[last].cross(vectors[i]) == 0) {
      vectors[last] += vectors[i];
    } else {
      vectors[++last] = vectors[i];
    }
  }
  vectors.resize(last + 1);  // A polygon that vanished keeps one zero vector.
}

int whole_length(I2COORD vector) { return static_cast<int>(std::sqrt(static_cast<float>(vector.squared_length()))); }

int box_tolerance(int size) { return static_cast<int>(static_cast<float>(size * polyvect_simplify_box_tolerance)) + 1; }

}  // namespace

void POLY_VECT::clear() {
  vectors_ = {};
  count = 0;
}

int POLY_VECT::setup(I2COORD first_point, std::span<const I2COORD> edge_vectors) {
  start = first_point;
  vectors_ = without_spikes(edge_vectors, start);
  levels = 0;
  perimeter = 0;
  box = {start, start};
  std::int64_t twice_area = 0;
  // Measured before straight runs are merged, because each length is cut to a whole number: three
  // vectors (1, 1) count 3, a single (3, 3) would count 4.
  for (const auto [vertex, vector] : edges()) {
    perimeter += whole_length(vector);
    twice_area += vector.cross(vertex - start);
    box |= vertex;
  }
  area = static_cast<int>(twice_area / 2);
  // Decided by the doubled area, since halving can lose the sign: -1 gives area 0 but still a
  // hole.
  set_flag(POLY_FLAGS::hole, twice_area < 0);
  merge_straight_runs(vectors_);
  return count = static_cast<int>(vectors_.size());
}

int POLY_VECT::setup_and_blow(I2COORD first_point, std::span<const I2COORD> edge_vectors) {
  setup(first_point, edge_vectors);
  const I2BOX own_box = box;
  // setup has cut the box down to the polygon itself, so the children's boxes must be added again.
  for (const POLY_BASE& child : children) box |= child.box;
  if (box == own_box) return count;
  for (POLY_BASE* node = this; node->parent && !has_fixed_box(*node->parent); node = node->parent) {
    node->parent->box |= node->box;
  }
  return count;
}

int POLY_VECT::setup_from_vertices(std::span<const I2COORD> corners) {
  std::vector<I2COORD> sides(corners.size());
  for (std::size_t i = 0; i < corners.size(); ++i) sides[i] = corners[(i + 1) % corners.size()] - corners[i];
  return setup(corners.empty() ? I2COORD() : corners.front(), sides);
}

int POLY_VECT::setup(I2COORD top_left, I2COORD bottom_right) {
  const I2COORD size = bottom_right - top_left;
  const std::array<I2COORD, 4> sides{{{0, size.y}, {size.x, 0}, {0, -size.y}, {-size.x, 0}}};
  return setup(top_left, sides);
}

int POLY_VECT::setup(const I2BOX& rectangle) { return setup(rectangle.min_corner(), rectangle.max_corner()); }

int POLY_VECT::setup(int width, int height) { return setup(I2COORD(), I2COORD(width, height)); }

// Takes the measures as given and only makes room for the vectors, whose values the caller must
// supply. The hole flag is not derived from the area.
int POLY_VECT::setup(I2COORD first_point, const I2BOX& bounds, int signed_area, int length, int edge_count) {
  start = first_point;
  box = bounds;
  area = signed_area;
  perimeter = length;
  levels = 0;
  vectors_.resize(edge_count);
  return count = edge_count;
}

int POLY_VECT::setup(const POLY_VECT& other) {
  copy_node_fields(other);
  vectors_ = other.vectors_;
  return count;
}

// Unlike the full copy, takes only the path and derives box, measures and hole flag anew.
int POLY_VECT::setup_shape(const POLY_VECT& other) { return setup(other.start, other.vectors_); }

// Must follow setup, which resets the levels and sets the hole flag. The whole flag word is
// replaced, has_color included, so the colour comes after it.
void POLY_VECT::take_attributes_of(const POLY_STEP& outline) {
  levels = outline.levels;
  set_flags(outline.get_flag());
  set_color(outline.color());
}

int POLY_VECT::setup(const POLY_STEP& outline, int scale) {
  std::vector<I2COORD> runs;
  for (int i = 0; i < outline.count; ++i) {
    // Runs of three and two steps at scale 4 become edges of length 12 and 8.
    if (i == 0 || outline.chain_code(i) != outline.chain_code(i - 1)) runs.emplace_back();
    runs.back() += outline.step(i) * scale;
  }
  setup(outline.start * scale, runs);
  take_attributes_of(outline);
  return count;
}

int POLY_VECT::setup_simplified(const POLY_STEP& outline, int cell_size, int tolerance_cells) {
  const I2COORD margin(box_tolerance(outline.box.height()), box_tolerance(outline.box.width()));
  std::vector<I2COORD> simplified;
  // A plain box skips simplifying and is built from its four extreme corners, as is an outline
  // left with three edges or fewer. A rounded box is simplified even if it passes the box test.
  if (!outline.check_box_shape(margin) || outline.check_rbox_shape()) {
    simplified = outline.simplify(cell_size * tolerance_cells);
  }
  if (simplified.size() > 3) {
    setup(outline.start, simplified);
  } else {
    setup_from_vertices(outline.convert_to_box());
  }
  take_attributes_of(outline);
  return count;
}

std::vector<I2COORD> POLY_VECT::vertices() const {
  std::vector<I2COORD> corners;
  corners.reserve(vectors_.size());
  for (const PolygonEdge edge : edges()) corners.push_back(edge.from);
  return corners;
}

}  // namespace zelk
