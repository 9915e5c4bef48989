// Depth-first walks that change nothing but flags.
#include "engine/face/images/tree_walkers.h"

#include <cstdlib>

#include "engine/geometry/region/region.h"

namespace zelk {

// Sets and clears the marks that sort outlines into text and kept out, from each node down to its
// children. Marking the unflagged steps passes over what is already kept out, so exclusions have
// to come first.
void mark_unflagged_steps(POLY_BASE_LIST& tree) {
  for (POLY_BASE& node : tree) {
    if (node.is_step() && !node.flag(kept_out_mark)) node.set_flag(text_mark);
    mark_unflagged_steps(node.children);
  }
}

void clear_text_marks(POLY_BASE_LIST& tree) {
  for (POLY_BASE& node : tree) {
    node.set_flags(node.get_flag().without({text_mark, kept_out_mark}));
    clear_text_marks(node.children);
  }
}

void clear_custom_flags_tree(POLY_BASE_LIST& tree) {
  for (POLY_BASE& node : tree) {
    node.set_custom_word({});
    clear_custom_flags_tree(node.children);
  }
}

void mark_text_by_area(POLY_BASE_LIST& tree, bool is_text, int area_limit) {
  for (POLY_BASE& node : tree) {
    // Area may be negative, so its size counts: with a limit of 5, -3 is a speck. A speck loses
    // its text mark, and its children stay as they were.
    const bool speck = node.is_step() && std::abs(node.area) <= area_limit;
    if (node.is_step()) node.set_flag(text_mark, is_text && !speck);
    if (!speck) mark_text_by_area(node.children, is_text || region_of_type(&node, REGN_TYPE::TEXT), area_limit);
  }
}

// Levels alternate: the outline is kept out, its holes lose both marks, and what lies in the holes
// is kept out again.
void exclude_outline(POLY_BASE& outline) {
  outline.set_flag(kept_out_mark);
  outline.set_flag(text_mark, false);
  for (POLY_BASE& hole : outline.children) {
    hole.set_flags(hole.get_flag().without({text_mark, kept_out_mark}));
    for (POLY_BASE& nested : hole.children) exclude_outline(nested);
  }
}

}  // namespace zelk
