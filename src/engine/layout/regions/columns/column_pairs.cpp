/*
 * Compares pieces by their boxes, where a negative overlap is the size of the gap, and merges by
 * adding one piece's box and sums to the other.
 */
#include "engine/layout/regions/columns/column_pairs.h"

#include "host/base/arithmetic.h"

namespace zelk {

bool lies_between(const I2BOX& box, const COLUMN& a, const COLUMN& b) {
  return box.overlaps(a.box | b.box) && !box.overlaps(a.box) && !box.overlaps(b.box);
}

bool rule_between_columns(std::span<const I2BOX> rules, const COLUMN& a, const COLUMN& b) {
  // Across a gap taller than the smaller line height, any rule in between separates. Closer pieces
  // need a wide one: for widths of 200 and 300, more than 400.
  const bool far_apart = -a.box.v_overlap(b.box) > smaller_line_height(a, b);
  return std::ranges::any_of(rules, [&](const I2BOX& rule) {
    return lies_between(rule, a, b) && (far_apart || rule.width() > 2 * narrower_width(a, b));
  });
}

bool columns_are_table_twins(const COLUMN& a, const COLUMN& b) {
  constexpr int widths_per_gap = 8;
  constexpr double twin_width_ratio = 1.01;
  const int gap = -a.box.h_overlap(b.box);
  return gap > 0 && gap <= a.box.width() / widths_per_gap && std::min(a.line_num, b.line_num) > min_column_lines &&
         a.box.v_overlap(b.box) >= std::min(a.box.height(), b.box.height()) / 2 &&
         approximately_equal(a.box.width(), b.box.width(), twin_width_ratio);
}

void take_in(COLUMN& column, const COLUMN& piece) {
  column.box |= piece.box;
  column.summed_height += piece.summed_height;
  column.area += piece.area;
}

void take_in_lines(COLUMN& column, const COLUMN& piece) {
  // Computed before the line count and box change, as it needs the old ones. Three lines with gaps
  // of 10 and two with 12, lying 20 apart, give 20 + 12 + 20 = 52, and over 4 gaps a mean of 13.
  const int gaps = column.line_gap * (column.line_num - 1) + piece.line_gap * (piece.line_num - 1) +
                   std::max(0, -column.box.v_overlap(piece.box));
  column.line_num += piece.line_num;
  column.line_gap = gaps / std::max(column.line_num - 1, 1);
  take_in(column, piece);
}

}  // namespace zelk
