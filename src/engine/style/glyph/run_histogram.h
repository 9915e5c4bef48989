// Judges an area by the lengths of its horizontal ink runs. In text most of them cross a stem, so their histogram peaks
// at a stem's width. Lengths are held against the page's resolution `dpi`.
#pragma once

#include <array>
#include <span>

#include "engine/style/glyph/bit_rows.h"
#include "engine/style/glyph/glyph_bitmap.h"

namespace zelk::style {

// Bin k counts the runs of k + 1 pixels, and the last bin all longer ones too.
using RunHistogram = std::array<int, 64>;

inline void run_histogram_clear(RunHistogram& histogram) { histogram = {}; }
// Adds the runs of a row between two columns. One that reaches column `to` has no known length, and is left out.
void row_run_histogram(ConstBitRow row, int from, int to, RunHistogram& histogram);

struct RunSummary {
  int peak = 0;             // the commonest length; 0 without any run
  int short_share = 0;      // the percentage of runs of up to 7 pixels
  bool enough_ink = false;  // to go by
};
RunSummary run_histogram_summary(const RunHistogram& histogram, int dpi);

// Whether the histogram has one to four peaks, and they lie where the strokes of text put them. `short_share` is that
// of the summary. The second form allows for heavier type.
bool run_histogram_peaks(const RunHistogram& histogram, int short_share, int dpi);
bool run_histogram_peaks2(const RunHistogram& histogram, int short_share, int dpi);

int box_area_sum(std::span<const GlyphRect> boxes);

}  // namespace zelk::style
