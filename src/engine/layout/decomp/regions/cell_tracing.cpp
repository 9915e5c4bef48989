// Cells are drawn as the pixels of a small image, which is traced like a page.

#include "engine/layout/decomp/regions/cell_tracing.h"

#include <memory>
#include <span>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/polygon_scan.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/decomp/regions/region_debug.h"
#include "engine/layout/decomp/tunables.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// The outline tree, in cells, of the cells that have any of the bits and are no picture.
POLY_BASE_LIST trace_cells(const CellMap& map, Cell bits) {
  PIXELS image(map.width(), map.height(), 1);
  for (int y = 0; y < map.height(); ++y) {
    const std::span<const Cell> cells = map.row(y);
    for (int x = 0; x < std::ssize(cells); ++x) {
      // A picture cell stays blank whatever other bits it has, so it can split an area or open a
      // hole in it.
      if (cells[x].has_any(bits) && !cells[x].has(CellBit::picture)) set_bit(image.row(y), x);
    }
  }
  POLY_BASE_LIST tree;
  // The root is made even for an empty map, because callers go straight to the front of the tree;
  // only the tracing is skipped then.
  make_master_outline(map.width(), map.height(), tree);
  if (!map.empty()) complete_outline_tree(image, tree);
  return tree;
}

// Needs a tree with a root. Callers keep the tree in a local variable while they walk the areas.
auto outermost_areas(const POLY_BASE_LIST& tree) { return only<POLY_STEP>(tree.front()->children); }

std::unique_ptr<POLY_REGN> region_in_pixels(const POLY_STEP& cells, REGN_TYPE type) {
  auto region = std::make_unique<POLY_REGN>();
  region->setup(cells, cell_size);
  region->type = type;
  return region;
}

}  // namespace

POLY_BASE_LIST find_text_regions(const CellMap& map, bool with_holes) {
  const POLY_BASE_LIST tree = trace_cells(map, {CellBit::undecided, CellBit::text_area});
  POLY_BASE_LIST regions;
  for (const POLY_STEP& area : outermost_areas(tree)) {
    std::unique_ptr<POLY_REGN> region = region_in_pixels(area, REGN_TYPE::TEXT);
    // The vote scans the region in pixels, so it has to follow the scaling from cells done by
    // region_in_pixels.
    region->set_region_flag(REGN_FLAGS::vertical_text, vote_region_orientation(*region, map));
    if (with_holes) {
      for (const POLY_STEP& hole : only<POLY_STEP>(area.children)) {
        region->children.push_back(region_in_pixels(hole, REGN_TYPE::NOIS));
      }
    }
    regions.push_back(std::move(region));
  }
  return regions;
}

// Each cell adds one for vertical and takes one away for horizontal, so a cell with both or
// neither has no say. A tie, or a region without votes, answers false.
bool vote_region_orientation(const POLY_REGN& region, const CellMap& map) {
  int balance = 0;
  POLY_VECT_RUN_IT runs(region, false);
  for (int y = region.box.top; y < region.box.bottom; y += cell_size) {
    for (const I2COORD run : runs.scan_line(y)) {
      // Runs come in pixels and are turned back into cells, one row at a time. If a cell were 8
      // pixels wide, a run from 16 to 40 would cover columns 2 to 4, with 5 as the open end.
      map.for_each({run.x / cell_size, y / cell_size, run.y / cell_size, y / cell_size + 1},
                   [&](Cell cell) { balance += cell.has(CellBit::vertical) - cell.has(CellBit::horizontal); });
    }
  }
  return balance > 0;
}

POLY_BASE_LIST outline_map_cells_to_regions(const CellMap& map) {
  const POLY_BASE_LIST tree =
      trace_cells(map, {CellBit::undecided, CellBit::noise, CellBit::graphics, CellBit::bridged});
  if (decomp_dump_maps) {
    show_outline_tree_window(map.size(), "After copy", *tree.front());
    show_first_level_outlines(map.size(), "After copy elso szint", tree);
  }
  POLY_BASE_LIST regions;
  for (const POLY_STEP& area : outermost_areas(tree)) regions.push_back(region_in_pixels(area, REGN_TYPE::GRPH));
  return regions;
}

// Cells, grids and plain containers get no frame polygons.
void add_line_frame_outlines(const CellMap& map, POLY_REGN& block) {
  if (block.type == REGN_TYPE::CELL || block.type == REGN_TYPE::CTAB || block.type == REGN_TYPE::CGRR) return;
  const POLY_BASE_LIST tree = trace_cells(map, CellBit::graphics);
  for (const POLY_STEP& area : outermost_areas(tree)) {
    // An area without a hole encloses nothing, so it is no closed frame.
    if (area.children.empty()) continue;
    auto frame = std::make_unique<POLY_VECT>();
    frame->setup(area, cell_size);
    // Traced coordinates start at the corner of the map; the shift by its origin brings the
    // polygon to page pixels like the rest of the block.
    frame->move(map.origin());
    frame->set_parent(&block);
    block.children.push_back(std::move(frame));
  }
}

// Holes and areas too thin to be appended are still descended into, so an island inside a hole is
// found as well. Each region is built from its own outline, and the result is a flat list without
// nesting.
void outline_cells_to_regions_all_levels(const POLY_BASE_LIST& tree, POLY_BASE_LIST& regions) {
  for (const POLY_BASE& node : tree) {
    if (node.is_step() && !node.is_hole() && node.box.width() > 1 && node.box.height() > 1) {
      regions.push_back(region_in_pixels(*node.as<POLY_STEP>(), REGN_TYPE::GRPH));
    }
    outline_cells_to_regions_all_levels(node.children, regions);
  }
}

}  // namespace zelk
