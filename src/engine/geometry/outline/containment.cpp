// Which outlines lie inside which.

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {
namespace {

// Decides by winding numbers which outlines lie inside which, after cheaper box tests have ruled
// out what they can. The list functions test many candidates against one container in batches and
// then move those found inside to another list; the comparison operators test a single pair. A
// point on the container's outline settles nothing in a batch, so such a candidate is tried again
// at its next point.
bool is_strictly_inside(int winding) { return winding != 0 && winding != on_outline; }

// The index goes up even when no step is left, which is what ends the loops that call this; an
// outline without steps is never asked for one.
void advance_along_outline(WIND_REC& record) {
  if (record.index < record.outline->count) record.point += record.outline->step(record.index);
  ++record.index;
}

bool max_remaining_points_inside(const POLY_BASE& container, WIND_REC cursor) {
  std::vector<WIND_REC> points;
  for (; cursor.index < cursor.outline->count; advance_along_outline(cursor)) points.push_back(cursor);
  container.fast_winding(points);
  // Points on the container count as inside too. The majority must be strict: 4 of 7 or 5 of 8,
  // and no points at all means outside.
  return std::ranges::count_if(points, [](const WIND_REC& r) { return r.winding != 0; }) > std::ssize(points) / 2;
}

// Each outline is judged by its first point that does not lie on the container.
template <class List>
std::vector<POLY_BASE*> find_contained(const POLY_BASE& container, List& candidates) {
  std::vector<WIND_REC> open;
  for (POLY_BASE& candidate : candidates) {
    if (&candidate != &container && container.box.contains(candidate.box.centre())) {
      open.push_back({.outline = &candidate, .point = candidate.start});
    }
  }
  std::vector<POLY_BASE*> inside;
  do {
    container.fast_winding(open);
    std::size_t still_open = 0;
    for (WIND_REC record : open) {
      // A candidate that runs out of points while still on the container falls through to the
      // second branch and counts as inside, since on_outline is not zero.
      if (record.winding == on_outline) advance_along_outline(record);
      if (record.winding == on_outline && record.index < record.outline->count) {
        // Survivors are packed to the front of the same vector; the slot written is never ahead of
        // the one being read, and the record is a copy.
        open[still_open++] = record;
      } else if (record.winding != 0) {
        inside.push_back(record.outline);
      }
    }
    open.resize(still_open);
  } while (open.size() > 1);
  // A single leftover has its remaining points tested in one batch, instead of one point for each
  // pass.
  if (!open.empty() && max_remaining_points_inside(container, open.front())) inside.push_back(open.front().outline);
  return inside;
}

// Any pixel that the outline encloses, as its top-left corner.
I2COORD enclosed_pixel(const POLY_STEP& outline) {
  OutlineStep leftmost{.x = std::numeric_limits<int>::max()};
  // Nothing of the outline lies left of its leftmost vertical step, so the pixel just right of
  // that step is enclosed. The outline must have steps.
  for (const OutlineStep step : outline.steps()) {
    if (step.vertical() && step.x < leftmost.x) leftmost = step;
  }
  return {leftmost.x, leftmost.row()};
}

bool encloses_pixel(const POLY_STEP& outline, I2COORD pixel) {
  int winding = 0;
  for (const OutlineStep step : outline.steps()) {
    // Counts the edges crossed by a ray to the right. In a box from x = 3 to x = 9, pixel 8 meets
    // only the edge at 9 and is inside; pixel 9 meets none.
    if (step.row() == pixel.y && step.x > pixel.x) winding += step.dy();
  }
  return winding != 0;
}

// As the two do not cross, `visitor` can get inside `outline` only where it has just touched it.
bool enters(const POLY_STEP& visitor, const POLY_STEP& outline) {
  if (is_strictly_inside(outline.winding_number(visitor.start))) return true;
  // Coordinates are 16 bits wide, so different points get different keys: (3, 2) gives 131075.
  const auto key = [](I2COORD point) { return point.y * 65536 + point.x; };
  std::vector<int> sorted_points;
  bool touching = false;
  for (const OutlineStep step : visitor.steps()) {
    if (!outline.box.contains(step.from())) {
      touching = false;
      continue;
    }
    if (sorted_points.empty()) {
      for (const OutlineStep own : outline.steps()) sorted_points.push_back(key(own.from()));
      std::ranges::sort(sorted_points);
    }
    const bool was_touching = std::exchange(touching, std::ranges::binary_search(sorted_points, key(step.from())));
    // The winding number is computed only at the first point after a touch, because without
    // crossing the side cannot change anywhere else.
    if (was_touching && !touching && outline.winding_number(step.from()) != 0) return true;
  }
  return false;
}

}  // namespace

void POLY_BASE::fast_containment(POLY_BASE_LIST& from, POLY_BASE_LIST& to) const {
  for (POLY_BASE* outline : find_contained(*this, from)) to.push_back(take_from_list(outline));
}

void POLY_BASE::fast_containment(POLY_BASE_ILIST& from, POLY_BASE_ILIST& to) const {
  std::vector<POLY_BASE*> inside = find_contained(*this, from);
  for (POLY_BASE* outline : inside) to.push_back(outline);
  // Sorted by address for the search below, and only after `to` has been filled, so that its order
  // does not depend on memory.
  std::ranges::sort(inside);
  from.erase_if([&](POLY_BASE& outline) { return std::ranges::binary_search(inside, &outline); });
}

void POLY_BASE::fast_centrement(POLY_BASE_LIST& from, POLY_BASE_LIST& to, const POLY_BASE* except) const {
  std::vector<WIND_REC> centres;
  for (POLY_BASE& candidate : from) {
    if (&candidate == this || &candidate == except || !box.contains(candidate.box.centre())) continue;
    if (box.contains(candidate.box.min_corner()) || box.contains(candidate.box.max_corner())) {
      centres.push_back({.outline = &candidate, .point = candidate.outline_centre_coord()});
    }
  }
  fast_winding(centres);
  POLY_BASE_ILIST undecided;
  for (const WIND_REC& centre : centres) {
    // A centre on the outline proves nothing, so these candidates stay in `from` and are judged by
    // their own points further down.
    if (centre.winding == on_outline) undecided.push_back(centre.outline);
    if (is_strictly_inside(centre.winding)) to.push_back(take_from_list(centre.outline));
  }
  for (POLY_BASE* outline : find_contained(*this, undecided)) to.push_front(take_from_list(outline));
}

bool POLY_VECT::pierce(I2COORD a, I2COORD b) const {
  const I2COORD back = a - b;
  for (const auto [vertex, vector] : edges()) {
    // Both positions are fractions scaled by the absolute span. For the edge (0,0) to (10,0) and
    // the segment (4,-2) to (4,6) the span is 80, along_segment 20 and along_edge 32: a quarter
    // along the segment, 0.4 along the edge. Parallel lines have span 0 and never pass the strict
    // test.
    const int span = vector.cross(back);
    const int sign = span < 0 ? -1 : 1;
    const int along_segment = sign * vector.cross(a - vertex);
    const int along_edge = sign * (a - vertex).cross(back);
    const bool inside_segment = 0 < along_segment && along_segment < std::abs(span);
    const bool on_edge = 0 <= along_edge && along_edge <= std::abs(span);
    if (inside_segment && on_edge) return true;
  }
  return false;
}

bool POLY_VECT::operator<(const POLY_VECT& other) const {
  if (!other.box.contains(box)) return false;
  for (const PolygonEdge edge : edges()) {
    // Corners inside are not enough, as an edge between them can leave a concave polygon and come
    // back. Corners on the outline are allowed.
    if (other.winding_number(edge.from) == 0 || other.pierce(edge.from, edge.to())) return false;
  }
  return true;
}

bool POLY_STEP::operator<(const POLY_STEP& other) const {
  if (!other.box.contains(box)) return false;
  if (count == 0 || other.count == 0) return true;
  // A dot in the mouth of a "C" is within its box and never entered by it, yet outside.
  return encloses_pixel(other, enclosed_pixel(*this)) && !enters(other, *this);
}

bool POLY_STEP::operator<(const POLY_VECT& polygon) const {
  if (!polygon.box.contains(box)) return false;
  if (const std::optional<I2BOX> rectangle = polygon.is_rectangle()) return rectangle->contains(box);
  I2COORD run_start = start;
  for (const OutlineStep step : steps()) {
    if (polygon.winding_number(step.from()) == 0) return false;
    // Equal codes form one straight run that is tested for piercing once, at its last step; the
    // points within it have still been checked one by one above.
    if (step.index + 1 < count && chain_code(step.index + 1) == step.code) continue;
    if (polygon.pierce(run_start, step.to())) return false;
    run_start = step.to();
  }
  return true;
}

}  // namespace zelk
