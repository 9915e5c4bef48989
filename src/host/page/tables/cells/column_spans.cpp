#include "host/page/tables/cells/column_spans.h"

#include <algorithm>
#include <cstdlib>

#include "host/page/tables/cells/text_grid.h"

namespace zelk {

std::vector<ColumnExtent> column_extents(std::span<const Pieces> lines, std::span<const int> gutters,
                                         const tagRECT& area) {
  std::vector<ColumnExtent> extents(gutters.size() + 1, {area.right, area.left});
  for (const Pieces& line : lines) {
    for (const TextPiece* piece : line) {
      if (crosses_gutter(*piece, gutters)) continue;
      ColumnExtent& extent = extents[column_of(*piece, gutters)];
      extent = {std::min(extent.left, piece->box.left), std::max(extent.right, piece->box.right)};
    }
  }
  return extents;
}

std::pair<int, int> centred_span(const tagRECT& text, int size, std::span<const ColumnExtent> columns,
                                 std::pair<int, int> own, std::pair<int, int> free) {
  constexpr int farthest_off = 2;  // in sizes, as figures may be set to the right of their columns
  std::pair widest = own;
  for (int first = free.first; first <= own.first; ++first) {
    for (int last = own.second; last <= free.second; ++last) {
      const int centre = (columns[first].left + columns[last].right) / 2;
      if (std::abs(centre - text.centre_x()) <= farthest_off * size && last - first > widest.second - widest.first)
        widest = {first, last};
    }
  }
  return widest;
}

}  // namespace zelk
