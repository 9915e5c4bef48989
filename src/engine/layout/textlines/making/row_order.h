// The reading order of the lines of one region, judged by their straight fits.
#pragma once

#include <optional>

#include "engine/geometry/region/text_line.h"
#include "host/base/threshold.h"

namespace zelk {

// Lines that share this much of their height stand in one row.
inline DOUBLE_THRESHOLD makeline_row_overlap{"makeline_row_overlap", 0.4};
inline DOUBLE_THRESHOLD makeline_strong_overlap{"makeline_strong_overlap", 0.7};

// Rows from top to bottom, and the lines of a row from left to right. Lines that have been fitted one by one need the
// skew of their region.
void sort_textlines_into_rows(TEXT_LINE_LIST& lines, std::optional<double> skew = {});

// For TEXT_LINE_LIST::sort. The second is a simpler row order, and no strict weak one.
bool compare_lines_by_left(const TEXT_LINE& a, const TEXT_LINE& b);
bool compare_lines_by_rows(const TEXT_LINE& a, const TEXT_LINE& b);

}  // namespace zelk
