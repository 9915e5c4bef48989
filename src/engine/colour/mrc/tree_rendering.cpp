// Contours are toggled into the image and then filled by parity, so holes come out white by themselves.
#include "engine/colour/mrc/tree_rendering.h"

#include <algorithm>

#include "engine/geometry/measure/parity_fill.h"
#include "engine/geometry/measure/render.h"
#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/image_masks.h"
#include "engine/geometry/region/rule_line_walk.h"
#include "engine/layout/decomp/tunables.h"
#include "host/image/image_ops.h"
#include "host/services/files.h"
#include "host/services/mrc_settings.h"

namespace zelk {
namespace {

void put_contour(const POLY_STEP& outline, PIXELS& image) {
  outline.put_contour(outline.box.left, outline.box.top, image);
}

// The holes are toggled along with the outline, and parity then leaves them open. On a row where
// the outline runs from 10 to 50 and a hole from 20 to 30, the ink is 10 to 20 and 30 to 50.
// Shapes inside the holes are not drawn.
void put_contour_with_holes(const POLY_STEP& outline, PIXELS& image) {
  put_contour(outline, image);
  for (const POLY_STEP& hole : only<POLY_STEP>(outline.children)) put_contour(hole, image);
}

bool is_text_outline(const POLY_BASE& node) { return node.is_step() && node.flag(text_mark); }

void put_text_subtrees(const POLY_BASE_LIST& nodes, PIXELS& image) {
  for (const POLY_BASE& node : nodes) {
    // The walk stops at a text outline, because put_contour_tree draws what lies inside it too.
    // Going on would toggle the inner contours a second time and wipe them out.
    if (is_text_outline(node)) {
      put_contour_tree(node, {}, image);
    } else {
      put_text_subtrees(node.children, image);
    }
  }
}

// Fills one outline at a time in a scratch image, as parity would undo the ink that the target has already.
class OutlinePainter {
 public:
  // The scratch image has the target's size, so one box serves for both. The painter draws
  // straight into the target, which must outlive it.
  explicit OutlinePainter(CImage& target) : target_(&target), scratch_(target.width(), target.height(), 1) {}

  template <class List>
  void or_flagged_outlines(const List& nodes) {
    for (const POLY_BASE& node : nodes) {
      if (node.is_step() && node.flag(kept_out_mark)) {
        paint(*node.as<POLY_STEP>());
        // The children of a painted outline are its holes, already left open, so the search goes
        // on with the shapes inside them.
        for (const POLY_BASE& hole : node.children) or_flagged_outlines(hole.children);
      } else {
        or_flagged_outlines(node.children);
      }
    }
  }

 private:
  // The scratch image has to be clear again before the next outline, or what is left there would
  // upset its parity.
  void paint(const POLY_STEP& outline) {
    const tagRECT box = to_rect(outline.box);
    put_contour_with_holes(outline, scratch_);
    parity_fill_rect(scratch_, box);
    or_bitmap_rect(target_, scratch_, box);
    scratch_.fill(box.grown(1, 0), 0);  // the contour of the right edge lies just outside the box
  }

  PIXELS target_;
  PIXELS scratch_;
};

}  // namespace

void put_flagged_step_contours(const POLY_BASE_LIST& tree, PIXELS& image) {
  put_marked_contours(tree, kept_out_mark, true, image);
}
void put_unflagged_step_contours(const POLY_BASE_LIST& tree, PIXELS& image) {
  put_marked_contours(tree, kept_out_mark, false, image);
}

void put_rule_line_members(const POLY_BASE_LIST& tree, PIXELS& image) {
  for_each_rule_line(tree, [&](const RULE_LINE& rule) {
    for (const POLY_BASE& piece : rule.members) put_contour_tree(piece, {}, image);
  });
}

void render_unflagged_outline_contours(const POLY_BASE_LIST& tree, PIXELS& image) {
  put_unflagged_step_contours(tree, image);
  fill_contour_image(image);
}

// The text mark chooses here, not the mark for what is kept out.
void render_flagged_outline_mask(const POLY_BASE_LIST& tree, PIXELS& image) {
  put_text_subtrees(tree, image);
  fill_contour_image(image);
}

void draw_filled_outline_list(const POLY_BASE_ILIST& outlines, PIXELS& image) {
  for (const POLY_BASE& outline : outlines) {
    // A listed outline that fails this test is not drawn, but the text outlines below it still
    // are.
    if (is_text_outline(outline) && !outline.flag(kept_out_mark)) {
      put_contour_tree(outline, {}, image);
    } else {
      put_text_subtrees(outline.children, image);
    }
  }
  fill_contour_image(image);
}

// The marks are not looked at, and nodes that are not outlines are skipped.
void put_outlines_with_holes(const POLY_BASE_ILIST& outlines, PIXELS& image) {
  for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) put_contour_with_holes(outline, image);
  fill_contour_image(image);
}

void paint_flagged_outlines(CImage& target, const POLY_BASE_LIST& tree) {
  OutlinePainter(target).or_flagged_outlines(tree);
}

void or_flagged_list_outlines(CImage& target, const POLY_BASE_ILIST& outlines) {
  OutlinePainter(target).or_flagged_outlines(outlines);
  if (imf_MRC_savelayers) target.Save(debug_path("linesum.png"));
}

void build_selector_image(const POLY_BASE_ILIST& outlines, CImage& selector) {
  PIXELS pixels(&selector);
  draw_filled_outline_list(outlines, pixels);
  if (imf_MRC_savelayers) selector.Save(debug_path("selector_nolines.png"));
  // This has to follow the parity fill, which would take ink already painted for contours. The
  // painter fills in its own scratch image and only adds to the selector, so the text stays.
  if (sts_bMRCEnableMultiSelectorLayer == 1) or_flagged_list_outlines(selector, outlines);
}

bool is_uniform_area(const POLY_VECT& polygon, const CImage& image) {
  constexpr int min_majority = 9;
  std::int64_t paper = 0;
  std::int64_t ink = 0;
  for (const tagRECT& cover : Poly2Shape(polygon)) {
    const tagRECT rect = cover & image.bounds();
    const PixelCounts counts = ImageHistogram(image, &rect);
    paper += counts[0];
    ink += counts[1];
  }
  // The larger count must be at least nine times the smaller: 900 against 100 passes, 899 against
  // 101 does not, as 909 is more than 899. A polygon with nothing counted passes too.
  return min_majority * std::min(paper, ink) <= std::max(paper, ink);
}

}  // namespace zelk
