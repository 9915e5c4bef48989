/*
 * Sorts the page's columns by how far each overlaps a box across and down. A second column that
 * holds the box ends the search at once, so a straddling box gets the several flag and no column.
 */
#include "engine/layout/regions/joins/column_lookup.h"

#include <algorithm>

namespace zelk {
namespace {

// Pixels by which a region may stick into a column.
INT_THRESHOLD regntidy_column_overlap{"regntidy_column_overlap", 5};

constexpr int level_edge_margin = 10;

}  // namespace

ColumnPlace column_of_box(const I2BOX& box, const POLY_BASE_LIST& columns) {
  const POLY_REGN* holder = nullptr;
  const POLY_REGN* beside = nullptr;
  const POLY_REGN* in_line = nullptr;
  for (const POLY_REGN& column : only<POLY_REGN>(columns)) {
    const int across = box.h_overlap(column.box);
    const int down = box.v_overlap(column.box);
    // With the default of 5, a box 4 pixels into a column is not held by it; 5 pixels across and 5
    // down are enough.
    if (across < regntidy_column_overlap) {
      if (down > regntidy_column_overlap && (!beside || across > box.h_overlap(beside->box))) beside = &column;
    } else if (down < regntidy_column_overlap) {
      if (!in_line || down > box.v_overlap(in_line->box)) in_line = &column;
    } else if (holder) {
      return {.several = true};
    } else {
      holder = &column;
    }
  }
  if (holder) return {holder};
  // A column beside the box never counts alone: without one in line, the result is null.
  return {in_line && beside && beside->box.h_overlap(in_line->box) > 0 ? beside : in_line};
}

bool overlaps_several_columns(const I2BOX& box, const POLY_BASE_LIST& columns) {
  return std::ranges::count_if(columns, [&](const POLY_BASE& column) { return column.box.overlaps(box); }) > 1;
}

I2BOX inner_union(const POLY_REGN& a, const POLY_REGN& b) {
  return (a.box | b.box).grown(-level_edge_margin, -level_edge_margin);
}

}  // namespace zelk
