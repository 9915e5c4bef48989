// Reads a polygon row by row or column by column, and reshapes rectilinear ones.
#pragma once

#include <span>
#include <vector>

#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {

// A run is an I2COORD that covers the pixels from x up to but not including y. Runs are sorted and disjoint, and stay
// valid until the next scan.
class POLY_VECT_RUN_IT {
 public:
  POLY_VECT_RUN_IT() = default;
  POLY_VECT_RUN_IT(const POLY_VECT& polygon, bool with_children) { setup(polygon, with_children); }

  // With children, the polygons at the front of the child list are cut out.
  void setup(const POLY_VECT& polygon, bool with_children) {
    polygon_ = &polygon;
    with_children_ = with_children;
  }

  std::span<const I2COORD> scan_line(int y) { return scan(y, false); }
  std::span<const I2COORD> scan_column(int x) { return scan(x, true); }

 private:
  std::span<const I2COORD> scan(int line, bool transposed);

  const POLY_VECT* polygon_ = nullptr;
  bool with_children_ = false;
  std::vector<int> crossings_;
  std::vector<I2COORD> runs_;
};

// The horizontal bands of a rectilinear polygon with one run per row, top to bottom; at least one.
std::vector<I2BOX> poly_to_boxlist(const POLY_VECT& polygon);

// Fills the notches in the top and bottom sides of a rectilinear polygon, whatever their size.
void simplify_rect_polygon(POLY_VECT& polygon);

// Removes `length` entries from `start` on, going on at the front when they run past the end.
void remove_from_ring_array(std::vector<I2COORD>& ring, int start, int length);

}  // namespace zelk
