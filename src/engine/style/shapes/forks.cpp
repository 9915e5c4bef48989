// Serifs of the letters whose arms open upwards: "W", "w", "Y" and "y". Serifs that have run together close the gaps
// between the arms, so a glyph that shows its gaps only once its top is cut off has serifs.

#include <algorithm>
#include <cstdlib>

#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/shape_features.h"

namespace zelk::style {
namespace {

EdgeProfile top_profile_of(const GlyphBitmap& transposed) {
  MeasuredGlyph glyph{transposed};
  profile_build(glyph, GlyphSide::left);
  return glyph.left;
}

EdgeProfile top_profile_from_row(const LetterShapeContext& shape, int row) {
  return top_profile_of(glyph_crop(shape.transposed.bitmap, {0, row, shape.width() - 1, shape.rows() - 1}));
}

// The row below which the ink thins abruptly, if it does so right at the top.
std::optional<int> underside_of_serifs(const LetterShapeContext& shape) {
  constexpr int max_ink_slope = -41;  // in degrees; the arms of a letter without serifs thin more slowly, if at all
  const Polyline& ink = shape.row_ink().fine;
  const int segment = ink.direction[0] > 0 ? 1 : 0;
  if (ink.direction[segment] > max_ink_slope || -ink.rise[segment] <= shape.of_width(20)) return std::nullopt;
  return ink.position[segment];
}

bool has_thin_head_serifs(const LetterShapeContext& shape) {
  const auto underside = underside_of_serifs(shape);
  return underside && *underside < shape.of_width(15);
}

// A top profile in which the gaps of a "W" may show: of the glyph below a bar of serifs, or else sheared upright.
std::optional<EdgeProfile> w_refit(const LetterShapeContext& shape) {
  constexpr int max_bar_end = 40;  // in percent of the rows; below a thicker bar too little of the letter is left
  constexpr int min_lean = 12;     // in degrees, of both sides together
  const Polyline& ink = shape.row_ink().fine;
  const Peaks bands = poly_peaks(ink);
  if (!bands.empty() && ink.position[bands[0]] <= shape.of_rows(25) && ink.height[bands[0]] >= shape.of_width(70)) {
    const int below_bar = ink.position[poly_peak_extent(ink, bands[0]).to];
    if (percent_of(below_bar, shape.rows()) > max_bar_end) return std::nullopt;
    return top_profile_from_row(shape, below_bar);
  }

  const int lean = mean_direction(shape.left().fine) + mean_direction(shape.right().fine);
  if (lean < min_lean) return std::nullopt;
  const GlyphBitmap upright = glyph_deslant_64(shape.glyph.bitmap, lean / 2, shape.page);
  if (upright.empty()) return std::nullopt;
  return top_profile_of(glyph_transpose(upright));
}

// The first gap lies too far to the right, or the columns on the right cross two strokes and those on the left one.
bool is_lopsided_for_w(const LetterShapeContext& shape, int first_gap) {
  const Polyline& top = shape.top().fine;
  if (top.position[first_gap] > shape.of_rows(70) && poly_mean_absdir(top, 0, first_gap) > 15) return true;
  const RunCounts& runs = shape.column_runs();  // all in percent of the columns
  return runs.share[2] > 35 && runs.position[2] > 65 && runs.share[1] > 60 && runs.position[1] < 40;
}

enum class Gaps { malformed, hidden, open };

// Whether a top profile has the two gaps of a "W", each so many percent of the height deep.
Gaps gaps_of_w(const EdgeProfile& top, int min_depth) {
  const int rows = top.span;
  const Peaks gaps = poly_peaks(top.depth);
  if (gaps.size() > 3) return Gaps::malformed;
  if (gaps.size() < 2) return Gaps::hidden;

  const auto has_low_rim = [&](int gap) { return top.envelope.height[gap] > percent_part(rows, 15); };
  if (gaps.size() == 2 && std::ranges::any_of(gaps, has_low_rim)) return Gaps::malformed;
  const bool first_is_dent = gaps.size() == 3 && top.depth.height[gaps[0]] <= percent_part(rows, 10);
  const int first = gaps[first_is_dent ? 1 : 0], second = gaps.back();
  if (top.fine.height[first] == rows || top.fine.height[second] == rows) return Gaps::malformed;

  const int first_depth = percent_of(top.depth.height[first], rows);
  const int second_depth = percent_of(top.depth.height[second], rows);
  constexpr int min_difference = -30, max_difference = 50;  // likewise in percent, from the second gap to the first
  const bool open = std::min(first_depth, second_depth) >= min_depth &&
                    between(first_depth - second_depth, min_difference, max_difference);
  return open ? Gaps::open : Gaps::hidden;
}

// The row at which to cut a "Y" whose top is one flat bar: where its two arms are clear of the serifs.
std::optional<int> y_cut_fork(const LetterShapeContext& shape) {
  constexpr int max_bar_height = 3;                  // in pixels from the top
  constexpr int min_bar_length = 90;                 // in percent of the width
  constexpr int max_unevenness = 19, max_slope = 4;  // in degrees
  const EdgeProfile& top = shape.top();
  const auto bar = part_within(top.fine, max_bar_height);
  if (mean_steepness(top.fine) > max_unevenness || std::abs(mean_direction(top.fine)) > max_slope || !bar ||
      percent_of(top.fine.distance(bar->from, bar->to), shape.width()) < min_bar_length)
    return std::nullopt;

  // Where the serifs meet, there may be a dent, which is shallow and in the middle.
  const int dent = poly_highest(top.depth);
  if (top.depth.height[dent] != 0 && (top.depth.height[dent] > shape.of_rows(10) ||
                                      !between(percent_of(top.depth.position[dent], shape.width()), 41, 55)))
    return std::nullopt;

  const Polyline& ink = shape.row_ink().fine;
  const int fullest_row = ink.position[poly_highest(ink)];
  const auto forked = fullest_row <= shape.of_rows(10) ? third_forked_row(shape, fullest_row) : std::nullopt;
  return forked ? std::optional(*forked - 1) : std::nullopt;
}

// Whether a top profile, taken from `cut_row` down, has the one gap of a "Y".
Gaps gap_of_y(const LetterShapeContext& shape, const EdgeProfile& top, int cut_row) {
  int candidates = 0;
  bool deep = false;
  for (const int gap : poly_peaks(top.depth)) {
    const int height = top.fine.height[gap], depth = top.depth.height[gap];
    // The gap ends on the stem, so that at least a quarter of the rows is left below it.
    if (height > 1 && 4 * height < 3 * shape.rows()) {
      if (++candidates > 1) return Gaps::malformed;
      deep = 4 * (depth + cut_row) > shape.rows();
    }
    // In a "V" the gap goes on down, and most columns cross only one of its arms.
    const bool is_v = percent_of(depth, shape.rows()) >= 66 && shape.column_runs().share[1] > 75;
    if (is_v) return Gaps::malformed;
  }
  return deep ? Gaps::open : Gaps::hidden;
}

}  // namespace

Verdict shape_Ww(const LetterShapeContext& shape) {
  constexpr int min_gap = 25, min_uncovered_gap = 20;  // in percent of the rows
  const Peaks notches = poly_peaks(shape.top().depth);
  const Gaps gaps = gaps_of_w(shape.top(), min_gap);
  if (gaps == Gaps::malformed || (notches.size() == 2 && is_lopsided_for_w(shape, notches[0]))) return rejected;
  if (gaps == Gaps::open) return ShapeReading{.mark = serif_if(has_thin_head_serifs(shape))};

  const auto top = w_refit(shape);
  if (!top || gaps_of_w(*top, min_uncovered_gap) != Gaps::open) return rejected;
  return ShapeReading{.mark = MARK_SERIF};
}

Verdict shape_Yy(const LetterShapeContext& shape) {
  const Gaps gap = gap_of_y(shape, shape.top(), 0);
  if (gap == Gaps::open) return ShapeReading{.mark = serif_if(has_thin_head_serifs(shape))};
  const auto cut_row = gap == Gaps::hidden ? y_cut_fork(shape) : std::nullopt;
  const bool opens_when_cut = cut_row && gap_of_y(shape, top_profile_from_row(shape, *cut_row), *cut_row) == Gaps::open;
  return ShapeReading{.mark = serif_if(opens_when_cut || underside_of_serifs(shape).has_value())};
}

}  // namespace zelk::style
