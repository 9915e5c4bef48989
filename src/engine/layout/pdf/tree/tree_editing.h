// Small questions and moves that the steps on a palette page's tree share.
#pragma once

#include <cstdlib>

#include "engine/geometry/region/region.h"
#include "engine/layout/records/region_kinds.h"

namespace zelk {

// The palette index that is painted over pictures; it is the colour of nothing.
inline constexpr int mixed_colour = 255;

// The hole of a patch, which holds the patches inside it.
inline bool is_colourless(const POLY_BASE& node) { return node.flag(POLY_FLAGS::colorless); }
inline bool is_rule_outline(const POLY_BASE& node) { return node.flag(POLY_FLAGS::rule_piece); }

template <class... Types>
bool has_region_type(const POLY_BASE* node, Types... types) {
  const POLY_REGN* region = outline_cast<POLY_REGN>(node);
  return region && ((region->type == types) || ...);
}

inline bool is_graphic_region(const POLY_BASE& node) { return node.is_region() && is_graphic(*node.as<POLY_REGN>()); }

// A graphic that no user zone prescribes, and that may therefore change.
inline bool is_found_graphic(const POLY_BASE& node) {
  return node.is_region() && is_free_graphic(*node.as<POLY_REGN>());
}

// The width of a box's drawn border; 0 when none is known.
inline int& frame_thickness(POLY_REGN& box) { return box.unit_width; }
inline int frame_thickness(const POLY_REGN& box) { return box.unit_width; }

// A line that is as high as it is wide counts as upright.
inline bool runs_upright(const RULE_LINE& line) { return line.end.x - line.start.x <= line.end.y - line.start.y; }

// The colour of the first outline that the line is made of, or no_outline_color.
inline int colour_of_rule(const RULE_LINE& line) {
  return line.members.empty() ? no_outline_color : line.members.front()->color();
}

// Appends the nodes to the parent's children. Unlike add_children it leaves all boxes alone.
inline void adopt_nodes(POLY_BASE& parent, POLY_BASE_LIST& nodes) {
  for (POLY_BASE& node : nodes) node.set_parent(&parent);
  parent.children.splice_back(nodes);
}

inline void move_children_and_rule_lines(POLY_BASE& from, POLY_BASE& to) {
  adopt_nodes(to, from.children);
  if (from.is_region() && to.is_region()) to.as<POLY_REGN>()->lines.splice_back(from.as<POLY_REGN>()->lines);
}

// Parents first. Visiting must not change the child lists.
template <class List, class Visit>
void for_each_region(List& tree, const Visit& visit) {
  for (auto& node : tree) {
    if (auto* region = node.template as<POLY_REGN>()) visit(*region);
    for_each_region(node.children, visit);
  }
}

}  // namespace zelk
