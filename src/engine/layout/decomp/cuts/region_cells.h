// The cells of a region that was traced from a map, and so is in pixels from the corner of that map.
#pragma once

#include "engine/geometry/region/polygon_scan.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

inline I2BOX cell_box(const POLY_BASE& region, const CellMap& map) {
  return to_box(to_rect({region.box.min_corner() / cell_size, region.box.max_corner() / cell_size}) & map.bounds());
}

// Calls visit(x, y) for each cell of the map that lies in the region and in none of its holes.
template <class Visit>
void for_each_region_cell(const POLY_VECT& region, const CellMap& map, Visit visit) {
  const I2BOX box = cell_box(region, map);
  POLY_VECT_RUN_IT runs(region, true);
  for (int y = box.top; y < box.bottom; ++y) {
    for (const I2COORD run : runs.scan_line(y * cell_size + 1)) {
      const int end = std::min<int>(run.y / cell_size, box.right);
      for (int x = std::max<int>(run.x / cell_size, box.left); x < end; ++x) visit(x, y);
    }
  }
}

}  // namespace zelk
