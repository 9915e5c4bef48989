// Finds, measures and orders the lines within a region. `skew` is the slope of the page.
#pragma once

#include <vector>

#include "engine/layout/records/region_record.h"
#include "host/base/threshold.h"

namespace zelk {

// Distances between baselines within this ratio are one spacing.
inline DOUBLE_THRESHOLD regntidy_spacing_ratio{"regntidy_spacing_ratio", 1.2};

// The word that stands for the sizes of a line or region; all zero when it has none.
const BK_WORD& main_heights(const BK_WORD_LIST& height_words);
inline const BK_WORD& main_heights(const TEXT_LINE& line) { return main_heights(bk_line(line)->height_words); }

// Two baselines where the lines face each other, or in the middle of their common columns, with the skew taken out.
struct BaselinePair {
  double first = 0;
  double second = 0;

  double distance() const { return second - first; }
};
BaselinePair line_pair_baselines(const TEXT_LINE& first, const TEXT_LINE& second, double skew);

struct LineBelow {
  TEXT_LINE* line = nullptr;
  double gap = 0;  // Between the baselines.

  explicit operator bool() const { return line != nullptr; }
};
enum class LineSearch { nearest, overlapping };

// Among the lines that follow, one in the next row: of like size if there is one, else a smaller one.
LineBelow find_line_below(LineSearch search, TEXT_LINE& line, double skew);
// The nearest, unless it is off to a side and an overlapping line follows within less than two rows.
LineBelow find_best_line_below(TEXT_LINE& line, double skew);

// The highest of the lines whose bands the clump covers. Null when there is none, or the clump lies beyond its end.
TEXT_LINE* find_textline_for_clump(const CLUMP& clump, TEXT_LINE_LIST& lines);

// No other line shares both rows and columns with it.
bool line_overlaps_none(const BK_LINE& line, const TEXT_LINE_LIST& lines);

std::vector<I2BOX> line_boxes(const POLY_REGN& region);

// By the top of the box, then from left to right.
void sort_region_lines(TEXT_LINE_LIST& lines);
// If any lines share rows, replaces all by slabs: one for each stretch of rows, as wide as the lines in it.
void slice_overlapping_lines(POLY_REGN& region);

// At least `min_count` clumps, and at least half of all, look like characters: by their reading, or by their shape.
bool is_text_like_region(const POLY_REGN& region, int min_count, bool by_perimeter);
// A name on a map or the word in a field of a diagram, even if it is short. At least a third of its clumps, which may
// or may not hang on lines yet, are surely read as characters that no scrap of a drawing looks like.
bool reads_as_label(const POLY_REGN& region);
// Mostly digits and their punctuation, by the first choices of its clumps.
bool reads_as_numbers(const POLY_REGN& region);
// The boxes of the line's words, roughly: its clumps without the specks, parted at gaps of a fifth of its height.
std::vector<I2BOX> clump_runs(const BK_LINE& line);
inline bool has_word_size(const I2BOX& run, int dpi) { return run.width() > dpi / 60 && run.height() > dpi / 30; }
// Too compact for a character of a script that is judged by shape.
inline bool is_blob(const CLUMP& clump) { return clump.evaluate_perimeter_metric() < 2; }

}  // namespace zelk
