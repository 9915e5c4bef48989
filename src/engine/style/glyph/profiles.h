// The measures of a glyph, row by row: how far its ink lies from either side, how many strokes the row crosses, and
// how much ink it holds. Measuring the transposed glyph gives the same for the columns.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <span>

#include "engine/style/glyph/glyph_bitmap.h"
#include "engine/style/glyph/profile_fit.h"
#include "engine/style/support/arithmetic.h"
#include "engine/style/support/array_search.h"

namespace zelk::style {

// For each small value, in percent of all entries: how many have it, and where they lie on average. The last class
// also takes the larger values.
template <int Classes>
struct ClassHistogram {
  std::array<int, Classes> share{};
  std::array<int, Classes> position{};
};

template <int Classes>
ClassHistogram<Classes> histogram_percent(SignedBytes values) {
  const int count = static_cast<int>(values.size());
  std::array<int, Classes> entries{}, index_sums{};
  for (int index = 0; index < count; ++index) {
    const int value = std::clamp<int>(values[index], 0, Classes - 1);
    ++entries[value];
    index_sums[value] += index;
  }
  ClassHistogram<Classes> histogram;
  for (int value = 0; value < Classes; ++value) {
    histogram.share[value] = percent_of(entries[value], count);
    if (entries[value] > 0) histogram.position[value] = percent_of(round_div(index_sums[value], entries[value]), count);
  }
  return histogram;
}

// The ink runs of each row, with gaps of one pixel bridged, and their histogram.
struct RunCounts : ClassHistogram<5> {
  int rows = 0;
  std::array<std::int8_t, max_glyph_size> counts{};

  // The counts of the rows from `first` up to `end`, as far as there are such rows.
  SignedBytes between(int first, int end) const;
  SignedBytes from(int first) const { return between(first, rows); }
};

// The bitmap has at most 64 rows and columns. Each measure is there once the function that builds it has run.
struct MeasuredGlyph {
  GlyphBitmap bitmap;
  EdgeProfile left{};
  EdgeProfile right{};
  RunCounts runs{};
  InkProfile ink{};
};

enum class GlyphSide { left, right };

// The bare values.
void profile_left(MeasuredGlyph& glyph);
void profile_right(MeasuredGlyph& glyph);
// Levels dips and spikes of one pixel.
void profile_smooth(std::span<std::int8_t> values);
// Smoothed values and all four polylines.
void profile_build(MeasuredGlyph& glyph, GlyphSide side);
void profile_build_both(MeasuredGlyph& glyph);

RunCounts rect_crossings(const GlyphBitmap& glyph, GlyphRect rect);
void glyph_crossings(MeasuredGlyph& glyph);
void glyph_row_ink(MeasuredGlyph& glyph);
// All of the above.
void glyph_measure(MeasuredGlyph& glyph);

// The run counts from the top as octal digits, without repeats: an "o" is 0121. A count is taken when it lasts more
// than `min_rows` rows, and 0 is written as 7. Gives -1 when more than five are taken.
int run_signature(const RunCounts& runs, int min_rows);

// Makes a histogram of at most 64 bins into a profile on a logarithmic scale. Returns the sum of its values.
int row_ink_from_counts(InkProfile& profile, SignedWords counts);

// Inclusive.
struct RowRange {
  int first = 0;
  int last = 0;
};
enum class Thinness { lenient, normal, strict };
// The `stem` rows hold clearly less ink than the fullest of the `serif` rows, which start at the top or else reach to
// the bottom. Rows outside the glyph are left out.
bool row_ink_thin(const InkProfile& ink, RowRange stem, RowRange serif, Thinness thinness);

}  // namespace zelk::style
