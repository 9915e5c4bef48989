/*
 * Answers questions about the place of regions in the tree, the rules between them and their
 * neighbours. Tree questions climb the parent links. Rule questions take the lines stored with the
 * regions around, and compare them with a region's box or with the gap between two boxes. Apart
 * from `lift_to_common_ancestor`, which moves a node, the functions only read.
 */
#include "engine/layout/records/region_relations.h"

namespace zelk {
namespace {

// These are pixels and do not follow the resolution, unlike the margins that are worked out from
// `dpi` further down.
constexpr int min_rule_overlap = 31;
constexpr int rule_overhang = 20;
constexpr int rule_row_tolerance = 10;
constexpr int underline_excess = 300;  // By which an underline must be longer than the text to be a separator.

constexpr int wide_neighbour_factor = 5;
constexpr double wide_neighbour_row_share = 0.85;

// Either may be the answer itself; null for nodes of different trees.
const POLY_BASE* common_ancestor(const POLY_BASE& a, const POLY_BASE& b) {
  // Climbs from `a` and stops at the first node that has `b` in its subtree, which makes it the
  // lowest one.
  const POLY_BASE* node = &a;
  while (node && !is_in_subtree(b, *node)) node = node->parent;
  return node;
}

// A container parts its content from the outside only while all three controls are still at
// `decide`.
bool encloses_own_text(const POLY_REGN& region) {
  const bool undecided = region.textcol_flag() == PARSE_CONTROL::decide &&
                         region.graphics_flag() == PARSE_CONTROL::decide &&
                         region.table_flag() == PARSE_CONTROL::decide;
  return region.type == REGN_TYPE::BOXR || (region.type == REGN_TYPE::CONT && undecided);
}

// Looks from `start` up to `top`, but not at `top` itself, so a frame around both regions does not
// part them. `top` must be `start`, lie above it, or be null; otherwise the climb would run past
// the root.
bool is_enclosed_below(const POLY_BASE& start, const POLY_BASE* top) {
  for (const POLY_BASE* node = &start; node != top; node = node->parent) {
    if (node->is_region() && encloses_own_text(*node->as<POLY_REGN>())) return true;
  }
  return false;
}

// An underline has to cover the box but for 20 columns and be over 300 wider: under text 400 wide,
// it must share at least 380 columns and be wider than 700.
bool spans_beyond(const RULE_LINE& rule, const I2BOX& box) {
  if (is_horizontal_divider(rule)) return rule_reaches_out_of(rule, box);
  return belongs_to_letters(rule) && rule.box.h_overlap(box) >= box.width() - rule_overhang &&
         rule.box.width() > box.width() + underline_excess;
}

}  // namespace

POLY_BASE& root_of(POLY_BASE& node) { return node.parent ? root_of(*node.parent) : node; }

POLY_REGN* text_region_around(POLY_BASE* node) {
  while (node && !region_of_type(node, REGN_TYPE::TEXT)) node = node->parent;
  return outline_cast<POLY_REGN>(node);
}

bool lies_below(const POLY_BASE& node, const POLY_BASE& ancestor) {
  return node.parent && (node.parent == &ancestor || lies_below(*node.parent, ancestor));
}

void lift_to_common_ancestor(POLY_BASE& node, const POLY_BASE& other) {
  // The test is strict: if `other` itself lies above `node`, the climb goes on past it, and `node`
  // ends up beside `other` or beside the branch that holds it, not inside.
  POLY_BASE* ancestor = node.parent;
  while (ancestor && !lies_below(other, *ancestor)) ancestor = ancestor->parent;
  if (!ancestor || ancestor == node.parent) return;
  // The node leaves its old list before the new one takes it over, and its parent link has to be
  // set to match.
  ancestor->children.push_front(take_from_list(&node))->set_parent(ancestor);
}

bool runs_along_gap(const RULE_LINE& rule, const I2BOX& page_gap) {
  // Swaps the axes for a vertical rule, so that x runs along the rule in all that follows.
  const auto lying_flat = [&](const auto& thing) { return rule.is_vertical() ? thing.transposed() : thing; };
  const F4COORD start = lying_flat(rule.start);
  const F4COORD end = lying_flat(rule.end);
  const I2BOX gap = lying_flat(page_gap);
  if (gap.right <= start.x || end.x <= gap.left || rule.length <= 0) return false;
  // The first half serves rules that go down from start to end, the second those that go up.
  // Either way the rule's rows must meet the gap's.
  if (!(start.y <= gap.bottom && end.y >= gap.top) && !(start.y >= gap.top && end.y <= gap.bottom)) return false;

  // The rule's height at a share of its length. From (100, 50) to (300, 60), with the gap starting
  // at x = 200, the share is about 0.5 and y is 55. In an upside-down gap no y can pass, so
  // regions that share rows have no rule between them.
  const auto in_gap_at = [&](float share) {
    const float y = start.y + share * (end.y - start.y);
    return gap.top <= y && y <= gap.bottom;
  };
  return in_gap_at(std::max(0.0f, (gap.left - start.x) / rule.length)) ||
         in_gap_at(std::min(1.0f, (gap.right - start.x) / rule.length));
}

// With a box from 100 to 500, a rule from 100 to 521 reaches out, and one that ends at 520 does
// not.
bool rule_reaches_out_of(const RULE_LINE& rule, const I2BOX& box) {
  return rule.box.h_overlap(box) >= min_rule_overlap &&
         (rule.box.left < box.left - rule_overhang || rule.box.right > box.right + rule_overhang);
}

bool regions_share_container(const POLY_REGN& a, const POLY_REGN& b) {
  const POLY_BASE* top = common_ancestor(a, b);
  if (is_enclosed_below(a, top) || is_enclosed_below(b, top)) return false;
  return a.parent == b.parent || a.typed_ancestor(REGN_TYPE::CELL) == b.typed_ancestor(REGN_TYPE::CELL);
}

// Searches the nearest enclosing region only, while `rule_separates_regions` climbs through all of
// them. With the upper region ending at 200 and the lower starting at 240, the rule must lie
// within rows 191 to 249.
bool no_rule_between_regions(const POLY_REGN& upper, const POLY_REGN& lower) {
  const POLY_REGN* around = enclosing_region(upper);
  return !around || std::ranges::none_of(around->lines, [&](const RULE_LINE& rule) {
    return spans_beyond(rule, upper.box) && rule.box.top > upper.box.bottom - rule_row_tolerance &&
           rule.box.bottom < lower.box.top + rule_row_tolerance;
  });
}

I2BOX gap_between_rows(const I2BOX& a, const I2BOX& b) {
  return {std::max(a.left, b.left), std::min(a.bottom, b.bottom), std::min(a.right, b.right), std::max(a.top, b.top)};
}

bool rule_separates_regions(const POLY_REGN& a, const POLY_REGN& b) {
  const I2BOX gap = gap_between_rows(a.box, b.box);
  return any_rule_from(enclosing_region(a), [&](const RULE_LINE& rule) {
    return is_horizontal_rule_or_border(rule) && runs_along_gap(rule, gap);
  });
}

bool justification_allows_join(int dpi, const POLY_REGN& a, const POLY_REGN& b, const POLY_REGN* column) {
  if (!column) return true;
  const auto is_heading = [&](const POLY_REGN& region) {
    // Large type above the column is not bound to its sides, but both regions must be such
    // headings to skip the tests below.
    return region.box.top < column->box.top && region.xheight > 2 * column->xheight;
  };
  if (is_heading(a) && is_heading(b)) return true;

  const auto aligned = [&](JUSTIFICATION side) {
    return column->justification == side || column->justification == JUSTIFICATION::justified;
  };
  const I2BOX both = a.box | b.box;
  if (aligned(JUSTIFICATION::right) && both.right > column->box.right + dpi / 6) return false;
  return !aligned(JUSTIFICATION::left) || both.left >= column->box.left - 2 * dpi;
}

// For a line in rows 100 to 120, another region may end at row 139 but not at 140. A region
// without lines passes too.
bool single_line_left_of_others(const POLY_REGN& region, const POLY_BASE_ILIST& regions) {
  const I2BOX& box = region.box;
  return region.textlines.size() <= 1 && !any_region(regions, [&](const POLY_REGN& other) {
           return &other != &region && (other.box.left <= box.right || other.box.bottom >= box.bottom + box.height());
         });
}

POLY_REGN* find_wide_neighbour_region(const POLY_REGN& region, const POLY_BASE_ILIST& regions) {
  const I2BOX& box = region.box;
  POLY_REGN* best = nullptr;
  for (POLY_REGN& other : only<POLY_REGN>(regions)) {
    if (&other == &region || other.region_flag(REGN_FLAGS::marker)) continue;
    if (other.box.width() <= wide_neighbour_factor * box.width()) continue;
    const bool beside = other.box.right > box.right && other.box.left > box.left - box.width() &&
                        other.box.v_overlap(box) > wide_neighbour_row_share * box.height();
    const bool around = other.box.contains(box) && other.box.centre_x() > box.left;
    // A region that holds the whole box replaces any earlier find without a look at the left
    // edges. One that is merely beside it must start further left than the best so far.
    if (around || (beside && (!best || other.box.left < best->box.left))) best = &other;
  }
  return best;
}

POLY_REGN* find_enclosing_page_region(const POLY_REGN& region, POLY_BASE_LIST& page_regions, int resolution) {
  const int margin = resolution / 20;
  for (POLY_REGN& candidate : only<POLY_REGN>(page_regions)) {
    if (candidate.box.grown(margin, margin).contains(region.box)) return &candidate;
  }
  return nullptr;
}

// Both nodes must be regions, as the casts are not checked.
int compare_region_order(const POLY_BASE& a, const POLY_BASE& b) {
  return a.as<POLY_REGN>()->order - b.as<POLY_REGN>()->order;
}

// A box in rows 10 to 50 goes before one in rows 5 to 45 to its right, though that one starts
// higher, because they share rows but no columns.
int compare_region_position(const POLY_BASE& a, const POLY_BASE& b) {
  const bool side_by_side = a.box.v_overlap(b.box) >= 0 && a.box.h_overlap(b.box) < 0;
  return side_by_side ? region_left_cmp(a, b) : compare_region_top(a, b);
}

}  // namespace zelk
