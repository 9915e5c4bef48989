// Dissolves the outlines that line removal has left without a meaning.

#include "engine/layout/rules/shapes/reparent_children.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_set>

#include "engine/geometry/region/region.h"
#include "engine/layout/outlines/outline_nesting.h"
#include "engine/layout/records/region_relations.h"

namespace zelk {
namespace {

// Removes outlines that only frame others from a tree and hands their children up one level. The
// walk goes bottom up and gathers what it removes in a list instead of destroying it, because rule
// lines of regions in the same tree may still point there. Those pointers have to be erased before
// the list dies at the end of the entry function.
constexpr int min_border_slack = 4;

// Only a colourless seam lies between the two.
bool has_colour_of_grandparent(const POLY_BASE& outline) {
  const POLY_BASE& parent = *outline.parent;
  return outline.color() != no_outline_color && parent.flag(POLY_FLAGS::colorless) && parent.parent &&
         parent.parent->color() == outline.color();
}

bool only_frames_others(const POLY_BASE& outline) {
  if (outline.custom_flag(POLY_CUSTOM::cut_piece) || outline.flag(POLY_FLAGS::colorless) ||
      outline.flag(POLY_FLAGS::off_palette)) {
    return true;
  }
  if (!outline.is_step() || outline.flag(POLY_FLAGS::rule_piece)) return false;
  return has_colour_of_grandparent(outline) || fits_cell_interior(outline);
}

// Children go first, so what moves up has been judged already. It lands at the front of the
// parent's list, before the iterator, and is not visited again.
void dissolve_frames(POLY_BASE_LIST& outlines, POLY_BASE_LIST& dissolved) {
  for (auto it = outlines.begin(); it;) {
    dissolve_frames(it->children, dissolved);
    if (!only_frames_others(*it)) {
      ++it;
      continue;
    }
    POLY_REGN* cell = region_of_type(it->parent, REGN_TYPE::CELL);
    if (cell && cell->color() == no_outline_color) cell->set_color(it->color());
    move_children_to_parent(*it);
    dissolved.push_back(it.remove());
  }
}

void drop_from_rule_lines(POLY_BASE& root, const POLY_BASE_LIST& dissolved) {
  std::unordered_set<const POLY_BASE*> lost;
  for (const POLY_BASE& outline : dissolved) lost.insert(&outline);
  for_each_in_tree(root, [&](POLY_BASE& node) {
    if (!node.is_region()) return;
    for (RULE_LINE& line : node.as<POLY_REGN>()->lines) {
      line.members.erase_if([&](const POLY_BASE& member) { return lost.contains(&member); });
    }
  });
}

}  // namespace

void reparent_line_children(POLY_BASE_LIST& outlines) {
  if (outlines.empty()) return;
  // Found before anything is dissolved, since the first outline may itself be removed.
  POLY_BASE& root = root_of(*outlines.front());
  POLY_BASE_LIST dissolved;
  dissolve_frames(outlines, dissolved);
  drop_from_rule_lines(root, dissolved);
}

void move_children_to_parent(POLY_BASE& outline) {
  // The parents are set first, since the splice empties the list.
  set_parents(outline.children, outline.parent);
  outline.parent->children.splice_front(outline.children);
}

bool fits_cell_interior(const POLY_BASE& outline) {
  const POLY_REGN* cell = outline_cast<POLY_REGN>(outline.parent);
  if (!cell || (cell->type != REGN_TYPE::BOXR && cell->type != REGN_TYPE::CELL)) return false;
  const int inset = cell->unit_width / 2 + 1;
  const I2BOX interior = cell->box.grown(-inset, -inset);
  // For an interior of 94 by 54 and a unit_width of 4 the areas may differ by less than 148 * 4 =
  // 592: a box of 97 by 57 fits (453 more), one of 98 by 58 does not (608 more).
  return outline.box.contains(interior) &&
         std::abs(interior.width() * interior.height() - outline.box.area()) <
             (interior.width() + interior.height()) * std::max(cell->unit_width, min_border_slack);
}

}  // namespace zelk
