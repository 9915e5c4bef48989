// Traces the non-text areas, largest first, and keeps those that hold more artwork than rules.

#include "engine/layout/decomp/regions/nontext_regions.h"

#include <algorithm>
#include <memory>

#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/cuts/graphics_cuts.h"
#include "engine/layout/decomp/region_clumps.h"
#include "engine/layout/decomp/regions/box_retyping.h"
#include "engine/layout/decomp/regions/cell_tracing.h"
#include "engine/layout/decomp/regions/pdf_captions.h"
#include "engine/layout/outlines/outline_nesting.h"
#include "engine/model/clump/clump.h"

namespace zelk {
namespace {

// Rules against artwork, in what makes a table of a graphic.
DOUBLE_THRESHOLD rule_area_weight{"pparse_rule_area_weight", 1.0};
INT_THRESHOLD min_graphic_content{"pparse_min_graphic_content", 400};  // pixels of ink; with less, a graphic is dropped

constexpr double pdf_rule_discount = 0.8;

bool holds_region_or_marked_outline(const POLY_BASE& node) {
  return node.is_region() || node.flag(POLY_FLAGS::in_clump) || node.flag(POLY_FLAGS::rule_piece) ||
         std::ranges::any_of(node.children, holds_region_or_marked_outline);
}

// Gives the region the children of the block that lie in it, and its type. False, with those children left to the
// block, when it holds next to nothing or mainly ruling lines.
bool decide_nontext_region(POLY_REGN& block, POLY_REGN& region, const NontextOptions& options) {
  POLY_BASE_LIST enclosed;
  region.fast_centrement(block.children, enclosed);
  RegionContent content;
  for (const POLY_BASE& child : region.children) gather_region_content_stats(child, content);
  for (const POLY_BASE& child : enclosed) gather_region_content_stats(child, content);

  const double rules = rule_area_weight * (options.textual_pdf ? pdf_rule_discount : 1) * content.shaped_area;
  const int artwork = content.graphics_area + content.picture_area;
  const bool negligible =
      rules > artwork + content.text_area || content.shaped_area + artwork + content.text_area < min_graphic_content;
  if (!negligible && rules <= artwork) {
    region.add_children(enclosed);
    type_graphics_container(region, content, options.y_resolution, options.vertical);
    return true;
  }
  // Loose marks among ruled text are dropped.
  if (!negligible) enclosed = enclosed.extract_if(holds_region_or_marked_outline);
  block.children.splice_front(enclosed);
  return false;
}

void dissolve_into_block(POLY_REGN& region, POLY_REGN& block) {
  set_parents(region.children, &block);
  block.children.splice_front(region.children);
  block.clumps.splice_front(region.clumps);
}

// Largest first, in page pixels.
POLY_BASE_LIST nontext_areas(CellMap& map) {
  decolumn_regions(outline_map_cells_to_regions(map), map, {CellBit::undecided, CellBit::noise, CellBit::graphics},
                   CellBit::bridged);
  POLY_BASE_LIST areas = outline_map_cells_to_regions(map);
  areas.sort(sort_by_area);
  for (POLY_BASE& area : areas) area.move(map.origin());
  return areas;
}

}  // namespace

void make_nontext_regions(POLY_REGN& block, CellMap& map, const NontextOptions& options) {
  if (block.graphics_flag() == PARSE_CONTROL::off) return;
  if (block.graphics_flag() == PARSE_CONTROL::forced) {
    if (block.type != REGN_TYPE::GRPH) block.type = REGN_TYPE::PICT;
    return;
  }
  if (options.has_colour_map) add_line_frame_outlines(map, block);

  POLY_BASE_LIST areas = nontext_areas(map);
  while (auto area = areas.pop_front()) {
    POLY_REGN& region = *area->as<POLY_REGN>();
    AbsorbedCaptions captions;
    if (options.textual_pdf) captions = absorb_caption_regions(block, region, options.y_resolution);
    find_clumps_in_block(block.clumps, region, true);
    const bool stays = decide_nontext_region(block, region, options);
    give_back_captions(block, region, captions);
    if (options.textual_pdf && (!stays || region.type == REGN_TYPE::NONB)) restore_text_in_graphics(block, region);
    if (stays) {
      block.add_child(std::move(area));
    } else {
      dissolve_into_block(region, block);
    }
  }
}

void create_fullpage_graphic(POLY_BASE_LIST& tree, POLY_BASE_ILIST& regions) {
  POLY_BASE* page = tree.front();
  if (!page) return;
  auto picture = std::make_unique<POLY_REGN>(page->box, REGN_TYPE::PICT);
  picture->set_graphics_flag(PARSE_CONTROL::forced);
  picture->set_parent(page);
  regions.push_back(page->children.push_front(std::move(picture)));
}

}  // namespace zelk
