// Cuts the text areas into columns, simplifies their shapes and gives each its clumps.

#include "engine/layout/decomp/regions/text_regions.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "engine/geometry/region/polygon_scan.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/cuts/column_cuts.h"
#include "engine/layout/decomp/cuts/u_shape_cleanup.h"
#include "engine/layout/decomp/decomp_debug.h"
#include "engine/layout/decomp/region_clumps.h"
#include "engine/layout/decomp/regions/cell_tracing.h"
#include "engine/layout/decomp/regions/containers.h"
#include "engine/layout/records/region_relations.h"
#include "engine/model/word/word_debug.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// A tally of 750 is not enough; 751 is.
INT_THRESHOLD big_text_tally{"pparse_big_text_tally", 750};  // so much text spreads along its lines

constexpr Cell text_directions{CellBit::horizontal, CellBit::vertical};
constexpr int debug_level = 3;

// Where the structure tags of a PDF page have been made into zones, text is sought only inside those.
bool lies_outside_tagged_zones(const POLY_REGN& block) {
  // The nearest ancestor that says something decides: a tagged one puts the block inside a zone,
  // and one with its text flag set puts it outside if that flag is off. A tagged zone further up
  // no longer counts then. If nothing is said up to the root, the block is not outside.
  if (block.region_flag(REGN_FLAGS::tagged)) return false;
  for (const POLY_BASE* node = block.parent; node; node = node->parent) {
    const auto* ancestor = node->as<POLY_REGN>();
    if (!ancestor) continue;
    if (ancestor->region_flag(REGN_FLAGS::tagged)) return false;
    if (ancestor->textcol_flag() != PARSE_CONTROL::decide) return ancestor->textcol_flag() == PARSE_CONTROL::off;
  }
  return false;
}

bool is_single_column(POLY_REGN& block) {
  const auto* page = root_of(block).as<POLY_REGN>();
  // The node at the root need not be a region, hence the null test.
  return block.textcol_flag() == PARSE_CONTROL::forced || (page && page->textcol_flag() == PARSE_CONTROL::forced);
}

void cut_text_areas(POLY_REGN& block, TTBK_INFO& maps, ParseFlags flags) {
  const bool vertical_pass = flags.has_any(asian_parse);
  const ColumnCutOptions options{.single_column = is_single_column(block), .flags = flags};
  // These areas serve the cutting alone and are dropped at the end. The result passes on through
  // the maps, which adopt_text_areas traces afresh, and through the list of cuts.
  POLY_BASE_LIST areas = find_text_regions(maps.kinds, true);
  RULE_LINE_LIST cuts;
  decolumn_text_regions(areas, maps, cuts, options);
  if (vertical_pass) decolumn_vertical_text_regions(areas, maps, cuts, options);
  show_brk(debug_level, "Decolumn_text_regions", "Cleanup u shaped regions\n-");
  cleanup_u_shaped_regions(maps, cuts, {CellBit::text, CellBit::undecided, CellBit::text_area}, vertical_pass);
  show_brk(debug_level, "Cleanup u shaped regions", "Find NonText\n-");

  // Up to here the cuts are in map cells, as the cutting and the cleanup use them, so they are
  // scaled last. Points also move by the map's origin, while widths and lengths are just
  // multiplied.
  for (RULE_LINE& cut : cuts) {
    cut.start = cut.start * cell_size + maps.origin();
    cut.end = cut.end * cell_size + maps.origin();
    cut.width *= cell_size;
    cut.length *= cell_size;
  }
  block.colcuts.splice_front(cuts);
}

// Keeps the non-text steps away from the region's cells. Much text also claims the ruling lines near it.
void claim_cells(const POLY_REGN& region, int tally, CellMap& map) {
  Cell marks = CellBit::text_area;
  // This is the bit that line retyping looks for beside a line, so a region with little text does
  // not by itself make a nearby line one among text.
  marks.set(CellBit::horizontal, tally > big_text_tally);
  POLY_VECT_RUN_IT runs(region, false);
  // One scan line for each row of cells is enough, as the marks are set for whole cells.
  for (int y = region.box.top; y < region.box.bottom; y += cell_size) {
    // A run is a pair of columns, not a point: x is where it starts and y where it ends.
    for (const I2COORD run : runs.scan_line(y)) {
      map.for_each({map.column_of(run.x), map.row_of(y), map.column_of(run.y), map.row_of(y) + 1},
                   [&](Cell& cell) { cell = cell.without(CellBit::undecided) | marks; });
    }
  }
}

void adopt_text_areas(POLY_REGN& block, CellMap& map) {
  POLY_BASE_LIST areas = find_text_regions(map, false);
  // The order matters: the areas are traced first, and the directions are cleared before
  // claim_cells sets `horizontal` again for big texts.
  clear_map_bits(map, text_directions);
  areas.sort(sort_by_area);
  BlockClumps clumps(block.clumps);
  while (auto area = areas.pop_front()) {
    POLY_REGN& region = *area->as<POLY_REGN>();
    // Traced areas are in map coordinates, while the clumps and the block's box are in page
    // pixels.
    region.move(map.origin());
    const std::optional<int> tally = clumps.find_in(region);
    // An area without a tally is dropped and its cells are not claimed, so they keep their
    // undecided bits for the non-text steps.
    if (!tally) continue;
    // Clipping precedes claim_cells, so that no cells are claimed for parts outside the block.
    clip_region(region, block.box);
    block.add_child(std::move(area));
    claim_cells(region, *tally, map);
  }
}

// The block itself serves as the region. Its cells are claimed even if no clumps are found, with a
// tally of 0.
void make_one_text_region(POLY_REGN& block, CellMap& map) {
  clear_map_bits(map, text_directions);
  block.text_tally = find_clumps_in_block(block.clumps, block, true).value_or(0);
  claim_cells(block, block.text_tally, map);
  block.set_region_flag(REGN_FLAGS::inverse, inverse_text_balance(block) > 0);
}

}  // namespace

void make_text_regions(POLY_REGN& block, TTBK_INFO& maps, const CPage* page, bool columns, ParseFlags flags) {
  if (block.textcol_flag() == PARSE_CONTROL::off) return;
  if (page && page->GetTaggedPdfInfo() == TAGGED_PDF_INFO::projected && lies_outside_tagged_zones(block)) return;
  if (block.textcol_flag() == PARSE_CONTROL::forced && block.type == REGN_TYPE::TEXT) {
    return make_one_text_region(block, maps.kinds);
  }
  // Cutting changes the maps, so it must precede adopt_text_areas, which makes regions from what
  // it traces there.
  if (columns) cut_text_areas(block, maps, flags);
  trace_point();
  adopt_text_areas(block, maps.kinds);
}

void clip_region(POLY_BASE& node, const I2BOX& limits) {
  auto* polygon = node.as<POLY_VECT>();
  if (!polygon || limits.contains(node.box)) return;
  // The box and the levels are noted before the polygon is set up anew from its corners, and are
  // applied again afterwards.
  const I2BOX clipped_box = node.box & limits;
  const int levels = node.levels;
  std::vector<I2COORD> corners = polygon->vertices();
  for (I2COORD& corner : corners) {
    // The number of corners stays the same: with a right limit of 500, a corner at (520, 80)
    // slides to (500, 80).
    corner = {std::clamp(corner.x, limits.left, limits.right), std::clamp(corner.y, limits.top, limits.bottom)};
  }
  polygon->setup_from_vertices(corners);
  node.blow_up_box(clipped_box);
  node.levels = levels;
}

}  // namespace zelk
