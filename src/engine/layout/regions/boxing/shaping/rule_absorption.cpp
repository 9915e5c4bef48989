/*
 * Takes over rules for each free graphic, from its own list and from those of the regions around
 * it. A rule inside the polygon just loses its record, unless it lies in text, while one alongside
 * first widens the polygon by a strip, if no other region bars the way. Growth leads to another
 * round over the same list, because the larger polygon may reach rules that were refused before.
 */
#include "engine/layout/regions/boxing/shaping/rule_absorption.h"

#include "engine/geometry/region/polygon_scan.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/shaping/outline_consolidation.h"
#include "engine/layout/regions/boxing/tunables.h"

namespace zelk {
namespace {

bool box_clear_of_other_outlines(const POLY_REGN& region, const I2BOX& box, const TidyPage& page) {
  // Here the polygon of another region bars the box, even where none of its lines lie.
  return !any_obstacle(region, page, [&](const POLY_REGN& other) { return other.intersect(box) != 0; });
}

bool box_inside_region_subtree(const POLY_BASE_ILIST& regions, const POLY_REGN& root, const I2BOX& box) {
  return any_region(regions,
                    [&](const POLY_REGN& region) { return is_in_subtree(region, root) && region.contains(box); });
}

void add_box_to_outline(POLY_REGN& region, const I2BOX& box) {
  add_boxes_to_outline(region, {box});
  simplify_rect_polygon(region);
}

// A rule runs along the graphic if, pushed a little to one side, all but its ends lie inside.
bool grow_over_rule(POLY_REGN& graphic, const I2BOX& rule, const TidyPage& page) {
  const bool horizontal = rule.width() > rule.height();
  const I2COORD across = horizontal ? I2COORD(0, boxize_rule_strip_depth) : I2COORD(boxize_rule_strip_depth, 0);
  const I2BOX middle = horizontal ? rule.grown(-boxize_rule_strip_inset, 0) : rule.grown(0, -boxize_rule_strip_inset);
  for (const I2COORD push : {across, -across}) {
    // Covers the rule and the gap beside it: with a depth of 5, a rule at y 100 to 102 pushed down
    // gives 100 to 107.
    const I2BOX strip = rule | rule.moved(push);
    if (!strip.touches(graphic.box) || !graphic.contains(middle.moved(push)) ||
        !box_clear_of_other_outlines(graphic, strip, page)) {
      continue;
    }
    add_box_to_outline(graphic, strip);
    consolidate_region_outline(graphic, page);
    return true;
  }
  return false;
}

void absorb_rule_lines(POLY_REGN& graphic, RULE_LINE_LIST& rules, const TidyPage& page) {
  for (bool grew = true; std::exchange(grew, false);) {
    rules.erase_if([&](const RULE_LINE& rule) {
      // A rule already inside leaves the polygon as it is, and so calls for no further round.
      if (graphic.contains(rule.box)) return !box_inside_region_subtree(page.text, graphic, rule.box);
      const bool absorbed = grow_over_rule(graphic, rule.box, page);
      grew |= absorbed;
      return absorbed;
    });
  }
}

}  // namespace

void absorb_graphic_rule_lines(const TidyPage& page) {
  for (POLY_REGN& graphic : only<POLY_REGN>(page.other)) {
    if (!is_free_graphic(graphic)) continue;
    for (POLY_REGN* holder = &graphic; holder; holder = enclosing_region(*holder)) {
      absorb_rule_lines(graphic, holder->lines, page);
    }
  }
}

}  // namespace zelk
