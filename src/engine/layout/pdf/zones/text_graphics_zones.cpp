// The host finds tables from the page's lines, so those are made first; then it lays out the text. Whatever else the
// tree holds is painted on a map and traced into graphics. Last, each zone becomes a region and takes its glyphs from
// the bilevel image.
#include "engine/layout/pdf/zones/text_graphics_zones.h"

#include "engine/layout/pdf/lines/tree_rules.h"
#include "engine/layout/pdf/page_lines.h"
#include "engine/layout/pdf/pdf_debug.h"
#include "engine/layout/pdf/zones/glyph_outlines.h"
#include "engine/layout/pdf/zones/map_regions.h"
#include "engine/layout/pdf/zones/zone_clumps.h"
#include "engine/recognition/classify/parse_classifiers.h"
#include "host/page/backdrop/text_zones.h"
#include "host/page/tables/ruled/table_finder.h"

namespace zelk {
namespace {

void make_page_lines(CPage& page, POLY_BASE_LIST& tree, POLY_BASE_LIST& glyphs, const PIXELS& image) {
  for (POLY_BASE_LIST flat = glyphs.extract_if(is_flat_outline); !flat.empty();) {
    flat_outline_to_rule_line(tree, flat.pop_front());
  }
  make_page_lines_from_rule_lines(page, image, tree);
  merge_page_lines(page, image.x_resolution());
  join_double_page_lines(page);
  snap_page_line_ends(image, page, tree);
  add_box_frame_lines(page, tree);
  merge_page_lines(page, image.x_resolution());
}

// Answers copies of the page's zones, which laying out the text will replace.
std::vector<CZone> find_tables(CPage& page, POLY_BASE_LIST& tree) {
  FindGriddedTables(page, page.GetPageDescriptor(), /*turned_cells=*/true);
  std::vector<CZone> saved(page.ocr_zones().begin(), page.ocr_zones().end());
  for (CZone& zone : saved) zone.region = zone.type == ZONETYPE::table ? make_table_region(zone, tree) : nullptr;
  add_table_zone_frame_lines(page);
  return saved;
}

void lay_out_text(CPage& page, POLY_BASE_LIST& tree) {
  const std::vector<tagRECT> crossed_text = DecompPdf(page);
  pdf_set_letters(page.isTextualPdf() ? page.GetPdfLetters() : nullptr);
  for (const tagRECT& area : crossed_text) apply_line_removal_in_area(*page.GetImage(IMAGEINDEX::bilevel), area, tree);
  mark_text_span_rule_lines(page, tree);
}

// A table takes the place of the zones that lie in it.
void put_back_zones(CPage& page, std::vector<CZone> saved) {
  constexpr int tolerance = 5;
  int text_zones = page.OCRZoneCount();
  for (CZone& zone : saved) {
    const tagRECT reach = zone.bounds().grown(tolerance, tolerance);
    for (int index = text_zones - 1; index >= 0 && zone.type == ZONETYPE::table; --index) {
      if (reach.contains(page.OCRZone(index).bounds()) && page.DeleteOCRZone(index)) --text_zones;
    }
    page.InsertOCRZone(text_zones, std::move(zone));
  }
}

}  // namespace

void make_text_and_graphics_zones(POLY_BASE_LIST& tree, CLASSAPI* classifier, PIXELS& image) {
  if (!image.get_cpage()) return;
  CPage& page = *image.get_cpage();
  POLY_BASE_LIST glyphs = make_bilevel_outline_tree(image);
  make_page_lines(page, tree, glyphs, image);
  std::vector<CZone> saved = find_tables(page, tree);
  lay_out_text(page, tree);

  CellMap map = build_pdf_zone_map(tree, page, image, saved);
  make_regions_from_maps(tree, page, image, map, make_user_zone_mask(page, map.size()));
  show_table_zones(page, saved);

  put_back_zones(page, std::move(saved));
  make_zone_regions(page, tree, glyphs, image);
  classify_region_clumps(tree, classifier, image);
  drop_graphic_rule_lines(tree);
}

}  // namespace zelk
