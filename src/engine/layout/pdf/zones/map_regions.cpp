// Traces the graphics, finds each its place in the tree and gives it the outlines that it covers.
#include "engine/layout/pdf/zones/map_regions.h"

#include <algorithm>

#include "engine/geometry/measure/render.h"
#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/decomp/maps/spreading.h"
#include "engine/layout/decomp/regions/cell_tracing.h"
#include "engine/layout/decomp/regions/text_regions.h"
#include "engine/layout/outlines/outline_nesting.h"
#include "engine/layout/pdf/pdf_debug.h"
#include "engine/layout/pdf/tree/region_retyping.h"
#include "engine/layout/pdf/tree/tree_editing.h"

namespace zelk {
namespace {

// Turns the marked cells of the map into graphic regions and hangs them, with the user's zones,
// into the outline tree. The map is first cut to the mask, spread, and cleared of bridges that
// only cross text. Its traced regions then go to the innermost region that covers them and draw in
// the outlines there; those that find no place are dropped. The user's zones follow, and at the
// end the many patches inside each graphic are merged.
constexpr int text_margin_cells = 3;

void apply_user_zone_mask(CellMap& map, const ValueMap& mask) {
  // Only the graphics bit is cleared. The mask is read at every cell of the map, so it must be at
  // least as large.
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      if (!mask.at(x, y)) map.set(x, y, CellBit::graphics, false);
    }
  }
}

void mark_ocr_zone_cells(const CPage& page, CellMap& map) {
  for (const CZone& zone : page.ocr_zones()) {
    for (const tagRECT& rect : zone.rects()) map.set(map.cells_touched(rect), CellBit::text);
  }
}

// Marks up to three cells, stopping early at the end of the row or at a cell that is text or
// margin already.
void mark_margin(std::span<Cell> row, int first, int direction) {
  for (int x = first; x != first + direction * text_margin_cells && x >= 0 && x < std::ssize(row); x += direction) {
    if (row[x].has_any({CellBit::text, text_margin_bit})) return;
    row[x].set(text_margin_bit);
  }
}

void mark_text_margins(std::span<Cell> row) {
  for (int x = 0; x + 1 < std::ssize(row);) {
    const bool in_text = row[x].has(CellBit::text);
    const bool next_in_text = row[x + 1].has(CellBit::text);
    if (in_text && !next_in_text) mark_margin(row, x + 1, +1);
    if (!in_text && next_in_text) mark_margin(row, x, -1);
    // After text that ends at cell 10 the scan goes on at 13, the last margin cell, so text that
    // starts at 14 is still noticed from the cell before it.
    x += in_text && !next_in_text ? text_margin_cells : 1;
  }
}

// A picture above a caption and one below it would otherwise be bridged across the caption.
void clear_bridges_over_text(std::span<Cell> row) {
  constexpr Cell bridged_text{CellBit::bridged, CellBit::text};
  // These are compared as whole cells: one that also carries the graphics bit is not a mere bridge
  // and ends the run.
  constexpr Cell bridged_margin{CellBit::bridged, text_margin_bit};
  const auto is_over_text = [&](Cell cell) { return cell == bridged_text || cell == bridged_margin; };
  const auto is_non_text = [](Cell cell) { return cell.has_any({CellBit::graphics, CellBit::bridged}); };
  for (auto end = row.begin(); end != row.end();) {
    const auto first = std::find_if(end, row.end(), is_over_text);
    end = std::find_if_not(first, row.end(), is_over_text);
    // A run keeps its bridge when graphics or another bridge adjoins it on either side, or when it
    // reaches the end of the row. Bridged text in cells 5 to 8 is cleared if 4 and 9 hold neither.
    // At the start of a row, a run that begins with margin is kept.
    if (end == row.end() || is_non_text(*end)) continue;
    if (first == row.begin() ? *first != bridged_text : is_non_text(first[-1])) continue;
    std::for_each(first, end, [](Cell& cell) { cell.clear(CellBit::bridged); });
  }
}

// An outline may stick out of the region's box by up to 10, but its middle must lie within the
// region's contour, which need not be a rectangle.
void move_outlines_into_region(POLY_BASE_LIST& nodes, POLY_REGN& region) {
  constexpr int tolerance = 10;
  const I2BOX reach = region.box.grown(tolerance, tolerance);
  POLY_BASE_LIST inside = nodes.extract_if([&](const POLY_BASE& node) {
    return reach.contains(node.box) &&
           region.winding_number(node.is_step() ? outline_mid_point(*node.as<POLY_STEP>()) : node.box.centre()) != 0;
  });
  adopt_nodes(region, inside);
}

// Inner regions have the first choice.
void insert_map_regions(POLY_BASE_LIST& nodes, POLY_BASE_LIST& graphics) {
  constexpr double min_share = 0.99;
  for (POLY_BASE& node : nodes) {
    // Going down first leaves in the list only the graphics that no deeper region covers to 99
    // percent.
    insert_map_regions(node.children, graphics);
    if (!node.is_region()) continue;
    POLY_BASE_LIST inside = graphics.extract_if([&](const POLY_BASE& graphic) {
      return node.box.overlaps(graphic.box) &&
             std::abs(node.as<POLY_REGN>()->intersect(*graphic.as<POLY_REGN>())) >= min_share * std::abs(graphic.area);
    });
    while (std::unique_ptr<POLY_BASE> graphic = inside.pop_front()) {
      // Must come before the graphic joins the same child list, or it would be found inside its
      // own box and moved into itself.
      move_outlines_into_region(node.children, *graphic->as<POLY_REGN>());
      node.add_child(std::move(graphic));
    }
  }
}

// Regions of automatic zones keep the type they were made with. Of the others only graphic zones
// are parsed further, by the last of the three controls; the rest count as noise with all controls
// off.
void type_user_zone_region(POLY_REGN& region, ZONETYPE type) {
  using enum PARSE_CONTROL;
  if (type == ZONETYPE::automatic) return;
  region.type = type == ZONETYPE::graphic ? REGN_TYPE::GRPH : REGN_TYPE::NOIS;
  region.set_parse_controls(off, off, type == ZONETYPE::graphic ? forced : off);
}

void add_user_zone_regions(const CPage& page, POLY_BASE_LIST& tree) {
  for (int index = 0; index < page.UserZoneCount(); ++index) {
    const CZone& zone = page.UserZone(index);
    const bool holds_no_text = zone.type == ZONETYPE::graphic || zone.type == ZONETYPE::ignore ||
                               zone.type == ZONETYPE::form || is_checkmark_zone(zone);
    if (!holds_no_text && zone.type != ZONETYPE::automatic) continue;
    POLY_BASE_LIST parts = regions_of_zone(zone);
    for (POLY_BASE* part : parts.pointers()) {
      std::unique_ptr<POLY_REGN> region = take_from_list(part->as<POLY_REGN>());
      type_user_zone_region(*region, zone.type);
      region->zone_index = index;
      region->character_filter = zone.filter;
      // The strict search passes over text regions, both as holders and as contents. A part for
      // which no holder is found is deleted here.
      insert_region_in_tree(tree, std::move(region), /*strict=*/true);
    }
  }
}

// The patches of a picture tile it. Their union is a few outlines in place of thousands.
void union_poly_steps(POLY_BASE& graphic) {
  // Patches with children and pieces of ruling lines are left as they are. Those taken out are
  // deleted when the function returns, replaced by the traced union.
  const POLY_BASE_LIST patches = graphic.children.extract_if(
      [](const POLY_BASE& node) { return node.is_step() && !is_rule_outline(node) && node.children.empty(); });
  if (patches.empty()) return;
  I2BOX area;
  for (const POLY_BASE& patch : patches) area |= patch.box;
  PIXELS filled(area.width(), area.height(), 1);
  // The patches are drawn relative to the corner of their common box, to keep the image small.
  // With the corner at (300, 200), a patch there is drawn at (0, 0), and the traced outlines are
  // moved back by the same amount below.
  for (const POLY_BASE& patch : patches) put_contour_tree(patch, area.min_corner(), filled);
  fill_contour_image(filled);
  show_outline_union(filled);

  POLY_BASE_LIST traced;
  POLY_REGN& frame = *make_master_outline(area.width(), area.height(), traced);
  complete_outline_tree(filled, traced);
  for (POLY_BASE& outline : frame.children) outline.move(area.min_corner());
  adopt_nodes(graphic, frame.children);
}

void union_graphics_outlines(POLY_BASE_LIST& nodes) {
  for (POLY_BASE& node : nodes) {
    if (is_graphic_region(node)) {
      union_poly_steps(node);
    } else {
      union_graphics_outlines(node.children);
    }
  }
}

constexpr double min_nested_share = 0.95;

bool holds_nearly_all(const POLY_REGN& holder, const POLY_REGN& region) {
  constexpr int rows_spared = 4;
  const int shared = std::abs(holder.intersect(region));
  const int area = std::abs(region.area);
  // The second test helps low regions, where a few rows are a large share. A region of 1000 x 20
  // needs 19000 by the first test but only 16000 by the second; from a height of 80 on, the first
  // is the more lenient.
  return shared >= min_nested_share * area || shared >= area - rows_spared * region.box.width();
}

// Returns the deepest region that fits, or null. Plain outlines are searched through but never
// returned, and a strict search skips text regions with everything below them.
POLY_REGN* find_holder(POLY_BASE_LIST& nodes, const POLY_REGN& region, bool strict) {
  constexpr int tolerance = 7;
  for (POLY_BASE& node : nodes) {
    if (!node.box.overlaps(region.box) || !node.box.grown(tolerance, tolerance).contains(region.box)) continue;
    if (strict && has_region_type(&node, REGN_TYPE::TEXT)) continue;
    if (POLY_REGN* inner = find_holder(node.children, region, strict)) return inner;
    if (node.is_region() && holds_nearly_all(*node.as<POLY_REGN>(), region)) return node.as<POLY_REGN>();
  }
  return nullptr;
}

}  // namespace

void tidy_map_marks(CellMap& map) {
  for (int y = 0; y < map.height(); ++y) {
    // The margins come first because the clearing of bridges looks for them.
    mark_text_margins(map.row(y));
    clear_bridges_over_text(map.row(y));
  }
}

POLY_REGN* insert_region_in_tree(POLY_BASE_LIST& tree, std::unique_ptr<POLY_REGN> region, bool strict) {
  constexpr int tolerance = 4;
  POLY_REGN* holder = find_holder(tree, *region, strict);
  if (!holder) return nullptr;
  const I2BOX reach = region->box.grown(tolerance, tolerance);
  // Regions that lay beside the new one in the holder and are more than 95 percent inside it
  // become its children. Plain outlines stay with the holder.
  POLY_BASE_LIST inside = holder->children.extract_if([&](const POLY_BASE& node) {
    return node.is_region() && reach.contains(node.box) && !(strict && has_region_type(&node, REGN_TYPE::TEXT)) &&
           std::abs(region->intersect(*node.as<POLY_REGN>())) > min_nested_share * std::abs(node.area);
  });
  adopt_nodes(*region, inside);
  return holder->add_child(std::move(region));
}

POLY_BASE_LIST regions_of_zone(const CZone& zone) {
  std::vector<I2BOX> boxes;
  std::ranges::transform(zone.rects(), std::back_inserter(boxes), to_box);
  return boxarray_to_tree(boxes);
}

void make_regions_from_maps(POLY_BASE_LIST& tree, const CPage& page, const PIXELS& image, CellMap& map,
                            const std::optional<ValueMap>& mask) {
  if (mask) apply_user_zone_mask(map, *mask);
  spread_nontext(map);
  // The text must be marked before the clean-up, which recognises needless bridges by the text and
  // margin bits.
  mark_ocr_zone_cells(page, map);
  show_zone_map(map);
  tidy_map_marks(map);
  show_zone_map(map);

  POLY_BASE_LIST graphics = outline_map_cells_to_regions(map);
  for (POLY_BASE& graphic : graphics) clip_region(graphic, {0, 0, image.x_size(), image.y_size()});
  insert_map_regions(tree, graphics);
  // Follows the traced graphics so that a user's zone can take in those that lie inside it.
  add_user_zone_regions(page, tree);
  union_graphics_outlines(tree);
}

}  // namespace zelk
