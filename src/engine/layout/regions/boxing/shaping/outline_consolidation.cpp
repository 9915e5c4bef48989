/*
 * Unites the bands of a region into one or more polygons, fills small notches and steps in a
 * polygon, and turns it back into boxes that serve as bands. Uniting takes the bands away, so they
 * are rebuilt last, when the outline no longer changes. The filling works on a copy of the
 * corners, which goes back to the region once a full round finds nothing more to fill.
 */
#include "engine/layout/regions/boxing/shaping/outline_consolidation.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/polygon_scan.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/boxing_debug.h"
#include "engine/layout/regions/boxing/tunables.h"
#include "engine/layout/regions/rebox.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr int rectangle_corners = 4;

void drop_piece_children(POLY_BASE_LIST& pieces) {
  for (POLY_BASE& piece : pieces) piece.children.clear();
}

bool box_clear_of_other_lines(const POLY_REGN& region, const I2BOX& box, const TidyPage& page) {
  return !any_obstacle(region, page, [&](const POLY_REGN& other) {
    // Another region may overlap the box with its white space; only its lines stand in the way.
    return other.box.overlaps(box) &&
           std::ranges::any_of(other.textlines, [&](const TEXT_LINE& line) { return line.box.overlaps(box); });
  });
}

// The corners of a rectilinear polygon, while its notches are filled.
class CornerRing {
 public:
  CornerRing(const POLY_REGN& region, const TidyPage& page)
      : region_(region),
        page_(page),
        corners_(region.vertices()),
        max_area_(std::max<int>(boxize_notch_area, static_cast<int>(dblmuldbl(boxize_notch_area_share, region.area)))) {
  }

  const std::vector<I2COORD>& corners() const { return corners_; }

  bool fill_once_around() {
    bool filled = false;
    for (int i = 0; i < size() && size() > rectangle_corners; ++i) {
      const I2COORD first = heading(i);
      // A quarter turn to the inside, for a ring whose bottom edges run from left to right: (1, 0)
      // gives (0, -1), which is up.
      const I2COORD inwards(first.y, -first.x);
      // The first edge must be horizontal, so only notches in the left and right sides match, not
      // those open at the top or bottom.
      if (first.y == 0 && heading(i + 1) == -inwards && heading(i + 2) == -first) {
        filled |= fill_side_notch(i);
      } else if (heading(i + 1) == inwards && heading(i + 2) == first && heading(i + 3) == inwards) {
        filled |= fill_step(i);
      }
    }
    return filled;
  }

 private:
  int size() const { return static_cast<int>(corners_.size()); }
  // Wraps around, so that a pattern across the end of the array is found too.
  I2COORD& at(int i) { return corners_[i % size()]; }
  I2COORD heading(int i) {
    const I2COORD edge = at(i + 1) - at(i);
    return {std::clamp<int>(edge.x, -1, 1), std::clamp<int>(edge.y, -1, 1)};
  }

  bool may_fill(const I2BOX& box) const {
    return box.area() < max_area_ && box_clear_of_other_lines(region_, box, page_);
  }

  // Up to the nearer of its two lips.
  bool fill_side_notch(int i) {
    I2COORD& entry = at(i);
    I2COORD& exit = at(i + 3);
    // With the entry at (0, 10), the inner corners at (8, 10) and (8, 14) and the exit at (3, 14),
    // the exit is nearer. The box of 5 by 4 is filled by moving the exit to (3, 10) and removing
    // the inner corners.
    const bool entry_is_nearer = std::abs(entry.x - at(i + 1).x) < std::abs(exit.x - at(i + 1).x);
    if (!may_fill(entry_is_nearer ? I2BOX(entry, at(i + 2)) : I2BOX(exit, at(i + 1)))) return false;
    // Level lips leave one straight side, which needs none of the four corners.
    if (entry.x == exit.x) {
      remove_from_ring_array(corners_, i, 4);
      return true;
    }
    (entry_is_nearer ? entry.y : exit.y) = entry_is_nearer ? exit.y : entry.y;
    remove_from_ring_array(corners_, (i + 1) % size(), 2);
    return true;
  }

  bool fill_step(int i) {
    if (!may_fill({at(i + 1), at(i + 3)})) return false;
    // The corners (40, 50), (40, 44) and (46, 44) become the single corner (46, 50).
    at(i + 1) += at(i + 3) - at(i + 2);
    remove_from_ring_array(corners_, (i + 2) % size(), 2);
    return true;
  }

  const POLY_REGN& region_;
  const TidyPage& page_;
  std::vector<I2COORD> corners_;
  // Set from the region's area at the start, so the limit does not rise as notches are filled.
  int max_area_;
};

}  // namespace

std::vector<I2BOX> outline_boxes(const POLY_VECT& polygon) {
  std::vector<I2BOX> boxes;
  for (const tagRECT& rect : Poly2Shape(polygon)) boxes.push_back(to_box(rect));
  return boxes;
}

void add_boxes_to_outline(POLY_REGN& region, const std::vector<I2BOX>& boxes) {
  std::vector<I2BOX> all = outline_boxes(region);
  all.insert(all.end(), boxes.begin(), boxes.end());
  const POLY_BASE_LIST pieces = boxarray_to_tree(all);
  if (!pieces.empty()) region.setup_shape(*pieces.front()->as<POLY_VECT>());
}

POLY_BASE_LIST split_graphics_region(POLY_REGN& region) {
  show_graphic_bands(region);
  POLY_BASE_LIST pieces = boxarray_to_tree(line_boxes(region));
  set_bands(region, {});
  drop_piece_children(pieces);
  // Taking out the single piece leaves the list empty, which tells the caller that the region was
  // not split.
  if (pieces.has_one_member()) region.setup_shape(*pieces.pop_front()->as<POLY_VECT>());
  if (!pieces.empty()) show_graphic_pieces(pieces);
  return pieces;
}

void consolidate_region_outline(POLY_REGN& region, const TidyPage& page) {
  if (replace_outline_by_box(region, page.text, page.other)) return;
  CornerRing ring(region, page);
  // The region keeps its polygon if the first round fills nothing. Each fill removes two or four
  // corners, so the rounds come to an end.
  if (!ring.fill_once_around()) return;
  while (ring.fill_once_around()) continue;
  break_at_region("consolidate-1", region);
  region.setup_from_vertices(ring.corners());
  break_at_region("consolidate-2", region);
}

void rebuild_lines_from_outline(POLY_REGN& region) {
  set_bands(region, outline_boxes(region));
  break_at_region("consolidate-1", region);
}

}  // namespace zelk
