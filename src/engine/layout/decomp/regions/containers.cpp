// Types the blocks inside a finished block, and settles whether its text is light on dark.

#include "engine/layout/decomp/regions/containers.h"

#include <algorithm>
#include <memory>

#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/regions/box_retyping.h"
#include "engine/layout/outlines/outline_nesting.h"
#include "engine/layout/rules/shapes/rule_shapes.h"
#include "engine/model/clump/clump.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

INT_THRESHOLD min_frame_height{"pparse_min_frame_height", 90};  // in pixels; a lower frame is dissolved
// A region that leaves no wider margin spans its container.
DOUBLE_THRESHOLD spanning_margin_share{"pparse_spanning_margin_share", 0.08};

constexpr int pdf_picture_size_divisor = 3;  // Of the resolution.

// The container becomes the graphic, and its content moves into a new container inside it.
void split_graphics_container(POLY_REGN& container, const NontextOptions& options) {
  // Must come first: it measures the content and demotes the regions inside while they are still
  // children of the container.
  type_graphics_container(container, region_content(container), options.y_resolution, options.vertical);
  auto inner = std::make_unique<POLY_REGN>();
  inner->setup(container);
  inner->type = REGN_TYPE::CGRR;
  // The content is taken over before `inner` is added to the container; the other way round
  // `inner` would be among the children it takes.
  inner->append_regn(container);
  container.add_child(std::move(inner));
}

// At 300 pixels per inch the shorter side must exceed 100 pixels. Outlines that already belong to
// a clump are left to the text.
bool looks_like_pdf_picture(const POLY_BASE& node, int y_resolution) {
  const POLY_SHAPE shape = node.shape_metric();
  return node.is_step() && !node.flag(POLY_FLAGS::in_clump) &&
         std::min(node.box.width(), node.box.height()) > y_resolution / pdf_picture_size_divisor &&
         (shape == POLY_SHAPE::straight || is_line_shape(shape));
}

// Leaves `child` on the picture region that has taken its place.
void wrap_in_picture(POLY_BASE_IT& child, POLY_REGN& block) {
  // The list gives up the outline and the new region takes its position, so the caller's loop
  // steps on to the next sibling. The box is read before the outline moves into the region's
  // children, and the parent links are renewed last, when both are in place.
  std::unique_ptr<POLY_BASE> outline = child.remove();
  POLY_BASE& picture = *child.insert(std::make_unique<POLY_REGN>(outline->box, REGN_TYPE::PICT));
  picture.set_parent(&block);
  picture.children.push_back(std::move(outline));
  picture.fast_centrement(block.children, picture.children);
  set_parents(picture.children, &picture);
}

// A container whose graphics are switched off becomes noise instead of being split. Wrapping loose
// outlines as pictures applies to textual PDF pages only.
void type_child_blocks(POLY_REGN& block, const NontextOptions& options) {
  for (auto child = block.children.begin(); child; ++child) {
    POLY_REGN* container = region_of_type(child.get(), REGN_TYPE::CGRR);
    if (container && container->graphics_flag() == PARSE_CONTROL::off) {
      container->type = REGN_TYPE::NOIS;
    } else if (container) {
      split_graphics_container(*container, options);
    } else if (options.textual_pdf && looks_like_pdf_picture(*child, options.y_resolution)) {
      wrap_in_picture(child, block);
    }
  }
}

// Each direct text region has one vote, whatever its size. A tie or a frame without text clears
// the flag.
void vote_frame_inverse(POLY_REGN& frame) {
  int balance = 0;
  for (const POLY_REGN& child : only<POLY_REGN>(frame.children)) {
    if (child.type == REGN_TYPE::TEXT) balance += child.region_flag(REGN_FLAGS::inverse) ? 1 : -1;
  }
  frame.set_region_flag(REGN_FLAGS::inverse, balance > 0);
}

// A table is judged by the outline areas of all text below it, a frame by the votes of its text
// regions, and a grid frame by frame. Other types keep the flag they have.
void derive_inverse_flags(POLY_REGN& block) {
  if (block.type == REGN_TYPE::TABL) {
    block.set_region_flag(REGN_FLAGS::inverse, inverse_text_balance(block) > 0);
  } else if (block.type == REGN_TYPE::BOXR) {
    vote_frame_inverse(block);
  } else if (block.type == REGN_TYPE::CTAB) {
    for (POLY_REGN& cell : only<POLY_REGN>(block.children)) {
      if (cell.type == REGN_TYPE::BOXR) vote_frame_inverse(cell);
    }
  }
}

// Takes an outline that is about to be deleted out of the clumps and ruling lines of the regions above it.
void forget_outline(const POLY_BASE& outline) {
  // Clumps and ruling lines refer to outlines by address, so each region up to the root has to let
  // go before the outline is deleted. A clump left without outlines is destroyed with it.
  for (POLY_BASE* node = outline.parent; node; node = node->parent) {
    auto* region = node->as<POLY_REGN>();
    if (!region) continue;
    for (RULE_LINE& line : region->lines) line.members.erase(&outline);
    const auto clump = std::ranges::find_if(region->clumps, [&](CLUMP& c) { return c.outlines.contains(&outline); });
    if (!clump) continue;
    clump->outlines.erase(&outline);
    if (clump->outlines.empty()) clump->destroy(*region, 0);
  }
}

// A text region that is the node's own parent does not count; otherwise a large letter could pass
// for a frame around the text it belongs to.
bool is_frame_around_text(const POLY_BASE& node, const POLY_BASE_ILIST& text_regions, I2COORD min_size) {
  if (!node.is_step() || !outline_cast<POLY_REGN>(node.parent)) return false;
  if (node.box.width() < min_size.x || node.box.height() < min_size.y) return false;
  return std::ranges::any_of(
      text_regions, [&](const POLY_BASE& text) { return &text != node.parent && node.box.contains(text.box); });
}

void consolidate_containers_recursive(POLY_BASE_LIST& list, const POLY_BASE_ILIST& text_regions, I2COORD min_size) {
  for (auto node = list.begin(); node;) {
    if (is_frame_around_text(*node, text_regions, min_size)) {
      // The children go to the parent first, or they would be deleted with the frame. Forgetting
      // the outline needs its parent links, so it also precedes the erasure. Erasing already moves
      // on to the next node, which is why only the other branch advances.
      node->parent->add_children(node->children);
      forget_outline(*node);
      node.erase();
    } else {
      consolidate_containers_recursive(node->children, text_regions, min_size);
      ++node;
    }
  }
}

bool spans_width(const I2BOX& inner, const I2BOX& outer) {
  // The wider of the two margins decides. In a container 1000 pixels wide, both must stay below
  // 80.
  return std::max(inner.left - outer.left, outer.right - inner.right) < dblmuldbl(spanning_margin_share, outer.width());
}

}  // namespace

void decomp_containers(POLY_REGN& block, int child_blocks, const NontextOptions& options) {
  // Retyping the frame and typing its child blocks exclude each other. A frame with vertical text,
  // or with graphics switched off, falls through to the second branch.
  if (block.type == REGN_TYPE::BOXR && block.graphics_flag() != PARSE_CONTROL::off && !options.vertical) {
    retype_box_region(block, options.textual_pdf, false);
  } else if (child_blocks != 0) {
    type_child_blocks(block, options);
  }
  // Comes last because it goes by the final type: a frame that has just become a picture or
  // graphic is no longer voted on.
  derive_inverse_flags(block);
}

void consolidate_containers(POLY_BASE_LIST& tree, const POLY_BASE_ILIST& text_regions) {
  if (tree.empty()) return;
  I2COORD min_size = tree.front()->box.size();
  for (const POLY_BASE& text : text_regions) {
    // The sizes shrink to the narrowest and the lowest text region, but not below the minimum
    // frame size. Texts of 400 by 60 and 150 by 200 pixels on a large page give 180 by 90 at the
    // default threshold.
    min_size = {std::max(2 * min_frame_height, std::min<int>(min_size.x, text.box.width())),
                std::max<int>(min_frame_height, std::min<int>(min_size.y, text.box.height()))};
  }
  consolidate_containers_recursive(tree, text_regions, min_size);
}

// Only the first outline of each clump counts, with its signed area subtracted. Areas of 300 and
// -500 give -300 + 500 = 200, so the negative one prevails and the text counts as light on dark.
int inverse_text_balance(const POLY_REGN& region) {
  int balance = 0;
  if (region.type == REGN_TYPE::TEXT) {
    for (const CLUMP& clump : region.clumps) {
      if (const POLY_BASE* outline = clump.first_outline()) balance -= outline->full_area();
    }
  }
  for (const POLY_REGN& child : only<POLY_REGN>(region.children)) balance += inverse_text_balance(child);
  return balance;
}

int extract_spanning_boxes(POLY_REGN& region, POLY_BASE_LIST& out) {
  int balance = 0;
  out.splice_back(region.children.extract_if([&](POLY_BASE& child) {
    if (!region_of_type(&child, REGN_TYPE::CTAB) && !region_of_type(&child, REGN_TYPE::BOXR)) return false;
    // Negative for a child that is wide and low compared with the region. In a region of 1000 by
    // 800 pixels, a child of 980 by 100 gives -700 + 20 = -680, and one of 100 by 780 gives -20 +
    // 900 = 880.
    const int upright = (child.box.height() - region.box.height()) + (region.box.width() - child.box.width());
    if (balance < 1 && upright < 1) {
      // Taking one off here, and adding one below, keeps the balance from being zero once a frame
      // or grid has been seen. The direction is thus settled even if that child's margins are too
      // wide for it to be moved. Only the sign matters to later children.
      balance = upright - 1;
      return spans_width(child.box, region.box);
    }
    if (balance < 0 || upright < 0) return false;
    balance = upright + 1;
    return spans_width(child.box.transposed(), region.box.transposed());
  }));
  // The key is twice the sum of the centre's coordinates, so boxes run from top left to bottom
  // right. Whatever `out` held before is sorted in with them.
  out.sort_by([](const POLY_BASE& node) { return node.box.left + node.box.top + node.box.right + node.box.bottom; });
  return balance;
}

void move_text_regions_under(POLY_BASE& target, POLY_BASE& subtree) {
  // Walks a list of pointers, as take_from_list removes the child from its siblings during the
  // loop. A text region is moved whole, with anything nested in it.
  for (POLY_BASE* child : subtree.children.pointers()) {
    if (region_of_type(child, REGN_TYPE::TEXT)) {
      target.add_child(take_from_list(child));
    } else {
      move_text_regions_under(target, *child);
    }
  }
}

bool subtree_has_region(const POLY_BASE_LIST& nodes) {
  return std::ranges::any_of(
      nodes, [](const POLY_BASE& node) { return node.is_region() || subtree_has_region(node.children); });
}

}  // namespace zelk
