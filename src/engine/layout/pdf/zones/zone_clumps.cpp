// A region's type and parse controls say how much blocking may still decide in it: everything in a block that the host
// found, only the lines in a table or a user's text zone, and nothing in a barcode.
#include "engine/layout/pdf/zones/zone_clumps.h"

#include <algorithm>

#include "engine/layout/clumplines/neighbourhood/neighbourhood_search.h"
#include "engine/layout/decomp/maps/first_choices.h"
#include "engine/layout/pdf/tree/region_retyping.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "engine/layout/pdf/zones/glyph_outlines.h"
#include "engine/layout/pdf/zones/map_regions.h"

namespace zelk {
namespace {

// The children are tried before the node itself, so the innermost CTAB region wins. A branch
// without one does not end the search, which goes on with the next sibling. Null when no such
// region holds the box.
POLY_REGN* find_table_region_for_box(POLY_BASE_LIST& nodes, const I2BOX& box) {
  constexpr int tolerance = 5;
  for (POLY_BASE& node : nodes) {
    // Growing alone would let in a mere neighbour: a box 4 pixels wide that lies right beside the
    // node fits into the grown box without overlapping the node. A node that fails here is passed
    // over with its children.
    if (!node.box.overlaps(box) || !node.box.grown(tolerance, tolerance).contains(box)) continue;
    if (POLY_REGN* inner = find_table_region_for_box(node.children, box)) return inner;
    if (POLY_REGN* grid = region_of_type(&node, REGN_TYPE::CTAB)) return grid;
  }
  return nullptr;
}

void make_table_of_grid(POLY_REGN& grid) {
  grid.setup(I2BOX(grid.box));
  grid.type = REGN_TYPE::TABL;
  const auto is_cell = [](const POLY_BASE& node) { return has_region_type(&node, REGN_TYPE::CELL); };
  // The cells leave the grid's list first, so the loop walks a list of its own while their
  // contents and rule lines go to the grid. The emptied cells go with that list.
  for (POLY_BASE& cell : grid.children.extract_if(is_cell)) move_children_and_rule_lines(cell, grid);
}

bool is_single_column_zone(const CZone& zone) {
  return zone.type == ZONETYPE::text && zone.flags.has(ZoneFlag::from_user);
}

// The order of the cases matters: text and tables are settled before the filling method is looked
// at. A zone that fits no case keeps the type and controls its region came with, and text that the
// host found keeps its controls.
void type_zone_region(POLY_REGN& region, const CZone& zone) {
  using enum PARSE_CONTROL;
  if (zone.type == ZONETYPE::text || zone.type == ZONETYPE::table) {
    region.type = REGN_TYPE::TEXT;
    if (zone.type == ZONETYPE::table || is_single_column_zone(zone)) region.set_parse_controls(forced, off, off);
  } else if (zone.filling_method == FILLINGMETHOD::barcode && !zone.flags.has(ZoneFlag::from_user)) {
    region.type = REGN_TYPE::NOIS;
    region.set_parse_controls(off, off, off);
  } else if (is_turned_text(zone.type)) {
    region.type = REGN_TYPE::NOIS;
    region.set_parse_controls(decide, off, off);
  }
}

// Turned text is read from the zone's rectangle, which must not shave its glyphs.
void widen_turned_zone(CPage& page, int index, const I2BOX& glyphs) {
  constexpr int max_push = 4;
  const CZone& zone = page.OCRZone(index);
  const bool is_users = zone.user_zone >= 0 && zone.user_zone < page.UserZoneCount() &&
                        page.UserZone(zone.user_zone).type != ZONETYPE::automatic;
  if (!is_turned_text(zone.type) || is_users) return;
  tagRECT rect = zone.bounds();
  // Moves a side outwards only, and by no more than `max_push`; `outwards` is the sign of that
  // direction. With the left side at 100, glyphs that start at 97 give (97 - 100) * -1 = 3 and
  // move it to 97. Glyphs at 95 give 5, and it stays at 100.
  const auto push = [&](int& side, int to, int outwards) {
    const int distance = (to - side) * outwards;
    if (distance > 0 && distance <= max_push) side = to;
  };
  push(rect.left, glyphs.left, -1);
  push(rect.top, glyphs.top, -1);
  push(rect.right, glyphs.right, +1);
  push(rect.bottom, glyphs.bottom, +1);
  page.SetOCRZoneRect(index, rect);
}

bool is_decided(const POLY_BASE& node) {
  if (node.flag(POLY_FLAGS::in_clump) || is_rule_outline(node)) return true;
  if (is_graphic_region(node)) return !is_found_graphic(node);
  return has_region_type(&node, REGN_TYPE::TEXT) && node.as<POLY_REGN>()->textcol_flag() == PARSE_CONTROL::forced;
}

// Nothing is looked for in a zone that the user calls text. The holes of its glyphs are theirs, and stay.
void dissolve_undecided_nodes(POLY_BASE& node) {
  // The old list is taken out whole, so that the node's own can be filled anew while this one is
  // emptied.
  POLY_BASE_LIST children = std::move(node.children);
  while (std::unique_ptr<POLY_BASE> child = children.pop_front()) {
    if (is_decided(*child)) {
      node.children.push_back(std::move(child));
    } else {
      adopt_nodes(node, child->children);
    }
  }
  for (POLY_BASE& child : node.children) {
    if (!child.flag(POLY_FLAGS::in_clump)) dissolve_undecided_nodes(child);
  }
}

void take_background_colour(POLY_REGN& region, const PIXELS& image) {
  // The climb starts at the region itself and ends at the nearest ancestor with a colour, so the
  // region must be in the tree by now. If none has one, the region stays as it is.
  const POLY_BASE* coloured = &region;
  while (coloured && coloured->color() == no_outline_color) coloured = coloured->parent;
  if (!coloured) return;
  region.set_color(coloured->color());
  if (region.color() == 0 && image.bits_per_pixel() == 1) region.set_region_flag(REGN_FLAGS::inverse);
}

void add_zone_region(std::unique_ptr<POLY_REGN> made, CPage& page, int index, POLY_BASE_LIST& tree,
                     POLY_BASE_LIST& glyphs, const PIXELS& image) {
  CZone& zone = page.OCRZone(index);
  made->order = index;
  made->zone_index = zone.user_zone;
  made->character_filter = zone.filter;
  type_zone_region(*made, zone);
  // This comes before the clumps are collected, so that the deleted outlines cannot end up in one.
  delete_outlines_in_table_cells(zone, glyphs);
  collect_region_outlines_as_clumps(*made, glyphs);
  widen_turned_zone(page, index, made->box);

  POLY_REGN* region = insert_region_in_tree(tree, std::move(made), /*strict=*/true);
  // A table zone keeps the link to the region that make_table_region() answered; the one inserted
  // here must not replace it.
  if (!region || zone.type == ZONETYPE::table) return;
  if (is_single_column_zone(zone)) dissolve_undecided_nodes(*region);
  // When a zone has several parts, the link ends on the last one that found a place in the tree.
  zone.region = region;
  take_background_colour(*region, image);
}

}  // namespace

POLY_REGN* make_table_region(const CZone& zone, POLY_BASE_LIST& tree) {
  constexpr int tolerance = 10;
  const I2BOX box = to_box(zone.bounds());
  POLY_REGN* table = find_table_region_for_box(tree, box);
  // The grid may exceed the zone by 10 pixels a side, no more. For a zone from 100 to 500, a grid
  // from 92 to 508 becomes the table, while one from 80 to 508 is left alone and a new region is
  // added.
  if (table && box.grown(tolerance, tolerance).contains(table->box)) {
    make_table_of_grid(*table);
  } else {
    table = insert_region_in_tree(tree, std::make_unique<POLY_REGN>(box, REGN_TYPE::TABL), /*strict=*/false);
  }
  if (!table) return nullptr;
  table->zone_index = zone.user_zone;
  table->character_filter = zone.filter;
  return table;
}

void make_zone_regions(CPage& page, POLY_BASE_LIST& tree, POLY_BASE_LIST& glyphs, const PIXELS& image) {
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    if (is_checkmark_zone(page.OCRZone(index))) continue;
    POLY_BASE_LIST parts = regions_of_zone(page.OCRZone(index));
    // The loop goes over pointers because each part is taken out of the list on its way into the
    // tree.
    for (POLY_BASE* part : parts.pointers()) {
      add_zone_region(take_from_list(part->as<POLY_REGN>()), page, index, tree, glyphs, image);
    }
  }
}

void classify_region_clumps(POLY_BASE_LIST& tree, CLASSAPI* classifier, const PIXELS& image) {
  // The regions are gathered first, so that the walk over the tree has ended before the search is
  // handed a region it may change.
  std::vector<POLY_REGN*> regions;
  for_each_region(tree, [&](POLY_REGN& region) {
    if (!region.clumps.empty()) regions.push_back(&region);
  });
  for (POLY_REGN* region : regions) {
    classify_clumps(region->clumps, classifier, {});
    const GridSetup setup{.area = region->box, .dpi = image.y_resolution(), .pdf_page = true, .flags = {}};
    search_clump_neighbourhoods(&image, setup, *region, region->clumps, /*force_asian=*/false);
  }
}

}  // namespace zelk
