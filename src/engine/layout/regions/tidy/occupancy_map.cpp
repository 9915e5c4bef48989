/*
 * Keeps a grid of cells, each with a set of flags for the kinds of region whose lines touch it,
 * and uses it to find text that is really part of a drawing. The constructor paints the whole
 * page. Each region that demote_text_in_graphics takes out has its box repainted, so the regions
 * tested later see the changed map. A repaint reads the page's two lists, so these must be up to
 * date before it.
 */
#include "engine/layout/regions/tidy/occupancy_map.h"

#include <algorithm>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr Occupants every_kind{Occupant::text, Occupant::noise, Occupant::graphics, Occupant::ignored};

constexpr int max_shaped_marks = 8;
constexpr int marks_per_shaped = 5;

Occupants kind_of(const POLY_REGN& region) {
  if (region.type == REGN_TYPE::TEXT || region.type == REGN_TYPE::TABL) return Occupant::text;
  if (is_graphic(region)) return Occupant::graphics;
  if (region.type == REGN_TYPE::NOIS) return Occupant::noise;
  if (is_set_aside_zone(region)) return Occupant::ignored;
  // Painting with no kind leaves the cells as they are.
  return {};
}

bool has_shape(const POLY_BASE& outline) { return outline.shape_metric() != POLY_SHAPE::ragged; }

bool is_made_of_marks(const POLY_REGN& region, int dpi) {
  int blobs = 0;
  int shaped = 0;
  int plain = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps) {
      ++(is_blob(clump) ? blobs : std::ranges::any_of(clump.outlines, has_shape) ? shaped : plain);
      if (shaped > max_shaped_marks) return false;
    }
  }
  // With 2 shaped clumps and no blobs, 11 plain ones make it marks and 10 do not. A lone shaped
  // clump counts as a mark in a region under a hundredth of a square inch, 900 pixels at 300 dpi.
  // A region without clumps fails all three tests.
  return blobs > shaped + plain || blobs + plain > marks_per_shaped * shaped ||
         (shaped == 1 && region.box.area() < dpi * dpi / 100);
}

bool lies_among_graphics(const POLY_REGN& region, const OCCUPANCY_MAP& map, int dpi) {
  CellCounts around;
  map.count_map_cells(region.box.grown(dpi / 10, dpi / 10), around);
  // Of 40 cells, 21 are needed. A cell with both graphics and noise counts twice.
  return around.graphics + around.noise > around.cells / 2;
}

}  // namespace

OCCUPANCY_MAP::OCCUPANCY_MAP(const TidyPage& page)
    : columns_(ceil_div(page.width, cell_size)), rows_(ceil_div(page.height, cell_size)), cells_(columns_ * rows_) {
  repaint_occupancy_map({0, 0, page.width, page.height}, page);
}

I2BOX OCCUPANCY_MAP::cells_of(const I2BOX& box) const {
  // Rounding outwards could turn an empty box into a cell. Otherwise 10 to 17 gives 1 to 3, the
  // end not included, and the clip to the grid keeps every index in range.
  if (box.is_empty()) return {};
  const I2BOX cells(box.left / cell_size, box.top / cell_size, ceil_div(box.right, cell_size),
                    ceil_div(box.bottom, cell_size));
  return cells & I2BOX(0, 0, columns_, rows_);
}

void OCCUPANCY_MAP::repaint_occupancy_map(const I2BOX& box, const TidyPage& page) {
  const I2BOX cells = cells_of(box);
  // This also wipes what neighbours have painted in these cells, so all regions that reach into
  // them are drawn again.
  paint_map_box(cells, every_kind, false);
  for (const POLY_BASE_ILIST* list : {&page.text, &page.other}) {
    for (const POLY_REGN& region : only<POLY_REGN>(*list)) paint_region_on_map(region, cells);
  }
}

void OCCUPANCY_MAP::paint_region_on_map(const POLY_REGN& region, const I2BOX& clip_cells) {
  if (!cells_of(region.box).overlaps(clip_cells)) return;
  for (const TEXT_LINE& line : region.textlines) paint_map_box(cells_of(line.box) & clip_cells, kind_of(region), true);
}

void OCCUPANCY_MAP::paint_map_box(const I2BOX& cells, Occupants kinds, bool set) {
  for (int row = cells.top; row < cells.bottom; ++row) {
    for (int column = cells.left; column < cells.right; ++column) cells_[row * columns_ + column].set(kinds, set);
  }
}

void OCCUPANCY_MAP::count_map_cells(const I2BOX& box, CellCounts& counts) const {
  const I2BOX cells = cells_of(box);
  counts.cells += cells.area();
  for (int row = cells.top; row < cells.bottom; ++row) {
    for (int column = cells.left; column < cells.right; ++column) {
      const Occupants cell = at(column, row);
      counts.text += cell.has(Occupant::text);
      counts.ignored += cell.has(Occupant::ignored);
      counts.graphics += cell.has(Occupant::graphics);
      counts.noise += cell.has(Occupant::noise);
    }
  }
}

CellCounts OCCUPANCY_MAP::count_region_map_cells(const POLY_REGN& region) const {
  CellCounts counts;
  // A cell that two lines touch counts twice: lines from 0 to 20 and from 20 to 40 share row 2.
  for (const TEXT_LINE& line : region.textlines) count_map_cells(line.box, counts);
  return counts;
}

void demote_text_in_graphics(const TidyPage& page, OCCUPANCY_MAP& map) {
  for (POLY_BASE_IIT it = page.text.begin(); it;) {
    POLY_REGN& region = region_at(it);
    const bool is_small = region.box.width() <= page.dpi || region.box.height() <= page.dpi;
    if (is_forced_text(region) || !is_small || !is_made_of_marks(region, page.dpi) ||
        !lies_among_graphics(region, map, page.dpi)) {
      ++it;
      continue;
    }
    // Leaving the list comes before the repaint, which would else draw the region again from it.
    it.erase();
    region.type = REGN_TYPE::NOIS;
    region.set_region_flag(REGN_FLAGS::set_aside, false);
    map.repaint_occupancy_map(region.box, page);
  }
}

}  // namespace zelk
