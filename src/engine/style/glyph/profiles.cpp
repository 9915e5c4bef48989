// Builds a glyph's side profiles, run counts and ink profile.

#include "engine/style/glyph/profiles.h"

#include <bit>
#include <functional>
#include <numeric>

namespace zelk::style {
namespace {

// Turns each row of a bitmap into a small number: the gap between a side and the ink, the ink runs
// crossed, or the ink held. Gaps are smoothed before polylines are fitted, ink amounts are fitted
// as they are, and run counts are summed up in a histogram instead. Each measure fills its own
// member from the bitmap alone, so their order is free. The signature and the thinness test read
// finished results: the first needs the counts, the second the ink values and their fine polyline.
constexpr int max_signature_digits = 5;
constexpr int count_fit_tolerance = 10;  // in 128ths of a step of the scale

template <class Measure>
void fill_profile(Profile& profile, const GlyphBitmap& glyph, Measure measure_row) {
  profile.length = glyph.rows;
  profile.span = glyph.width;
  // Clears the rows past the glyph's end too. The polylines keep their old shape until the next
  // fit.
  profile.values = {};
  for (int y = 0; y < glyph.rows; ++y) profile.values[y] = static_cast<std::int8_t>(measure_row(y));
}

// Levels the values that stand out from both neighbours by a pixel: upwards for `sense` 1, downwards for -1.
void level_single_steps(std::span<std::int8_t> values, int sense) {
  for (int i = 1, before = values[0]; i + 1 < std::ssize(values); ++i) {
    const int value = values[i], after = values[i + 1];
    const int over_before = sense * (value - before), over_after = sense * (value - after);
    // Admits differences of 1 and 1, or 1 and 2: 5, 6, 4 becomes 5, 5, 4, but 5, 7, 5 stays.
    if (over_before > 0 && over_after > 0 && over_before + over_after <= 3)
      values[i] = static_cast<std::int8_t>(value - sense);
    // The value before levelling, so that one change does not set off the next.
    before = value;
  }
}

int bridged_runs(ConstBitRow row, int left, int width) {
  std::array<std::uint8_t, 8> bytes;
  bits_copy_to_row(bytes.data(), row, left, width, static_cast<int>(bytes.size()));
  std::uint64_t pixels = 0;
  for (const std::uint8_t byte : bytes) pixels = pixels << 8 | byte;
  // Sets a pixel whose two neighbours are ink, then counts the pixels that start a run: 1011001
  // becomes 1111001, which has 2 runs.
  pixels |= (pixels << 1) & (pixels >> 1);
  return std::popcount(pixels & ~(pixels >> 1));
}

}  // namespace

SignedBytes RunCounts::between(int first, int end) const {
  // A range that is reversed or lies outside the rows comes out empty: of 20 rows, 15 to 30 gives
  // the last 5, and 25 to 30 none.
  first = std::clamp(first, 0, rows);
  return SignedBytes(counts).subspan(first, std::clamp(end, first, rows) - first);
}

void profile_left(MeasuredGlyph& glyph) {
  const GlyphBitmap& bitmap = glyph.bitmap;
  fill_profile(glyph.left, bitmap, [&](int y) { return bits_find_black_fwd(bitmap.row(y), 0, bitmap.width); });
}

void profile_right(MeasuredGlyph& glyph) {
  const GlyphBitmap& bitmap = glyph.bitmap;
  const int last = bitmap.width - 1;
  // In a width of 20, ink that ends at column 16 gives 19 - 16 = 3. The limit of -1 makes a row
  // without ink 20, the span.
  fill_profile(glyph.right, bitmap, [&](int y) { return last - bits_find_black_back(bitmap.row(y), last, -1); });
}

void profile_smooth(std::span<std::int8_t> values) {
  if (values.size() < 3) return;
  // Dips go first: 5, 4, 5, 4, 5 becomes all 5, while spikes first would leave 5, 4, 4, 4, 5.
  level_single_steps(values, -1);
  level_single_steps(values, 1);
}

void profile_build(MeasuredGlyph& glyph, GlyphSide side) {
  side == GlyphSide::left ? profile_left(glyph) : profile_right(glyph);
  EdgeProfile& profile = side == GlyphSide::left ? glyph.left : glyph.right;
  profile_smooth(std::span(profile.values).first(profile.length));
  poly_fit_fine(profile);
  // Needs the fine polyline, as does the coarse fit.
  poly_derive(profile);
  poly_fit_coarse(profile);
}

void profile_build_both(MeasuredGlyph& glyph) {
  profile_build(glyph, GlyphSide::left);
  profile_build(glyph, GlyphSide::right);
}

RunCounts rect_crossings(const GlyphBitmap& glyph, GlyphRect rect) {
  RunCounts runs;
  runs.rows = rect.bottom - rect.top + 1;
  for (int y = 0; y < runs.rows; ++y)
    runs.counts[y] =
        static_cast<std::int8_t>(bridged_runs(glyph.row(rect.top + y), rect.left, rect.right - rect.left + 1));
  sb_fill_singletons(std::span(runs.counts).first(runs.rows));
  // Assigns only the histogram part; the rows and counts stay.
  static_cast<ClassHistogram<5>&>(runs) = histogram_percent<5>(runs.from(0));
  return runs;
}

void glyph_crossings(MeasuredGlyph& glyph) {
  glyph.runs = rect_crossings(glyph.bitmap, {0, 0, glyph.bitmap.rows - 1, glyph.bitmap.width - 1});
}

void glyph_row_ink(MeasuredGlyph& glyph) {
  fill_profile(glyph.ink, glyph.bitmap, [&](int y) { return glyph.bitmap.ink_in_row(y); });
  poly_fit_fine(glyph.ink);
}

void glyph_measure(MeasuredGlyph& glyph) {
  profile_build_both(glyph);
  glyph_crossings(glyph);
  glyph_row_ink(glyph);
}

int run_signature(const RunCounts& runs, int min_rows) {
  int signature = 0, taken = 0, last_taken = 0;
  for (int y = 0, lasted = 0; y < runs.rows; ++y) {
    lasted = y > 0 && runs.counts[y] == runs.counts[y - 1] ? lasted + 1 : 0;
    // Equal to, not at least, so that a long stretch is taken just once.
    if (min_rows > 0 && lasted != min_rows) continue;
    if (++taken > max_signature_digits) return -1;
    // A 0 in front would vanish from the number, and would look like a repeat of the initial
    // `last_taken`.
    const int digit = runs.counts[y] == 0 ? 7 : runs.counts[y];
    // A digit that repeats after a skipped stretch is not written again, yet it counts towards the
    // five.
    if (digit != last_taken) signature = signature * 8 + digit;
    last_taken = digit;
  }
  return signature;
}

int row_ink_from_counts(InkProfile& profile, SignedWords counts) {
  profile = {};
  profile.length = static_cast<int>(counts.size());
  profile.span = max_glyph_size;
  std::ranges::transform(counts, profile.values.begin(), [](std::int16_t count) {
    // Reads a negative word as a count above 32767: -1 is 65535.
    return static_cast<std::int8_t>(log_scale16(static_cast<std::uint16_t>(count)));
  });
  poly_fit(profile, count_fit_tolerance);
  return std::accumulate(profile.values.begin(), profile.values.end(), 0);
}

bool row_ink_thin(const InkProfile& ink, RowRange stem, RowRange serif, Thinness thinness) {
  const Polyline& line = ink.fine;
  const bool at_top = serif.first == 0;
  const int from = at_top ? 0 : prof_first_ge(line, serif.first);
  const int to = at_top ? prof_last_le(line, serif.last) : line.last;
  const int first = std::max(stem.first, 0), last = std::min(stem.last, ink.length - 1);
  // Also keeps the mean below from dividing by zero rows.
  if (from < 0 || to < 0 || first > last) return false;

  const SignedBytes rows = SignedBytes(ink.values).subspan(first, last - first + 1);
  const int mean = round_div(std::accumulate(rows.begin(), rows.end(), 0), static_cast<int>(rows.size()));
  const int fullest = sb_argmax_first(line.height, from, to);
  const int peak = line.height[fullest];

  constexpr int max_sharp_turn = -80;  // in degrees
  // An even stem shows a serif by less, but only one that lies at the very end or stands out sharply.
  const bool even = std::ranges::adjacent_find(rows, std::not_equal_to()) == rows.end();
  if (even && fullest != (at_top ? 0 : line.last) && line.turn[fullest] > max_sharp_turn) return false;
  // A mean of 6 against a peak of 8 passes here if even or lenient, and at 75 percent then fails
  // only the strict limit.
  if (peak - mean <= (even || thinness == Thinness::lenient ? 1 : 2)) return false;
  // In percent of the serif's ink.
  return percent_of(mean, peak) < (thinness == Thinness::strict ? 75 : 82);
}

}  // namespace zelk::style
