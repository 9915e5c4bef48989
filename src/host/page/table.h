// The grid of a table zone. All coordinates are relative to the zone's top left corner.
#pragma once

#include <span>
#include <vector>

#include "host/page/cell.h"

namespace zelk {

// A stretch of the boundary between two rows or two columns.
struct Splitter {
  int position = 0;  // y between rows, x between columns
  int start = 0;
  int end = 0;
  LineStyle style = LineStyle::none;
  bool operator==(const Splitter&) const = default;
};

// Cells tile the table; one may span several rows or columns.
class CTable {
 public:
  CTable() = default;
  explicit CTable(std::vector<CELL_INFO> cells);

  std::span<const CELL_INFO> cells() const { return cells_; }
  int GetCellNumber() const { return static_cast<int>(cells_.size()); }
  const CELL_INFO& GetCellInfo(int cell) const { return cells_.at(cell); }
  // no_colour for a cell that the table does not have.
  Colour GetCellColor(int cell) const;
  void SetCellColor(int cell, Colour colour) { cells_.at(cell).fill = colour; }
  // The cell that holds the point, or -1.
  int cell_at(int x, int y) const;

  // The inner boundaries, in ascending order; stretches of one style that touch are joined.
  std::vector<Splitter> horizontal_splitters() const;
  std::vector<Splitter> vertical_splitters() const;

  // Puts the cells in reading order, row by row. A new table is in that order.
  void Sort();
  void move_cells(int dx, int dy);

 private:
  std::vector<CELL_INFO> cells_;
};

}  // namespace zelk
