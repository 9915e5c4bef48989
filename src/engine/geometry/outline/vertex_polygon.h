// The closed polygon outline: a start point and a ring of edge vectors. Regions are polygons too.
//
// A polygon that runs down its left side has positive area. The scanning members are defined in geometry/region/.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "host/base/threshold.h"

namespace zelk {

// Shares that check_box_shape asks for: of the box's perimeter, of each side, and the largest dent.
extern DOUBLE_THRESHOLD polyvect_box_perimeter_ratio;
extern DOUBLE_THRESHOLD polyvect_box_side_ratio;
extern DOUBLE_THRESHOLD polyvect_box_intrusion_ratio;

// What check_shape finds. The first two are sound rectilinear polygons.
enum class PolygonCheck { one_run_per_row = 0, several_runs = 1, crossed = 2, disconnected = 3, slanted = 4, open = 5 };

enum class BoxSide { top = 0, bottom = 1 };

struct PolygonEdge {
  I2COORD from;
  I2COORD vector;

  I2COORD to() const { return from + vector; }
};

// What POLY_VECT::edges() answers: a single-pass range of PolygonEdge.
class EdgeWalk {
 public:
  EdgeWalk(I2COORD start, std::span<const I2COORD> vectors) : vertex_(start), rest_(vectors) {}
  EdgeWalk begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  bool operator==(std::default_sentinel_t) const { return rest_.empty(); }
  PolygonEdge operator*() const { return {vertex_, rest_.front()}; }
  void operator++() {
    vertex_ += rest_.front();
    rest_ = rest_.subspan(1);
  }

 private:
  I2COORD vertex_;
  std::span<const I2COORD> rest_;
};

class POLY_VECT : public POLY_BASE {
 public:
  static bool is_kind_of(const POLY_BASE& node) { return node.is_polygon(); }

  POLY_VECT() : POLY_BASE(POLY_KIND::vect) {}

  // Set-ups answer the number of edges. They keep the children, but reset the levels and do not grow the box to them.
  // Drops zero vectors and spikes and merges straight runs; the start point stays a vertex.
  int setup(I2COORD first_point, std::span<const I2COORD> edge_vectors);
  // The same, then grows the box to the children, and the ancestors' boxes up to a region made from a zone.
  int setup_and_blow(I2COORD first_point, std::span<const I2COORD> edge_vectors);
  int setup_from_vertices(std::span<const I2COORD> corners);
  int setup(I2COORD top_left, I2COORD bottom_right);
  int setup(const I2BOX& rectangle);
  int setup(int width, int height);
  // With the measures given; the caller writes the edges with set_step and sets the hole flag.
  int setup(I2COORD first_point, const I2BOX& bounds, int signed_area, int length, int edge_count);
  int setup(const POLY_VECT& other);        // Geometry, parent, levels, flags and colour.
  int setup_shape(const POLY_VECT& other);  // Geometry only.
  // These two also take the outline's levels, flags and colour.
  int setup(const POLY_STEP& outline, int scale);
  int setup_simplified(const POLY_STEP& outline, int cell_size, int tolerance_cells);
  void clear();

  I2COORD step(int i) const { return vectors_[i]; }
  void set_step(int i, I2COORD vector) { vectors_[i] = vector; }
  std::span<const I2COORD> vectors() const { return vectors_; }
  EdgeWalk edges() const { return {start, vectors_}; }  // for (PolygonEdge edge : polygon.edges())
  std::vector<I2COORD> vertices() const;                // From the start point on.

  PolygonCheck check_shape() const;
  bool check_box_shape(I2COORD tolerance) const;  // Runs along the sides of its box, without a deep dent.
  // The box, if there are four edges that alternate between horizontal and vertical.
  std::optional<I2BOX> is_rectangle() const;

  // Signed areas of overlap.
  int intersect(const POLY_VECT& other) const;
  int intersect(const I2BOX& window) const;
  bool contains(const I2BOX& inner) const;

  // +1 inside a polygon of positive area, -1 inside a hole, 0 outside, or on_outline.
  int winding_number(I2COORD point) const;
  void fast_winding(std::span<WIND_REC> records) const;
  bool pierce(I2COORD a, I2COORD b) const;       // An edge meets the segment strictly between a and b.
  bool operator<(const POLY_VECT& other) const;  // Lies inside the other.

  void rotate_right(I2COORD frame, bool subtree) override;
  void rotate_left(I2COORD frame, bool subtree) override;

  // Grows `part` to the polygon between two rows, as far as the limits allow.
  void sub_box_tbchop(int top, int bottom, I2BOX& part, int left_limit, int right_limit) const;
  void sub_box_tbchop_old(int top, int bottom, I2BOX& part, int left_limit, int right_limit) const;
  void sub_box_tbchop_fix(int top, int bottom, I2BOX& part, int left_limit, int right_limit) const;
  // Moves one side of `part` in to the polygon between its left and right edges.
  void sub_box_lrchop(I2BOX& part, BoxSide side) const;
  // Narrows top..bottom to the interior around the point, in its column.
  void split_extent(I2COORD point, int& top, int& bottom) const;
  // Lower or raise the caller's starting values for rows top..bottom - 1.
  void left_edge_profile(int top, int bottom, std::span<int> profile) const;
  void right_edge_profile(int top, int bottom, std::span<int> profile) const;
  // The extent in each row (column) of the window; the largest and the smallest int where there is none.
  void lr_profile_box(const I2BOX& window, std::span<int> lefts, std::span<int> rights) const;
  void tb_profile_box(const I2BOX& window, std::span<int> tops, std::span<int> bottoms) const;

 protected:
  explicit POLY_VECT(POLY_KIND node_kind) : POLY_BASE(node_kind) {}

 private:
  void take_attributes_of(const POLY_STEP& outline);

  std::vector<I2COORD> vectors_;
};

// Twice the area under the lower envelope of two edges over their common columns, negated if they run opposite ways.
// Summed over all pairs of edges it is twice the overlap of two polygons.
double edge_pair_area(const PolygonEdge& a, const PolygonEdge& b);

}  // namespace zelk
