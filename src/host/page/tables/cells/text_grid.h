// From pieces of text to the rows, columns and cells that they stand in.
#pragma once

#include <span>
#include <vector>

#include "host/page/tables/unruled/text_pieces.h"

namespace zelk {

// Pieces on one baseline, from left to right.
using PieceLine = Pieces;

// From the top down.
std::vector<PieceLine> lines_of(Pieces pieces);
// "Other income / and gains" is one entry, whose figures may stand half way between its two lines. Here all that is one
// line.
std::vector<PieceLine> table_lines_of(Pieces pieces);

// The x of each strip of white that runs between the pieces of most lines, from left to right. A heading or a long
// entry may reach across one.
std::vector<int> find_gutters(std::span<const PieceLine> lines);

bool crosses_gutter(const TextPiece& piece, std::span<const int> gutters);
// The number of gutters to the left of the piece.
int column_of(const TextPiece& piece, std::span<const int> gutters);
// Whether two neighbours in the line stand in one column.
bool has_shared_column(const PieceLine& line, std::span<const int> gutters);

// All edges from the first to the last, in order. Inner ones beyond either are left out.
std::vector<int> with_edges(int first, std::vector<int> inner, int last);

// Cells that tile `area`, in page coordinates. A cell spans the gutters that its text crosses.
std::vector<CELL_INFO> cells_between(std::span<const PieceLine> lines, const tagRECT& area,
                                     std::span<const int> gutters, std::span<const int> row_breaks);
// The same with the gutters and rows that the lines show.
std::vector<CELL_INFO> cells_around(std::span<const PieceLine> lines, const tagRECT& area,
                                    std::span<const RLINE> rules);

}  // namespace zelk
