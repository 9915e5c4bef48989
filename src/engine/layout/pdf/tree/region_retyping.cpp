// To the tracer a sidebar, the frame of a photograph and the bars of a chart are all boxes. They are told apart here by
// what they hold and by what stands beside them.
#include "engine/layout/pdf/tree/region_retyping.h"

#include <algorithm>

#include "engine/geometry/region/region_tree.h"
#include "engine/layout/axis.h"
#include "engine/layout/decomp/regions/box_retyping.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/base/arithmetic.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// A box is a graphic when its text is less than this share of what else it holds...
DOUBLE_THRESHOLD pparse_PDF_grtextratioinbox{"pparse_PDF_grtextratioinbox", 0.4};
// ...and that covers more than this share of it.
DOUBLE_THRESHOLD pparse_PDF_grratioinbox{"pparse_PDF_grratioinbox", 0.2};

// Settles the types of grids, boxes and bars by changing the tree in place, and trims the page's
// OCR zones to match. The steps pass their results on through the region types and parents: a box
// that has become a cell or a graphic is no longer a candidate for the later tests, which look for
// plain boxes. Text and table zones of the page hold back some of the changes.
constexpr int thickest_chart_bar = 49;
constexpr int widest_chart_gap = 29;
constexpr std::size_t min_chart_bars = 4;

bool is_cell_region(const POLY_BASE& node) { return has_region_type(&node, REGN_TYPE::CELL); }

// Three by three cells, or nearly, are what a picture in a frame with mitred corners is traced as.
bool is_picture_frame(const POLY_REGN& grid) {
  const auto cells = std::ranges::count_if(grid.children, is_cell_region);
  return cells >= 7 && cells <= 9;
}

void make_graphic_of_grid(POLY_REGN& grid) {
  grid.type = REGN_TYPE::GRPH;
  // Only the cells go. Other children of the grid stay, and the emptied cells are deleted with the
  // temporary list.
  for (POLY_BASE& cell : grid.children.extract_if(is_cell_region)) move_children_and_rule_lines(cell, grid);
}

// The grid must have a parent. Its lines and children have to leave before the last statement,
// which deletes the grid; without a region around it the lines are deleted too.
void dissolve_grid(POLY_REGN& grid) {
  if (POLY_REGN* around = enclosing_region(grid)) around->lines.splice_back(grid.lines);
  adopt_nodes(*grid.parent, grid.children);
  take_from_list(&grid);
}

bool box_mostly_in_table_zone(const CPage& page, const I2BOX& box) {
  return std::ranges::any_of(page.ocr_zones(), [&](const CZone& zone) {
    // One zone alone must cover more than half of the box. Two that cover 40 percent each do not
    // count.
    return zone.type == ZONETYPE::table && (zone.bounds() & to_rect(box)).area() > box.area() / 2;
  });
}

// Text stays, and so does turned text.
void mark_subtree_cgrr(POLY_BASE_LIST& nodes) {
  for_each_region(nodes, [](POLY_REGN& region) {
    const bool is_turned = region.type == REGN_TYPE::NOIS && region.textcol_flag() == PARSE_CONTROL::decide;
    if (region.type != REGN_TYPE::TEXT && !is_turned) region.type = REGN_TYPE::CGRR;
  });
}

void retype_if_mostly_graphics(POLY_REGN& box) {
  constexpr int rule_discount = 6;
  const RegionContent content = region_content(box);
  // Shaped area counts for a sixth. With 6000 of it and 500 of graphics, non_text is 1500, so at
  // the default thresholds the box changes only if its text is below 600 and its own area below
  // 7500.
  const int non_text = content.shaped_area / rule_discount + content.graphics_area + content.picture_area;
  if (dblmuldbl(pparse_PDF_grtextratioinbox, non_text) <= static_cast<float>(content.text_area) ||
      static_cast<float>(non_text) <= dblmuldbl(pparse_PDF_grratioinbox, std::abs(box.area))) {
    return;
  }
  // Here the shaped area counts in full, and a tie makes a picture.
  box.type = content.shaped_area + content.graphics_area > content.picture_area ? REGN_TYPE::GRPH : REGN_TYPE::PICT;
  mark_subtree_cgrr(box.children);
  box.set_region_flag(REGN_FLAGS::retyped);
}

// Both boxes as if the bars lay flat.
bool is_next_chart_bar(const I2BOX& stack, const I2BOX& bar) {
  const int gap = bar.top - stack.bottom;
  const int half_width = stack.width() / 2;
  return bar.height() <= thickest_chart_bar && gap > 0 && gap <= widest_chart_gap &&
         bar.left < stack.right - half_width && bar.right > stack.left + half_width;
}

// Expects the boxes sorted along the axis, as the stack grows in one direction only. A box that
// does not fit is passed over without ending the run. Only siblings join, since the chart takes
// their place under the common parent.
void group_bars_from(std::span<POLY_REGN* const> boxes, RunAxis axis) {
  POLY_BASE& parent = *boxes.front()->parent;
  std::vector<POLY_REGN*> bars{boxes.front()};
  I2BOX stack = boxes.front()->box;
  for (POLY_REGN* box : boxes.subspan(1)) {
    if (box->parent != &parent || !is_next_chart_bar(along(axis, stack), along(axis, box->box))) continue;
    bars.push_back(box);
    stack |= box->box;
  }
  if (bars.size() < min_chart_bars) return;
  POLY_REGN* chart = parent.add_child(std::make_unique<POLY_REGN>(stack, REGN_TYPE::GRPH));
  for (POLY_REGN* bar : bars) chart->add_child(take_from_list(bar));
}

bool outlasts_parse(const CZone& zone) {
  return zone.type == ZONETYPE::table || zone.type == ZONETYPE::vertical_text || is_turned_text(zone.type) ||
         (zone.is_barcode() && !zone.flags.has(ZoneFlag::from_user));
}

}  // namespace

void retype_cells(POLY_BASE_LIST& nodes, PageDescriptor descriptor) {
  // The copied pointers keep the children of a dissolved grid, which land at the end of this list,
  // from being visited a second time.
  for (POLY_BASE* node : nodes.pointers()) {
    if (has_region_type(node, REGN_TYPE::TABL)) continue;
    if (POLY_REGN* cell = region_of_type(node, REGN_TYPE::CELL)) cell->type = REGN_TYPE::BOXR;
    POLY_REGN* grid = region_of_type(node, REGN_TYPE::CTAB);
    // The cells must be counted before the recursion below, which turns them into boxes.
    if (grid && descriptor.graphics != PageDescriptor::Expect::none && is_picture_frame(*grid)) {
      make_graphic_of_grid(*grid);
      continue;
    }
    retype_cells(node->children, descriptor);
    if (grid && grid->parent) dissolve_grid(*grid);
  }
}

void retype_box_regions_by_content(const CPage& page, POLY_BASE_LIST& nodes) {
  for (POLY_BASE& node : nodes) {
    POLY_REGN* box = region_of_type(&node, REGN_TYPE::BOXR);
    if (box && box->textcol_flag() != PARSE_CONTROL::off) {
      // Parents are visited first, so a box inside a box that has just become a cell becomes a
      // cell as well.
      if (has_region_type(box->parent, REGN_TYPE::CTAB, REGN_TYPE::CELL)) {
        box->type = REGN_TYPE::CELL;
      } else if (!box->children.empty() && !box_mostly_in_table_zone(page, box->box)) {
        retype_if_mostly_graphics(*box);
      }
    }
    if (!has_region_type(&node, REGN_TYPE::TABL)) retype_box_regions_by_content(page, node.children);
  }
}

void group_small_boxes_into_graphics(const CPage& page, POLY_BASE_LIST& tree) {
  std::vector<POLY_REGN*> boxes;
  for_each_region(tree, [&](POLY_REGN& region) {
    if (region.type == REGN_TYPE::BOXR && region.parent) boxes.push_back(&region);
  });
  for (const RunAxis axis : {RunAxis::row, RunAxis::column}) {
    std::ranges::stable_sort(boxes, {}, [&](const POLY_REGN* box) { return along(axis, box->box).top; });
    // Each box in turn is tried as the first bar. One that is already in a chart has a graphic as
    // its parent and is skipped, in the second direction too.
    for (std::span<POLY_REGN* const> rest = boxes; rest.size() >= min_chart_bars; rest = rest.subspan(1)) {
      const POLY_REGN& first = *rest.front();
      const bool is_table_row = axis == RunAxis::row && box_mostly_in_table_zone(page, first.box);
      if (along(axis, first.box).height() <= thickest_chart_bar && !is_table_row &&
          !has_region_type(first.parent, REGN_TYPE::GRPH)) {
        group_bars_from(rest, axis);
      }
    }
  }
}

void purge_ocr_zones(CPage& page) {
  // Runs backwards so that a deletion does not shift the zones still to be tested.
  for (int index = page.OCRZoneCount() - 1; index >= 0; --index) {
    if (!outlasts_parse(page.OCRZone(index))) page.DeleteOCRZone(index);
  }
}

void restore_user_ocr_zones(CPage& page) {
  for (int index = 0; index < page.UserZoneCount(); ++index) {
    CZone zone = page.UserZone(index);
    if (zone.type != ZONETYPE::form && !is_checkmark_zone(zone)) continue;
    zone.user_zone = zone.order = index;
    zone.flags.set(ZoneFlag::from_user);
    page.InsertOCRZone(page.OCRZoneCount(), std::move(zone));
  }
}

}  // namespace zelk
