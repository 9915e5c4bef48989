/*
 * Moves each horizontal edge of a region's polygon inwards until it meets an outline among the
 * region's children or nears the opposite side. All edges of a pass work on one shared copy of the
 * vertices, so each sees the moves made before it. The copy is then built into a polygon and
 * checked before the region takes it over. Passes repeat while the region ends up with fewer
 * vectors than the polygon it was given.
 */
#include "engine/layout/regions/boxing/shaping/edge_tightening.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {
namespace {

// The rows that the outline takes between two columns.
I2BOX part_between(const POLY_BASE& outline, int left, int right, BoxSide side) {
  if (outline.box.left >= left && outline.box.right <= right) return outline.box;
  I2BOX part;
  if (const auto* chain = outline.as<POLY_STEP>()) {
    chain->sub_box_lrchop(left + 1, right - 1, part);
  } else if (const auto* polygon = outline.as<POLY_VECT>()) {
    part = {left, outline.box.top, right, outline.box.bottom};
    polygon->sub_box_lrchop(part, side);
  }
  return part;
}

// The edge from one corner to the next. Depths grow inwards: they are y for a top edge, and -y for a bottom edge.
class HorizontalEdge {
 public:
  HorizontalEdge(std::vector<I2COORD>& corners, int index)
      : corners_(corners), index_(index), inwards_(corner(1).x < corner(0).x ? 1 : -1) {}

  void tighten(const POLY_BASE_LIST& content) {
    int far_side = depth(0);
    for (int i = 0; i < size(); ++i) far_side = std::max(far_side, depth(i));
    int target = std::min({far_side, above_opposite_edge(0, -1), above_opposite_edge(1, 1)});
    for (const POLY_BASE& outline : content) target = std::min(target, depth_of(outline));
    // Without content to stop it, the edge would reach the far side and flatten the polygon, so it
    // stays. A top edge at 10 over content from 25 moves to 25; a bottom edge at 100 with content
    // down to 80 has depths -100 and -80, and moves to 80.
    if (target <= depth(0) || target >= far_side) return;

    // A tab without content shrinks only until it is gone.
    const bool is_tab = std::min(depth(-1), depth(2)) > depth(0);
    if (is_tab) target = std::min(target, std::max(depth(-1), depth(2)));
    corner(0).y = corner(1).y = static_cast<std::int16_t>(inwards_ * target);
  }

 private:
  int size() const { return static_cast<int>(corners_.size()); }
  // Adding the size keeps the index positive, so offset -1 from the first corner gives the last
  // one.
  I2COORD& corner(int offset) const { return corners_[(index_ + offset + size()) % size()]; }
  int depth(int offset) const { return inwards_ * corner(offset).y; }

  // One row short of the first edge that passes under one end, going round from there.
  int above_opposite_edge(int end, int direction) const {
    for (int steps = 1; steps < size(); ++steps) {
      const int other = steps * direction;
      const I2BOX span(corner(other), corner(other + 1));
      if (span.height() == 0 && depth(other) > depth(0) && span.left < corner(end).x && corner(end).x < span.right) {
        return depth(other) - 1;
      }
    }
    return max_coordinate;
  }

  int depth_of(const POLY_BASE& outline) const {
    const I2BOX span(corner(0), corner(1));
    const int far_end = inwards_ > 0 ? outline.box.bottom : -outline.box.top;
    // An outline wholly outside the edge, or in other columns, returns the largest coordinate and
    // so drops out of the minimum.
    if (far_end <= depth(0) || outline.box.h_overlap(span) <= 0) return max_coordinate;
    return inwards_ > 0 ? part_between(outline, span.left, span.right, BoxSide::top).top
                        : -part_between(outline, span.left, span.right, BoxSide::bottom).bottom;
  }

  std::vector<I2COORD>& corners_;
  int index_;
  int inwards_;
};

}  // namespace

void tighten_outline_edges(POLY_REGN& region) {
  POLY_VECT tightened;
  do {
    std::vector<I2COORD> corners = region.vertices();
    for (int i = 0; i < std::ssize(corners); ++i) {
      if (corners[i].x != corners[(i + 1) % corners.size()].x) HorizontalEdge(corners, i).tighten(region.children);
    }
    // Returning here leaves the region's polygon as the previous pass set it.
    if (corners.empty() || tightened.setup_from_vertices(corners) == 0 ||
        tightened.check_shape() != PolygonCheck::one_run_per_row) {
      return;
    }
  } while (region.setup(tightened.start, tightened.vectors()) < tightened.count);
}

}  // namespace zelk
