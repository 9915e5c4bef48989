// Paints outlines, polygons and clumps, given in page pixels, into the cell maps of a block.
#pragma once

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/polygon_scan.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

class CLUMP;

enum class Paint { set, clear };
enum class Contours { outer, all };  // all: those of everything inside an outline too
// By its kind, text is painted as a rectangle and anything else along its contours.
enum class ClumpCover { by_kind, box_and_contours };

void mark_map_cells(const POLY_STEP& outline, CellMap& map, Cell bits, Contours contours, Paint paint = Paint::set);

// Calls visit(range of cells in one row) for the inside of the polygon. Only every eighth pixel row is looked at, so
// thin parts are left to mark_polygon_edge_cells.
template <class Visit>
void for_each_interior_run(const POLY_VECT& polygon, const CellMap& map, Visit visit) {
  POLY_VECT_RUN_IT runs(polygon, false);
  int row = map.row_of(polygon.box.top);
  for (int y = polygon.box.top; y <= polygon.box.bottom; y += cell_size, ++row) {
    for (const I2COORD run : runs.scan_line(y)) {
      visit(tagRECT{map.column_of(run.x), row, map.column_of(run.y) + 1, row + 1});
    }
  }
}

void fill_map_cells(const POLY_VECT& polygon, CellMap& map, Cell bits);
void clear_map_cells(const POLY_VECT& polygon, CellMap& map, Cell bits);
void mark_polygon_edge_cells(const POLY_VECT& polygon, CellMap& map, Cell bits);

// The cells under a box, without those that it only grazes. Not clipped.
tagRECT cells_under(const I2BOX& box, const CellMap& map);
// The part of a range that clumps may paint: the last column and row of a map stay clear.
tagRECT paintable_part(const tagRECT& range, const CellMap& map);

// Text is painted with its direction, and averages a non-zero `value` into the value map.
void paint_clump_cells(const CLUMP& clump, MAP_TYPE kind, int value, ClumpCover cover, TTBK_INFO& maps,
                       Paint paint = Paint::set);

// Gives the clump a kind and paints it so. Text that is sure of its line brings its size as the value.
void paint_clump_as(CLUMP& clump, MAP_TYPE kind, TTBK_INFO& maps, ClumpCover cover = ClumpCover::by_kind);

}  // namespace zelk
