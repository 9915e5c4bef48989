// Text that stands over several columns of a table.
#pragma once

#include <span>
#include <utility>
#include <vector>

#include "host/page/tables/unruled/text_pieces.h"

namespace zelk {

// How far the text of a column reaches to either side.
struct ColumnExtent {
  int left = 0;
  int right = 0;

  int centre() const { return (left + right) / 2; }
};

// Text that crosses a gutter counts for none of its columns.
std::vector<ColumnExtent> column_extents(std::span<const Pieces> lines, std::span<const int> gutters,
                                         const tagRECT& area);

// The first and last of the most columns that the text is centred over: all of `own`, and none beyond `free`.
std::pair<int, int> centred_span(const tagRECT& text, int size, std::span<const ColumnExtent> columns,
                                 std::pair<int, int> own, std::pair<int, int> free);

}  // namespace zelk
