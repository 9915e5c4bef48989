// Where a region stands in the tree and among its neighbours, and whether the steps may change it.
#pragma once

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/layout/records/region_kinds.h"

namespace zelk {

// For a member of a list that holds regions only.
inline POLY_REGN& region_at(const POLY_BASE_IIT& it) { return static_cast<POLY_REGN&>(*it); }
// Null when the parent is no region.
inline POLY_REGN* parent_region(const POLY_BASE& node) { return outline_cast<POLY_REGN>(node.parent); }
POLY_BASE& root_of(POLY_BASE& node);
// The nearest text region at or above the node, which may be null; null if there is none.
POLY_REGN* text_region_around(POLY_BASE* node);
bool lies_below(const POLY_BASE& node, const POLY_BASE& ancestor);
inline bool is_in_subtree(const POLY_BASE& node, const POLY_BASE& root) {
  return &node == &root || lies_below(node, root);
}
// Makes `node` the first child of the lowest node that lies above both, unless that is its parent already.
void lift_to_common_ancestor(POLY_BASE& node, const POLY_BASE& other);

// Unlike `overlaps`, this also holds for a box that spans a gap of no width.
inline bool crosses_gap(const I2BOX& box, const I2BOX& gap) {
  return box.left < gap.right && gap.left < box.right && box.top < gap.bottom && gap.top < box.bottom;
}

template <class Test>
bool any_region(const POLY_BASE_ILIST& regions, Test test) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (test(region)) return true;
  }
  return false;
}

// For a list that holds regions only.
template <class Test>
POLY_BASE_ILIST extract_regions_if(POLY_BASE_ILIST& regions, Test test) {
  return regions.extract_if([&](POLY_BASE& node) { return test(static_cast<POLY_REGN&>(node)); });
}

// Tests the regions at all levels. Regions hang below regions only, so the outlines need not be searched.
template <class Test>
bool any_region_in_tree(const POLY_BASE_LIST& tree, const Test& test) {
  for (const POLY_REGN& region : only<POLY_REGN>(tree)) {
    if (test(region) || any_region_in_tree(region.children, test)) return true;
  }
  return false;
}

// Tests the ruling lines of `first`, which may be null, and of the regions around it.
template <class Test>
bool any_rule_from(const POLY_REGN* first, Test test) {
  for (const POLY_REGN* region = first; region; region = enclosing_region(*region)) {
    if (std::ranges::any_of(region->lines, test)) return true;
  }
  return false;
}

// A line among text or a free-standing rule: neither a border nor an underline.
inline bool is_free_horizontal_rule(const RULE_LINE& rule) {
  return rule.shape == POLY_SHAPE::horizontal_line || rule.shape == POLY_SHAPE::horizontal_rule;
}
inline bool is_horizontal_rule_or_border(const RULE_LINE& rule) {
  return is_free_horizontal_rule(rule) || rule.shape == POLY_SHAPE::horizontal_border;
}
// Any horizontal line that does not belong to the letters.
inline bool is_horizontal_divider(const RULE_LINE& rule) {
  return is_horizontal_rule_or_border(rule) || rule.shape == POLY_SHAPE::adopted_underline;
}
inline bool is_vertical_divider(const RULE_LINE& rule) {
  return rule.shape == POLY_SHAPE::vertical_line || rule.shape == POLY_SHAPE::vertical_border ||
         rule.shape == POLY_SHAPE::vertical_rule;
}
// An underline or a stroke through the text.
inline bool belongs_to_letters(const RULE_LINE& rule) {
  return rule.shape == POLY_SHAPE::underline || rule.shape == POLY_SHAPE::strike_through;
}
// The columns that both boxes have, from the end of the upper one to the start of the lower one. It is upside down when
// they share rows.
I2BOX gap_between_rows(const I2BOX& a, const I2BOX& b);
// The rule passes through the gap where it enters or where it leaves the gap's length.
bool runs_along_gap(const RULE_LINE& rule, const I2BOX& gap);
// The rule shares a good stretch of the box's columns and sticks out at a side.
bool rule_reaches_out_of(const RULE_LINE& rule, const I2BOX& box);

// No frame, undecided container or cell border parts them.
bool regions_share_container(const POLY_REGN& a, const POLY_REGN& b);
// No rule that is wider than the upper region lies between the two.
bool no_rule_between_regions(const POLY_REGN& upper, const POLY_REGN& lower);
// A horizontal rule passes between the two within their common columns.
bool rule_separates_regions(const POLY_REGN& a, const POLY_REGN& b);
// Neither sticks out of the column on a side where its lines are aligned. The column may be null.
bool justification_allows_join(int dpi, const POLY_REGN& a, const POLY_REGN& b, const POLY_REGN* column);
// A single line, with all other regions right of it and none reaching far below it.
bool single_line_left_of_others(const POLY_REGN& region, const POLY_BASE_ILIST& regions);
// The nearest much wider region on the right, as the text is to a column of bullets; null if there is none.
POLY_REGN* find_wide_neighbour_region(const POLY_REGN& region, const POLY_BASE_ILIST& regions);
// The first of the page regions that holds the region, give or take a twentieth of an inch; null if none does.
POLY_REGN* find_enclosing_page_region(const POLY_REGN& region, POLY_BASE_LIST& page_regions, int resolution);

// List orders. By position, which is not transitive, regions go downwards and within a row to the right.
int compare_region_order(const POLY_BASE& a, const POLY_BASE& b);
int compare_region_position(const POLY_BASE& a, const POLY_BASE& b);
inline int compare_region_area(const POLY_BASE& a, const POLY_BASE& b) { return sort_by_area(a, b); }
inline int compare_region_top(const POLY_BASE& a, const POLY_BASE& b) { return a.box.top - b.box.top; }
inline int compare_left_edges_descending(const POLY_BASE& a, const POLY_BASE& b) { return region_left_cmp(b, a); }

}  // namespace zelk
