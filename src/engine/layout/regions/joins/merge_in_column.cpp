/*
 * Joins the text regions inside a table-like rectangle into one, provided that their lines stand
 * level. The rectangles come from columns with enough leaders and from chains of layers that stand
 * side by side, and both kinds end in merge_table. The layers must be sorted by their left edges
 * first, so that a chain starts at its leftmost layer. The decomposed flag then keeps a layer that
 * one chain took in from starting another. Forced text anywhere on the page stops everything but
 * the sorting.
 */
#include "engine/layout/regions/joins/merge_in_column.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/columns/leaders.h"
#include "engine/layout/regions/joins/row_matching.h"
#include "engine/layout/regions/split_join.h"

namespace zelk {
namespace {

// Layers of one table may be a third of an inch apart, and tall ones a little more.
constexpr double layer_gap_per_row = 0.3;
constexpr double layer_gap_divisor = 3;
constexpr int table_margin = 10;

// A container wholly inside the box does no harm. One that sticks out of the box, or encloses it,
// counts as cut.
bool box_cuts_flagged_region(const POLY_BASE_LIST& tree, const I2BOX& box) {
  return any_region_in_tree(tree, [&](const POLY_REGN& region) {
    return region.region_flag(REGN_FLAGS::color_container) && region.box.overlaps(box) && !box.contains(region.box);
  });
}

bool overlaps_set_aside_text(const POLY_BASE_LIST& tree, const I2BOX& box) {
  return any_region_in_tree(
      tree, [&](const POLY_REGN& region) { return is_set_aside_zone(region) && region.box.overlaps(box); });
}

// Each next layer must start further right, so a chain cannot run in circles. With 600 shared rows
// at 300 dpi, the gap may be just under (180 + 300) / 3 = 160 pixels.
POLY_BASE* next_layer(const I2BOX& layer, POLY_BASE_LIST& layers, int dpi) {
  const auto continues = [&](const I2BOX& next) {
    const int rows = layer.v_overlap(next);
    return layer.left < next.left && 2 * rows > std::max(layer.height(), next.height()) &&
           std::abs(next.left - layer.right) < (layer_gap_per_row * rows + dpi) / layer_gap_divisor;
  };
  return std::ranges::find_if(layers, continues, &POLY_BASE::box).get();
}

// Flags the further layers that it takes in as visited.
I2BOX table_from(const POLY_BASE& first, POLY_BASE_LIST& layers, const TidyPage& page) {
  I2BOX table = first.box;
  if (box_cuts_flagged_region(page.tree, table)) return table;
  // The search goes on from the layer added last, not from the whole table, so rows and gap are
  // measured between direct neighbours.
  for (POLY_BASE* layer = next_layer(first.box, layers, page.dpi);
       layer && !box_cuts_flagged_region(page.tree, table | layer->box);
       layer = next_layer(layer->box, layers, page.dpi)) {
    table |= layer->box;
    layer->set_flag(POLY_FLAGS::decomposed);
  }
  return table;
}

// One pair that disagrees is enough to call off the whole table. Regions with equal tops are not
// compared.
bool all_lines_agree(const std::vector<POLY_REGN*>& regions, double skew) {
  for (const POLY_REGN* upper : regions) {
    for (const POLY_REGN* lower : regions) {
      if (upper->box.top < lower->box.top && !region_lines_agree(*upper, *lower, skew)) return false;
    }
  }
  return true;
}

// No rule that spans the columns of `core` lies between the two.
bool no_rule_between(const POLY_REGN& a, const POLY_REGN& b, const I2BOX& core) {
  // Regions at 100 to 200 and 260 to 300 leave the strip from 200 to 260. For two that share rows,
  // top is not above bottom, so no rule can qualify.
  const int top = std::min(a.box.bottom, b.box.bottom);
  const int bottom = std::max(a.box.top, b.box.top);
  const POLY_REGN* parent = parent_region(a);
  return !parent || std::ranges::none_of(parent->lines, [&](const RULE_LINE& rule) {
    return is_free_horizontal_rule(rule) && rule.start.x < core.left && rule.end.x > core.right &&
           std::min(rule.start.y, rule.end.y) > top && std::max(rule.start.y, rule.end.y) < bottom;
  });
}

bool regions_in_sequence(const POLY_REGN& a, const POLY_REGN& b) {
  if (a.textlines.size() > 1 || b.textlines.size() > 1) return false;
  const bool a_is_first = a.box.v_overlap(b.box) > 0 ? a.box.left < b.box.left : a.box.top < b.box.top;
  return b.order - a.order == (a_is_first ? 1 : -1);
}

void merge_table(const I2BOX& table, const TidyPage& page) {
  // The core is the middle half each way: a table of 400 by 200 keeps 200 by 100. A region that
  // sticks out of the table stops the merge only if it reaches this core.
  const I2BOX core = table.grown(-table.width() / 4, -table.height() / 4);
  std::vector<POLY_REGN*> parts;
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) {
    if (table.contains(region.box)) {
      parts.push_back(&region);
    } else if (region.box.overlaps(core)) {
      return;
    }
  }
  if (parts.empty() || (page.is_asian() && overlaps_set_aside_text(page.tree, table))) return;
  if (!all_lines_agree(parts, page.skew)) return;

  POLY_REGN& whole = *parts.front();
  const auto fits = [&](const POLY_REGN* part) {
    return part != &whole && part->parent == whole.parent && region_lines_agree(whole, *part, page.skew) &&
           no_rule_between(whole, *part, core) && (!page.colour_parse || regions_in_sequence(whole, *part));
  };
  // The search starts afresh after each join, because `whole` has grown and a part that was
  // refused before may fit now.
  for (auto part = std::ranges::find_if(parts, fits); part != parts.end(); part = std::ranges::find_if(parts, fits)) {
    join_regions(whole, **part, page);
    parts.erase(part);
  }
}

// Their entries and prices are regions of their own until now.
void merge_led_lists(const TidyPage& page) {
  constexpr int min_leaders = 3;
  const std::vector<I2BOX> leaders = leaders_of_lists_side_by_side(page);
  if (leaders.empty()) return;
  for (const POLY_BASE& column : page.columns) {
    const auto lies_inside = [&](const I2BOX& dots) { return column.box.contains(dots.centre()); };
    if (std::ranges::count_if(leaders, lies_inside) >= min_leaders) {
      merge_table(column.box.grown(table_margin, table_margin), page);
    }
  }
}

}  // namespace

void merge_in_column(const TidyPage& page, POLY_BASE_LIST& layers) {
  layers.sort(region_left_cmp);
  if (any_region(page.text, is_forced_text)) return;
  merge_led_lists(page);
  for (POLY_BASE& layer : layers) layer.set_flag(POLY_FLAGS::decomposed, false);
  for (const POLY_BASE& layer : layers) {
    if (layer.flag(POLY_FLAGS::decomposed)) continue;
    merge_table(table_from(layer, layers, page).grown(table_margin, table_margin), page);
  }
}

}  // namespace zelk
