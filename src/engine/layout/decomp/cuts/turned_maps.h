// Quarter turns of cell maps, so that vertical text can be treated as horizontal. Each undoes the other.
#pragma once

#include "engine/layout/records/cell_map.h"

namespace zelk {

// Cell (x, y) goes to (y, width - 1 - x).
template <class T>
CellGrid<T> rotate_cell_map_left(const CellGrid<T>& map) {
  CellGrid<T> turned(map.size().transposed(), map.origin());
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) turned.put(y, map.width() - 1 - x, map.at(x, y));
  }
  return turned;
}

// Cell (x, y) goes to (height - 1 - y, x).
template <class T>
CellGrid<T> rotate_cell_map_right(const CellGrid<T>& map) {
  CellGrid<T> turned(map.size().transposed(), map.origin());
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) turned.put(map.height() - 1 - y, x, map.at(x, y));
  }
  return turned;
}

}  // namespace zelk
