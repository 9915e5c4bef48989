// Ways through chop points: along a list, round an outline, and along a seam.
#pragma once

#include <iterator>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/recognition/chop/vector/chop_geometry.h"

namespace zelk {

// A list whose points are all detailed: for (CHOP_DETAIL& point : Details(list)).
class Details {
 public:
  explicit Details(CHOP_PT_LIST& list) : at_(list.begin()) {}
  explicit Details(POLY_STEP& outline) : Details(outline.chop_pts()) {}

  Details begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  bool operator==(std::default_sentinel_t) const { return at_.at_end(); }
  CHOP_DETAIL& operator*() const { return static_cast<CHOP_DETAIL&>(*at_); }
  void operator++() { ++at_; }

  // The points as they are now.
  std::vector<CHOP_DETAIL*> pointers() const {
    std::vector<CHOP_DETAIL*> points;
    points.reserve(usual_count);
    for (CHOP_DETAIL& point : *this) points.push_back(&point);
    return points;
  }

 private:
  static constexpr int usual_count = 16;

  CHOP_PT_IT at_;
};

inline CHOP_DETAIL* first_point(POLY_STEP& outline) { return static_cast<CHOP_DETAIL*>(outline.chop_pts().front()); }
inline CHOP_DETAIL* last_point(POLY_STEP& outline) { return static_cast<CHOP_DETAIL*>(outline.chop_pts().back()); }

// The neighbours of a point in its outline's list, taken as a ring.
inline CHOP_DETAIL* next_round(CHOP_DETAIL* point) {
  CHOP_DETAIL* next = next_in_list(point);
  return next ? next : first_point(*point->outline);
}

inline CHOP_DETAIL* previous_round(CHOP_DETAIL* point) {
  CHOP_DETAIL* previous = previous_in_list(point);
  return previous ? previous : last_point(*point->outline);
}

// The steps that lead forwards from one point to another of the same outline.
inline int steps_between(const CHOP_PT& from, const CHOP_PT& to) {
  return to.index - from.index + (to.index < from.index ? from.outline->count : 0);
}

// The box of a point and of the vertices that the next `steps` steps reach.
inline I2BOX stretch_box(const CHOP_PT& from, int steps) {
  I2COORD vertex = from.pos;
  I2BOX box(vertex, vertex);
  for (int i = from.index; steps > 0; --steps) {
    box |= vertex += from.outline->step(i);
    if (++i == from.outline->count) i = 0;
  }
  return box;
}

// The outline, then all the outlines inside it.
template <class Visit>
void for_each_outline(POLY_STEP& outline, const Visit& visit) {
  visit(outline);
  for (POLY_STEP& child : only<POLY_STEP>(outline.children)) for_each_outline(child, visit);
}

// Moves each point to the list of the outline that it lies on.
inline void spread_chop_pts(CHOP_PT_LIST& points) {
  while (CHOP_PT* point = points.front()) point->outline->chop_pts().push_back(points.pop_front());
}

// The points of a seam from `start` on, as far as its links go.
template <class Point>
std::vector<Point*> seam_points(Point& start) {
  constexpr int usual_count = 4;
  std::vector<Point*> points;
  points.reserve(usual_count);
  for (CHOP_PT* point = &start; point; point = points.size() % 2 == 1 ? point->partner : point->next_chop) {
    points.push_back(static_cast<Point*>(point));
  }
  return points;
}

}  // namespace zelk
