// Depth-first walks that change nothing but flags.
#include "engine/colour/mrc/tree_walkers.h"

#include <cstdlib>

#include "engine/geometry/region/region.h"

namespace zelk {
namespace {

// Sets one mark and clears the other, so a node never leaves here with both or neither.
void set_marks(POLY_BASE& node, bool is_text) {
  node.set_flag(text_mark, is_text);
  node.set_flag(kept_out_mark, !is_text);
}

}  // namespace

void mark_unflagged_steps(POLY_BASE_LIST& tree) {
  for (POLY_BASE& node : tree) {
    if (node.is_step() && !node.flag(kept_out_mark)) node.set_flag(text_mark);
    mark_unflagged_steps(node.children);
  }
}

void mark_all_kept_out(POLY_BASE_LIST& tree) {
  // This reaches every node, regions as well as outlines, and leaves the text marks as they are.
  for (POLY_BASE& root : tree) for_each_in_tree(root, [](POLY_BASE& node) { node.set_flag(kept_out_mark); });
}

void clear_text_marks(POLY_BASE_LIST& tree) {
  for (POLY_BASE& node : tree) {
    node.set_flags(node.get_flag().without({text_mark, kept_out_mark}));
    clear_text_marks(node.children);
  }
}

void clear_custom_flags_tree(POLY_BASE_LIST& tree) {
  for (POLY_BASE& node : tree) {
    // The whole custom word goes, and text_veto with it.
    node.set_custom_word({});
    clear_custom_flags_tree(node.children);
  }
}

void mark_text_by_area(POLY_BASE_LIST& tree, bool is_text, int area_limit) {
  for (POLY_BASE& node : tree) {
    // The area may be negative, hence the absolute value. With a limit of 20, an area of 20 is a
    // speck and -21 is not.
    const bool speck = node.is_step() && std::abs(node.area) <= area_limit;
    if (node.is_step()) node.set_flag(text_mark, is_text && !speck);
    if (!speck) mark_text_by_area(node.children, is_text || region_of_type(&node, REGN_TYPE::TEXT), area_limit);
  }
}

void set_text_marks(POLY_BASE_LIST& tree, bool is_text) {
  for (POLY_BASE& node : tree) {
    if (node.is_step()) set_marks(node, is_text);
    // Once true, `is_text` stays true all the way down, whatever regions follow.
    set_text_marks(node.children, is_text || region_of_type(&node, REGN_TYPE::TEXT));
  }
}

void mark_text_unless_custom4(POLY_BASE_LIST& tree) {
  for (POLY_BASE& node : tree) {
    // The walk does not enter an outline that it marks, so the marks inside stay as they were. It
    // does search below a vetoed one.
    if (node.is_step() && !node.flag(kept_out_mark) && !node.custom_flag(text_veto)) {
      node.set_flag(text_mark);
    } else {
      mark_text_unless_custom4(node.children);
    }
  }
}

void demote_children(POLY_BASE_LIST& tree) {
  for (POLY_BASE& node : tree) {
    for (POLY_BASE& child : node.children) {
      // A child that is text and not vetoed keeps its marks; the walk goes on below it all the
      // same.
      if (!child.flag(text_mark) || child.custom_flag(text_veto)) set_marks(child, false);
    }
    demote_children(node.children);
  }
}

// Outlines and holes alternate from level to level, so each call handles two levels and starts
// again with the shapes in the holes.
void exclude_outline(POLY_BASE& outline) {
  set_marks(outline, false);
  for (POLY_BASE& hole : outline.children) {
    hole.set_flags(hole.get_flag().without({text_mark, kept_out_mark}));
    for (POLY_BASE& nested : hole.children) exclude_outline(nested);
  }
}

}  // namespace zelk
