// Each part is traced from a picture of the outline, within a strip between two cuts.

#include "engine/layout/rules/tables/outline_splitting.h"

#include <algorithm>

#include "engine/geometry/measure/render.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/axis.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/outlines/outline_nesting.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// A picture of one outline, from which strips are traced.
class Drawing {
 public:
  // The picture's origin is the corner of the outline's box; `box_` is turned so that x runs along
  // the cuts, and one set of code serves both directions.
  Drawing(const POLY_STEP& outline, bool vertical)
      : outline_(outline),
        vertical_(vertical),
        box_(along_line(outline.box, vertical)),
        image_(outline.box.width() + 1, outline.box.height(), 1) {
    put_contour_tree(outline, outline.box.min_corner(), image_);
    fill_contour_image(image_);
  }

  StraightCut near_side() const { return {box_.top, box_.top}; }
  StraightCut far_side() const { return {box_.bottom, box_.bottom}; }

  POLY_BASE_LIST trace_between(StraightCut near, StraightCut far) {
    // In a box 100 wide whose top is at 10, the strip from there to a cut {40, 42} has the corners
    // (0, 0), (0, 30), (100, 32) and (100, 0).
    std::array corners{corner(0, near.first), corner(0, far.first), corner(box_.width(), far.last),
                       corner(box_.width(), near.last)};
    // Swapping x and y turns the winding round; this turns it back.
    if (vertical_) std::ranges::reverse(corners);
    auto region = std::make_unique<POLY_REGN>();
    region->setup_from_vertices(corners);
    POLY_BASE_LIST tree;
    POLY_BASE& strip = *tree.push_back(std::move(region));
    complete_outline_tree(image_, tree);

    // From the picture's coordinates to those of the page.
    strip.move(outline_.box.min_corner());
    setup_levels(strip);
    // The region is only a root to trace under and dies with `tree`, so its children must get the
    // real parent and be moved out first.
    set_parents(strip.children, outline_.parent);
    return std::move(strip.children);
  }

 private:
  I2COORD corner(int along, int across) const { return along_line(I2COORD(along, across - box_.top), vertical_); }

  const POLY_STEP& outline_;
  bool vertical_;
  I2BOX box_;
  PIXELS image_;
};

}  // namespace

std::array<POLY_BASE_LIST, 2> split_outline_by_line(const POLY_STEP& outline, bool horizontal, StraightCut cut) {
  Drawing drawing(outline, !horizontal);
  // Both sides use the same cut and the same picture, so they meet along it.
  return {drawing.trace_between(drawing.near_side(), cut), drawing.trace_between(cut, drawing.far_side())};
}

std::array<POLY_BASE_LIST, 3> split_outline_by_two_lines(const POLY_STEP& outline, StraightCut upper,
                                                         StraightCut lower) {
  Drawing drawing(outline, false);
  return {drawing.trace_between(drawing.near_side(), upper), drawing.trace_between(upper, lower),
          drawing.trace_between(lower, drawing.far_side())};
}

}  // namespace zelk
