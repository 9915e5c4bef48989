// From pieces of text to the rows, columns and cells that they stand in.
#pragma once

#include <span>
#include <vector>

#include "host/page/tables/text_pieces.h"

namespace zelk {

// Pieces on one baseline, from left to right.
using PieceLine = Pieces;

// From the top down.
std::vector<PieceLine> lines_of(Pieces pieces);

// The x of each strip of white that runs between the pieces of most lines, from left to right. A heading or a long
// entry may reach across one.
std::vector<int> find_gutters(std::span<const PieceLine> lines);

bool crosses_gutter(const TextPiece& piece, std::span<const int> gutters);
// The number of gutters to the left of the piece.
int column_of(const TextPiece& piece, std::span<const int> gutters);

// "Other income / and gains" is one entry of two lines, and the figures of its row may stand half way between them.
// Lines of two texts that are set half a line apart throughout are no such rows.
bool stands_beside_wrap(std::span<const PieceLine> lines, std::size_t index);

// The y of each horizontal rule within `area` that runs across most of it.
std::vector<int> row_rules_in(const tagRECT& area, std::span<const RLINE> rules);

// The y of each boundary between two rows. A line that only goes on with the cells above it begins no row.
std::vector<int> find_row_breaks(std::span<const PieceLine> lines, std::span<const int> gutters,
                                 std::span<const int> row_rules);

// Two amounts above each other, each with something beside it, are two rows. Text that merely wraps is not.
bool holds_several_rows(std::span<const PieceLine> lines, std::span<const int> gutters);

// Cells that tile `area`, in page coordinates. A cell spans the gutters that its text crosses.
std::vector<CELL_INFO> cells_between(std::span<const PieceLine> lines, const tagRECT& area,
                                     std::span<const int> gutters, std::span<const int> row_breaks);
// The same with the gutters and rows that the lines show.
std::vector<CELL_INFO> cells_around(std::span<const PieceLine> lines, const tagRECT& area,
                                    std::span<const RLINE> rules);

// Cuts those rows of a ruled table into several in which the lines of text are rows of their own, as where only the
// columns and the heading are ruled. Cells and pieces are in page coordinates.
std::vector<CELL_INFO> split_tall_cells(std::vector<CELL_INFO> cells, const Pieces& pieces);

}  // namespace zelk
