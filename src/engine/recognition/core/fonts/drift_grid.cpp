// Sizes the drift grid and fills its thinly measured cells from their surroundings.

#include "engine/recognition/core/fonts/drift_grid.h"

#include <algorithm>

namespace zelk {
namespace {

// Divides the page into square cells and keeps in each the mean drift of its words. cell_at
// returns a reference, through which a caller can read the drift and add a word to it. As long as
// a cell has fewer than three words, each request works out its drift anew from the cell itself
// and the rings around it.
constexpr int cell_size = 150;
constexpr int enough_words = 3;

}  // namespace

DRIFT_GRID::DRIFT_GRID(const POLY_BASE_ILIST& regions) {
  for (const POLY_BASE& region : regions) {
    columns_ = std::max(columns_, region.box.right / cell_size + 1);
    rows_ = std::max(rows_, region.box.bottom / cell_size + 1);
  }
  cells_.resize(columns_ * rows_);
}

DRIFT_GRID::Cell& DRIFT_GRID::cell_at(I2COORD point) {
  // Points beyond the grid use the nearest edge cell.
  const int column = std::clamp(point.x / cell_size, 0, columns_ - 1);
  const int row = std::clamp(point.y / cell_size, 0, rows_ - 1);
  Cell& cell = cells_[row * columns_ + column];
  if (cell.words >= enough_words) return cell;

  double sum = 0;
  int words = 0;
  const auto gather = [&](int x, int y) {
    if (x < 0 || x >= columns_ || y < 0 || y >= rows_) return;
    const Cell& source = cells_[y * columns_ + x];
    sum += source.words * double{source.drift};
    words += source.words;
  };
  gather(column, row);
  const int reach = std::max({row, rows_ - row, column, columns_ - column});
  for (int ring = 1; ring < reach && words < enough_words; ++ring) {
    // Each step takes one cell from each side of the ring. Stopping before `ring` keeps corners
    // from counting twice: ring 1 has 8 cells.
    for (int along = -ring; along < ring; ++along) {
      gather(column + along, row - ring);
      gather(column + ring, row + along);
      gather(column - along, row + ring);
      gather(column - ring, row - along);
    }
  }
  cell.drift = words > 0 ? static_cast<float>(sum / words) : 0;
  // An empty cell counts its borrowed mean as one word, so 0.2 borrowed and 0.4 added give 0.3.
  // Without this the next add would discard what was borrowed.
  if (words >= enough_words) cell.words = std::max(cell.words, 1);
  return cell;
}

}  // namespace zelk
