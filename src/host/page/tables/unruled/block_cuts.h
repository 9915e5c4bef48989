// Where a stack of lines holds more than one table, or text beside one.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "host/page/tables/unruled/table_blocks.h"

namespace zelk {

// What begins to the left of the cut, or else to its right.
TableBlock side_of(const TableBlock& block, int cut, bool left);

// Where a price list, an index, a glossary or a list of facts goes on in further columns of the same make.
std::vector<int> folds_of(const TableBlock& block);

// The lists between the folds, one after the other. Those above a heading over all of them, or above level headings
// over each, come first.
std::vector<TableBlock> lists_of(const TableBlock& block, std::span<const int> folds);

// A table often stands beside the text of another column, whose lines meet its rows only by chance: now a little above
// them, now below. The rows of one table all keep the same step. Answers the gutter between two such columns.
std::optional<int> unrelated_columns(const TableBlock& block, std::span<const int> gutters);

// The sums of an invoice may stand in two groups beside each other, of which few lines meet. Answers the gutter between
// them. Items hardly meet their prices either where those stand a line lower. But such items have nothing else beside
// them, or some do have their price there.
std::optional<int> gutter_between_tables(const TableBlock& table, std::span<const int> gutters);

// A heading of the article may stand on a line with one of the labels in the box beside it, and so may the last lines
// of two addresses.
std::optional<int> edge_of_labelled_box(const TableBlock& stack, std::span<const int> gutters);

// A list and the text on either side of it may have one line pitch: "3 tbsp sugar" and "committee met again in the
// spring". Unlike that of a table, the text runs on from entry to entry. Answers the gutter between them.
std::optional<int> edge_of_running_text(const TableBlock& stack, std::span<const int> gutters);

// The telephone and the address of a firm stand beside its name at the foot of a letter, and beside the number and the
// date in the head of an invoice. Answers a gutter next to such a column.
std::optional<int> edge_of_contact_details(const TableBlock& stack, std::span<const int> gutters);

// A caption and a heading in the next column of a newsletter may stand level with two rows. They are few, and flush
// with the text of their column. Answers the gutter before them.
std::optional<int> edge_of_next_column(const TableBlock& stack, std::span<const int> gutters, const Pieces& prose);

// The widest white between two lines, if it is wider than most.
std::optional<std::size_t> widest_break(const TableBlock& stack);

// Facts close above a table may run across its gutters, so that the entries of each row seem to share a column. Answers
// the first such row.
std::optional<std::size_t> end_of_facts(const TableBlock& stack, std::span<const int> gutters);

// The address beside an invoice's number and date would lie within a table of these and of the wider items below, and
// be torn up into its cells. Answers the line that would take it in.
std::optional<std::size_t> line_around_prose(const TableBlock& stack, const Pieces& prose);

// The country below such an address, or a note, may stand level with the last labels and values. Answers the table
// without it, or nothing if what begins with the first of these lines is no part of the table above.
TableBlock without_text_beside(const TableBlock& stack, std::size_t first);

}  // namespace zelk
