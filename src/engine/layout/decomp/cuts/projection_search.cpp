// Takes the profile of a box, finds its valleys, and makes cuts of the blank stretches in them.

#include "engine/layout/decomp/cuts/projection_search.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include "engine/layout/decomp/cuts/cut_measures.h"
#include "engine/layout/records/cell_map.h"
#include "engine/layout/rules/shapes/rule_shapes.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

// The least depth of a valley, which also scales the least length of a cut.
DOUBLE_THRESHOLD colcuts_hcut_fraction_Latin{"colcuts_hcut_fraction_Latin", 0.2};
// Lower than the Latin value, so Chinese pages accept shallower valleys and shorter cuts: for a
// profiled extent of 400 cells the least length is 0.15 * 0.5 * 400 = 30, where the Latin value
// gives 40.
DOUBLE_THRESHOLD colcuts_hcut_fraction_Chinese{"colcuts_hcut_fraction_Chinese", 0.15};
DOUBLE_THRESHOLD colcuts_vcut_fraction_Latin{"colcuts_vcut_fraction_Latin", 0.2};
DOUBLE_THRESHOLD colcuts_vcut_fraction_Chinese{"colcuts_vcut_fraction_Chinese", 0.15};

// The smallest text of a block decides how fine its gaps are.
DOUBLE_THRESHOLD text_size_fractile{"colcuts_text_size_fractile", 0.025};
// The least share of the block that a cut crosses.
DOUBLE_THRESHOLD min_length_factor{"colcuts_min_length_factor", 0.5};
DOUBLE_THRESHOLD floor_level{"colcuts_floor_level", 0.05};  // so near its bottom, a valley of the profile is flat
DOUBLE_THRESHOLD stretch_cost_limit{"colcuts_stretch_cost_limit", 0.3};  // share of text that a cut may pass through

// Applied after any division by the divisor, so a lenient search cannot bring the window or the
// least length down to zero.
constexpr int min_cut_cells = 2;

double cut_fraction(const CutView& view) {
  const bool chinese = view.field().flags.has_any(chinese_parse);
  if (view.is_vertical()) return chinese ? colcuts_vcut_fraction_Chinese : colcuts_vcut_fraction_Latin;
  return chinese ? colcuts_hcut_fraction_Chinese : colcuts_hcut_fraction_Latin;
}

// The value at a low rank stands for the small text, so a few stray tiny values do not decide: of
// 401 values it takes rank 400 * 0.025 = 10. Without any values the default is used.
float small_text_value(const CutView& view, CellSpan extent, CellSpan rows) {
  HISTOGRAM values(0, max_text_value);
  view.for_each_text_value(extent, rows, [&](int value) { values.add(value); });
  if (values.empty()) return colcuts_default_value.value();
  return values.nth_item(dblmuldbl(values.total_count() - 1, text_size_fractile));
}

// For each row, the share of the extent that has text within a window of rows around it. The window closes the gaps
// between lines and words.
std::vector<float> dilated_profile(const CutView& view, CellSpan extent, CellSpan rows, int window) {
  // One entry more than there are rows: the last repeats its neighbour, so find_profile_valley can
  // look one step past the last row.
  std::vector<float> profile(rows.length() + 1);
  // Starting a whole window before row 0 makes a position count as uncovered until its first text
  // is seen.
  std::vector<int> last_text_row(extent.length(), -window);
  const int reach_after = window / 2;
  for (int row = 0; row < rows.length(); ++row) {
    int covered = 0;
    for (int i = 0; i < extent.length(); ++i) {
      if (view.is_text(extent.start + i, rows.start + row)) last_text_row[i] = row;
      covered += row - last_text_row[i] < window;
    }
    // The count looks back over the last `window` rows, so it is stored at their middle: with a
    // window of 4, rows 0 to 3 give entry 1. Rows before the first full window write nothing.
    if (row + 1 >= window) profile[row - reach_after] = static_cast<float>(covered) / extent.length();
  }
  // Entries at both ends that have no full window copy the nearest complete one. This needs at
  // least `window` rows, which find_cuts has checked.
  const auto first = profile.begin() + (window - 1) / 2;
  const auto last = profile.begin() + (rows.length() - 1 - reach_after);
  std::fill(profile.begin(), first, *first);
  std::fill(last + 1, profile.end(), *last);
  return profile;
}

// Some text in a band and the blank behind it.
struct Stretch {
  int length = 0;
  // Sum of the squared text counts of its positions, so dense text costs more than the same amount
  // spread thinly.
  std::int64_t cost = 0;
};

// Turns the bands of one box into cuts.
class CutMaker {
 public:
  CutMaker(const CutView& view, const I2BOX& box, int divisor, int min_length, RULE_LINE_LIST& cuts)
      : view_(view), box_(box), divisor_(divisor), min_length_(min_length), cuts_(cuts) {}

  // A band that is clear enough becomes one cut over the whole extent. Otherwise the longest blank
  // run is grown into a cut, and what remains on either side is searched in the same way. Each
  // remainder is shorter than the extent, so the recursion ends; it uses the band as widened for
  // the blank run.
  void make_cuts(CellSpan extent, CellSpan band) {
    if (const std::optional<int> text = tolerable_text(extent, band)) {
      return add_cut(extent, widen_band(view_, extent, band, *text, box_, divisor_));
    }
    const CellSpan blank = longest_blank_run(extent, band);
    if (blank.length() == 0) return;
    band = widen_band(view_, blank, band, 0, box_, divisor_);
    const CellSpan grown = grow_through_light_text(blank, extent, band);
    for (const CellSpan rest : {CellSpan{extent.start, grown.start}, CellSpan{grown.end, extent.end}}) {
      if (rest.length() > min_length_) make_cuts(rest, band);
    }
    add_cut(grown, band);
  }

 private:
  int text_at(int position, CellSpan band) const { return view_.count_text({position, position + 1}, band); }

  // How much text the band holds; nothing when that blocks it.
  std::optional<int> tolerable_text(CellSpan extent, CellSpan band) const {
    // The limit grows with the area of the band. The divisor raises it for horizontal cuts only.
    const float limit = band.length() * dblmuldbl(colcuts_density_fraction, extent.length());
    if (!view_.is_vertical()) {
      const int count = view_.count_text(extent, band);
      return count < divisor_ * limit ? std::optional(count) : std::nullopt;
    }
    // A line of text that crosses a column gap weighs far more than as many scattered cells.
    std::int64_t blockage = 0;
    std::int64_t run_product = 0;
    for (int position = extent.start; position < extent.end; ++position) {
      const int count = text_at(position, band);
      // Neighbouring positions multiply and a blank one resets the product. Counts of 2, 2, 2 give
      // 4 + 16 + 64 = 84, but 2, 0, 2, 0, 2 give only 12.
      run_product = count * count * std::max<std::int64_t>(run_product, 1);
      blockage += run_product;
      if (blockage >= limit) return std::nullopt;
    }
    // For a vertical cut this weighted sum, not a number of cells, is what widen_band receives as
    // the text.
    return static_cast<int>(blockage);
  }

  CellSpan longest_blank_run(CellSpan extent, CellSpan band) const {
    CellSpan longest;
    CellSpan run{extent.start, extent.start};
    while (run.end < extent.end) {
      // Text at a position empties the run and restarts it just behind. Of equally long runs the
      // first is kept, and without a blank position the result has no length.
      if (text_at(run.end++, band) > 0) run.start = run.end;
      if (run.length() > longest.length()) longest = run;
    }
    return longest;
  }

  // Walks over text and then over the blank behind it, up to the next text or the end of the room.
  // Counts of 2, 1, 0, 0, 3 give length 4 and cost 4 + 1 = 5. Without room both stay 0.
  Stretch stretch_from(int position, int step, int room, CellSpan band) const {
    Stretch stretch;
    for (bool past_text = false; stretch.length < room; position += step, ++stretch.length) {
      const int count = text_at(position, band);
      if (count > 0 && past_text) break;
      past_text = count == 0;
      stretch.cost += count * count;
    }
    return stretch;
  }

  // The cheaper side goes first.
  CellSpan grow_through_light_text(CellSpan run, CellSpan extent, CellSpan band) const {
    std::int64_t spent = 0;
    // The first test limits the stretch by itself, the second all text taken in so far against the
    // length reached. For a band of 4 rows, a stretch of length 4 may cost less than 0.3 * 4 * 4 =
    // 4.8. An empty stretch fails, as 0 is not below 0, and that ends the loop at the edges of the
    // extent.
    const auto affords = [&](const Stretch& stretch) {
      return stretch.cost < dblmuldbl(stretch_cost_limit, stretch.length) * band.length() &&
             spent + stretch.cost < dblmuldbl(colcuts_density_fraction, run.length() + stretch.length);
    };
    for (;;) {
      const Stretch left = stretch_from(run.start - 1, -1, run.start - extent.start, band);
      const Stretch right = stretch_from(run.end, 1, extent.end - run.end, band);
      // Compares cost per position without dividing: left 4 over 8 and right 6 over 6 give 6 * 8 -
      // 4 * 6 = 24, so left is cheaper. At 0 both sides are tried, left first; this also lets the
      // right side grow once the left has no room.
      const std::int64_t left_advantage = right.cost * left.length - left.cost * right.length;
      if (left_advantage >= 0 && affords(left)) {
        run.start -= left.length;
        spent += left.cost;
      } else if (left_advantage <= 0 && affords(right)) {
        run.end += right.length;
        spent += right.cost;
      } else {
        return run;
      }
    }
  }

  void add_cut(CellSpan extent, CellSpan band) {
    if (extent.length() < min_length_) return;
    const float centre = (band.start + band.end) / 2.0f;
    auto cut =
        std::make_unique<RULE_LINE>(line_shape(view_.is_vertical()), along(view_.axis(), F4COORD(extent.start, centre)),
                                    along(view_.axis(), F4COORD(extent.end, centre)), band.length());
    // Set before the cut is measured and scored, as both calls receive the whole cut. One that
    // scores 0 is dropped.
    cut->search_divisor = divisor_;
    measure_cut(*cut, box_, view_.field());
    if (cut_score(*cut, box_, view_.field()) != 0) cuts_.push_back(std::move(cut));
  }

  const CutView& view_;
  I2BOX box_;
  int divisor_;
  int min_length_;
  RULE_LINE_LIST& cuts_;
};

// The narrowest band that may become a cut.
int dilation_window(const CutView& view, float text_value, int cut_length, int divisor) {
  // Only the height of a horizontal band is relaxed by the divisor; the gap width of a vertical
  // cut stays as it is.
  if (!view.is_vertical()) return std::max(static_cast<int>(needed_band_height(text_value)) / divisor, min_cut_cells);
  const double width = needed_gap_width(text_value, gap_elongation(cut_length, text_value), view.field());
  return std::max(static_cast<int>(width), min_cut_cells);
}

// A profile of the whole box has had its valleys narrowed by the window; that of a part of it is trusted less.
CellSpan valley_band(const ProfileValley& valley, int window, bool whole_box) {
  CellSpan band = valley.floor;
  if (whole_box) {
    // Undoes the narrowing. With a window of 5, blank rows 20 to 31 give a floor of 22 to 30, end
    // excluded, which becomes 20 to 32 again.
    band = {band.start - (window - 1) / 2, band.end + window / 2};
  } else if (band.length() >= 2 * window) {
    // Only a floor of at least two windows is trimmed, so at least a window's width remains.
    band = {band.start + window / 2, band.end - window / 2};
  }
  return {std::max(band.start, valley.left_peak + 1), std::min(band.end, valley.right_peak)};
}

}  // namespace

std::optional<ProfileValley> find_profile_valley(std::span<const float> profile, int position, double min_depth) {
  const float before = profile[position - 1], here = profile[position], after = profile[position + 1];
  // Passes over slopes that still fall to one side and the inside of flat stretches, leaving the
  // edges of a flat floor and single low points.
  if (before < here || after < here || (before == here && after == here)) return std::nullopt;

  const int end = static_cast<int>(profile.size()) - 1;
  int bottom = position;
  while (bottom + 1 < end && profile[bottom + 1] <= profile[bottom]) ++bottom;
  int left = bottom - 1;
  while (left >= 1 && profile[left - 1] >= profile[left]) --left;
  int right = bottom + 1;
  while (right < end && profile[right + 1] >= profile[right]) ++right;

  // A peak is averaged with its outer neighbour, so a spike of one row counts for less: 0.8 beside
  // 0.6 gives 0.7. At the ends of the profile the entry stands alone.
  const float left_height = left < 1 ? profile[left] : (profile[left - 1] + profile[left]) / 2;
  const float right_height = right < end - 1 ? (profile[right] + profile[right + 1]) / 2 : profile[right];
  const float peak = std::max(left_height, right_height);
  if (peak <= 0 || (peak - profile[bottom]) / peak <= static_cast<float>(min_depth)) return std::nullopt;

  const auto on_floor = [&](int index, int peak_index) {
    // Each side is judged by its own peak: a bottom of 0.1 and a peak of 0.9 admit entries below
    // 0.1 + 0.05 * 0.8 = 0.14.
    return profile[index] < profile[bottom] + floor_level * (profile[peak_index] - profile[bottom]);
  };
  CellSpan floor{bottom, bottom + 1};
  while (floor.start - 1 > left && on_floor(floor.start - 1, left)) --floor.start;
  while (floor.end < right && on_floor(floor.end, right)) ++floor.end;
  return ProfileValley{left, right, floor};
}

RULE_LINE_LIST find_cuts(RunAxis axis, const CutField& field, const I2BOX& box, const I2BOX& profiled, int divisor) {
  const CutView view(field, axis);
  const I2BOX frame = along(axis, box);
  const CellSpan extent{frame.left, frame.right};
  const CellSpan rows{frame.top, frame.bottom};
  const CellSpan profiled_extent{along(axis, profiled).left, along(axis, profiled).right};
  if (box.is_empty() || profiled_extent.length() <= 0) return {};

  const int window = dilation_window(view, small_text_value(view, profiled_extent, rows), extent.length(), divisor);
  // Besides ruling out boxes too small for a valley, this guarantees the full windows that
  // dilated_profile needs.
  if (2 * window > rows.length() || (view.is_vertical() && window > extent.length())) return {};
  const double fraction = cut_fraction(view);
  const int min_length =
      std::max(static_cast<int>(fraction * min_length_factor * profiled_extent.length()) / divisor, min_cut_cells);
  if (min_length > extent.length()) return {};

  RULE_LINE_LIST cuts;
  CutMaker maker(view, box, divisor, min_length, cuts);
  const std::vector<float> profile = dilated_profile(view, profiled_extent, rows, window);
  for (int position = 1; position < rows.length(); ++position) {
    // The divisor lowers the required depth too: 0.2 with a divisor of 2 becomes 0.1. Positions
    // start at 1 and stop before the repeated entry, as the valley search requires.
    if (const auto valley = find_profile_valley(profile, position, fraction / divisor)) {
      const CellSpan band = valley_band(*valley, window, profiled.contains(box));
      // The band counts from the first row of the box, so the start of the rows is added back.
      maker.make_cuts(extent, {rows.start + band.start, rows.start + band.end});
    }
  }
  return cuts;
}

}  // namespace zelk
