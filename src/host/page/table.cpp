// A table's cells, and the boundaries that follow from them.
#include "host/page/table.h"

#include <algorithm>
#include <tuple>

namespace zelk {
namespace {

bool continues(const Splitter& first, const Splitter& next) {
  return first.position == next.position && first.end >= next.start && first.style == next.style;
}

// Takes the far side of every cell, and drops those that are the table's own edge.
std::vector<Splitter> inner_boundaries(std::vector<Splitter> sides) {
  std::ranges::sort(sides, {}, [](const Splitter& side) { return std::tuple(side.position, side.start); });
  std::vector<Splitter> joined;
  for (const Splitter& side : sides) {
    if (side.position == sides.back().position) break;
    if (!joined.empty() && continues(joined.back(), side)) {
      joined.back().end = side.end;
    } else {
      joined.push_back(side);
    }
  }
  return joined;
}

}  // namespace

CTable::CTable(std::vector<CELL_INFO> cells) : cells_(std::move(cells)) { Sort(); }

Colour CTable::GetCellColor(int cell) const {
  return cell >= 0 && cell < GetCellNumber() ? cells_[cell].fill : no_colour;
}

int CTable::cell_at(int x, int y) const {
  const auto found =
      std::ranges::find_if(cells_, [&](const CELL_INFO& cell) { return cell.rect.contains_pixel(x, y); });
  return found == cells_.end() ? -1 : static_cast<int>(found - cells_.begin());
}

std::vector<Splitter> CTable::horizontal_splitters() const {
  std::vector<Splitter> sides;
  for (const CELL_INFO& cell : cells_) {
    sides.push_back({cell.rect.bottom, cell.rect.left, cell.rect.right, cell.bottom.style});
  }
  return inner_boundaries(std::move(sides));
}

std::vector<Splitter> CTable::vertical_splitters() const {
  std::vector<Splitter> sides;
  for (const CELL_INFO& cell : cells_) {
    sides.push_back({cell.rect.right, cell.rect.top, cell.rect.bottom, cell.right.style});
  }
  return inner_boundaries(std::move(sides));
}

void CTable::Sort() {
  std::ranges::stable_sort(cells_, {}, [](const CELL_INFO& cell) { return std::tuple(cell.rect.top, cell.rect.left); });
}

void CTable::move_cells(int dx, int dy) {
  for (CELL_INFO& cell : cells_) cell.rect = cell.rect.moved(dx, dy);
}

}  // namespace zelk
