// Groups segments of text lines into columns, by cutting the set at gutters and at horizontal breaks in turn until
// neither divides it.
#pragma once

#include <span>

#include "engine/run/parse_flags.h"
#include "host/base/column.h"

namespace zelk {

struct ColumnCutting {
  int dpi = 0;
  bool fixed_pitch = false;  // Most of the page is; its spaces line up and look like gutters.
  bool textual_pdf = false;
  ParseFlags flags{};
  // Of the text regions that overlap others, by ascending bottom. A column ends where one of them does.
  std::span<const I2BOX> overlap_boxes{};
};

// Appends the columns. The segments must be sorted by their tops; they are reordered and may be overwritten.
void cut_segments_into_columns(COLUMN_LIST& columns, std::span<COLUMN> segments, const ColumnCutting& page);

// Looks for a gutter that a single segment bridges, and overwrites that segment with its neighbour. The segments must
// be sorted by their left edges. Answers how many lie left of the gutter; 0 when there is none.
int find_hidden_gutter(std::span<COLUMN> segments, int rows, int dpi);

inline bool compare_box_top(const COLUMN& a, const COLUMN& b) { return a.box.top < b.box.top; }
inline bool compare_record_left(const COLUMN& a, const COLUMN& b) { return a.box.left < b.box.left; }

}  // namespace zelk
