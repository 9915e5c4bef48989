// How two pieces of columns lie to each other, and how one takes in another.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <span>

#include "host/base/column.h"

namespace zelk {

inline constexpr double min_column_inches = 0.66;
inline constexpr int min_column_lines = 4;
inline constexpr int few_lines = 3;

inline int narrower_width(const COLUMN& a, const COLUMN& b) { return std::min(a.box.width(), b.box.width()); }
inline int smaller_line_height(const COLUMN& a, const COLUMN& b) { return std::min(a.line_height, b.line_height); }
inline int left_offset(const COLUMN& a, const COLUMN& b) { return std::abs(a.box.left - b.box.left); }
inline int right_offset(const COLUMN& a, const COLUMN& b) { return std::abs(a.box.right - b.box.right); }

// True when the box touches neither, but the box round both.
bool lies_between(const I2BOX& box, const COLUMN& a, const COLUMN& b);
bool rule_between_columns(std::span<const I2BOX> rules, const COLUMN& a, const COLUMN& b);
// Two long columns of one width, close beside each other.
bool columns_are_table_twins(const COLUMN& a, const COLUMN& b);

// The lines of the piece are not counted.
void take_in(COLUMN& column, const COLUMN& piece);
// The lines of the piece come on top of the column's own.
void take_in_lines(COLUMN& column, const COLUMN& piece);

}  // namespace zelk
