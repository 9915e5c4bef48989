// Marks which outlines of a tree are text. On a tree made for the MRC layers or an image service, the two flags that
// recognition has no use for there say what is drawn.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

inline constexpr POLY_FLAGS text_mark = POLY_FLAGS::in_clump;
// A ruling line, a part of a picture, an object cut by a border.
inline constexpr POLY_FLAGS kept_out_mark = POLY_FLAGS::rule_piece;
inline constexpr POLY_CUSTOM text_veto = POLY_CUSTOM::no_table;

// Every outline that is not kept out becomes text.
void mark_unflagged_steps(POLY_BASE_LIST& tree);
void mark_all_kept_out(POLY_BASE_LIST& tree);
// Takes both marks off every node.
void clear_text_marks(POLY_BASE_LIST& tree);
void clear_custom_flags_tree(POLY_BASE_LIST& tree);
// Outlines of more than `area_limit` pixels get the text mark `is_text`, or true inside a text region. Smaller ones
// lose it, and what lies inside them is left alone.
void mark_text_by_area(POLY_BASE_LIST& tree, bool is_text, int area_limit);
// Every outline becomes text or is kept out. Inside a text region it is always text.
void set_text_marks(POLY_BASE_LIST& tree, bool is_text);
// The outermost outlines that are neither kept out nor vetoed become text.
void mark_text_unless_custom4(POLY_BASE_LIST& tree);
// Below the top level, whatever is not text or is vetoed is kept out.
void demote_children(POLY_BASE_LIST& tree);
// Keeps the outline out, and every shape nested in it; their holes lose both marks.
void exclude_outline(POLY_BASE& outline);

}  // namespace zelk
