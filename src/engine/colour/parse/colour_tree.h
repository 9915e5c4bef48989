// Small edits of a tree of colour outlines. Each keeps the parent pointers right and leaves boxes and levels alone.
#pragma once

#include <memory>
#include <utility>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// The outline hugs its bounding box, as a tinted panel, a frame or a table cell does.
inline bool is_colour_box(const POLY_BASE& node) { return node.custom_flag(POLY_CUSTOM::color_box); }
inline bool has_palette_colour(const POLY_BASE& node) { return node.color() < no_outline_color; }

template <class Kind>
Kind& append_to_node(POLY_BASE& parent, std::unique_ptr<Kind> child) {
  child->set_parent(&parent);
  return static_cast<Kind&>(*parent.children.push_back(std::move(child)));
}

inline void move_under(POLY_BASE& parent, POLY_BASE& node) { append_to_node(parent, take_from_list(&node)); }

// Children first, replaces each node below `parent` that `is_unwanted` by its children.
template <class Test>
void dissolve_below(POLY_BASE& parent, const Test& is_unwanted) {
  for (auto it = parent.children.begin(); it;) {
    dissolve_below(*it, is_unwanted);
    if (!is_unwanted(*it)) {
      ++it;
      continue;
    }
    for (POLY_BASE& child : it->children) child.set_parent(&parent);
    it.insert_list(it->children);
    it.erase();
  }
}

}  // namespace zelk
