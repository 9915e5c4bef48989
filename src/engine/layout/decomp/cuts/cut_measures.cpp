// The blank that a cut needs follows the size of the text beside it.

#include "engine/layout/decomp/cuts/cut_measures.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/layout/records/cell_map.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD colcuts_hgap_factor{"colcuts_hgap_factor", 1.75};  // white across that parts text, in text sizes
DOUBLE_THRESHOLD colcuts_vgap_bias{"colcuts_vgap_bias", 6.5};       // how much wider a short vertical gap must be
// The least gap between columns, in text sizes.
DOUBLE_THRESHOLD colcuts_vblank_minwidth_Latin{"colcuts_vblank_minwidth_Latin", 0.66};
DOUBLE_THRESHOLD colcuts_vblank_minwidth_Chinese{"colcuts_vblank_minwidth_Chinese", 0.15};  // the same for Chinese text
// A jump in text size makes up for white.
DOUBLE_THRESHOLD size_difference_weight{"colcuts_size_difference_weight", 2.0};
DOUBLE_THRESHOLD min_elongation{"colcuts_min_elongation", 0.1};  // a gap counts as at least so long for its width
DOUBLE_THRESHOLD min_side_share{"colcuts_min_side_share", 0.1};  // of a cut's length that must have text on either side
DOUBLE_THRESHOLD same_size_ratio{"colcuts_same_size_ratio", 1.2};  // text sizes this close are one

constexpr double pixels_per_value = text_value_unit;
constexpr double pixels_per_cell = cell_size;

// The text of known size on one side of a cut.
struct SideText {
  int sum = 0;
  int count = 0;

  // Falls back to the default size when the side has no text of known size. has_size() tests the
  // count first, so that default never passes for a measured size.
  float mean() const { return count > 0 ? static_cast<float>(sum) / count : colcuts_default_value.value(); }
  bool has_size(float value) const { return count > 0 && approximately_equal(value, mean(), same_size_ratio); }
};

SideText side_text(const CutView& view, CellSpan extent, CellSpan rows) {
  SideText side;
  view.for_each_text_value(extent, rows, [&](int value) {
    side.sum += value;
    ++side.count;
  });
  return side;
}

// The smaller text rules. A side with little text is believed only while nothing better is known.
void update_text_value(RULE_LINE& cut, const SideText& before, const SideText& after) {
  // With the default share, a cut 40 cells long needs at least 4 cells of sized text on both
  // sides.
  const float enough = dblmuldbl(min_side_share, cut_extent(cut).length());
  if (before.count >= enough && after.count >= enough) {
    const float value = std::min(before.mean(), after.mean());
    // The full length is renewed only when the text size really changes. A cut that is merely
    // shortened keeps the earlier one, and vertical_cut_score still judges its gap by that length.
    if (!approximately_equal(value, cut.text_value, same_size_ratio)) cut.full_length = cut.length;
    cut.text_value = value;
    cut.value_difference = std::abs(before.mean() - after.mean());
  } else if (cut.text_value < 0) {
    cut.text_value = before.count >= after.count ? before.mean() : after.mean();
    cut.value_difference = 0;
    cut.full_length = cut.length;
  }
}

// Strict on both sides: a band that touches the box's edge is margin and separates nothing.
bool lies_inside_box(const RULE_LINE& cut, const I2BOX& box) {
  const I2BOX frame = along(axis_of(cut), box);
  return frame.top < band_start(cut) && band_end(cut) < frame.bottom;
}

bool is_blank_enough(const RULE_LINE& cut) {
  // At the default fraction, a cut 4 wide and 50 long with divisor 1 gets 12, and a density of 0.5
  // beside it halves that, so it may hold up to 5 text cells. A cut of no width fails even when
  // blank.
  const float allowed = cut.width * dblmuldbl(cut.length, colcuts_density_fraction) * cut.search_divisor;
  return cut.band_count < cut.density * allowed;
}

}  // namespace

CellSpan widen_band(const CutView& view, CellSpan extent, CellSpan band, int budget, const I2BOX& box, int divisor) {
  // Larger than any budget, so the box's outermost rows are never afforded.
  constexpr int unavailable = std::numeric_limits<int>::max();
  const I2BOX frame = along(view.axis(), box);
  const float row_limit = dblmuldbl(colcuts_density_fraction, extent.length()) * divisor;
  const auto row_count = [&](int row) {
    return row > frame.top && row + 1 < frame.bottom ? view.count_text(extent, {row, row + 1}) : unavailable;
  };
  // Spends the budget on success, so it must be called once for each row taken. An extent of no
  // length has a limit of 0 and takes no rows at all.
  const auto affords = [&](int count) {
    if (count > budget || count >= row_limit) return false;
    budget -= count;
    return true;
  };
  for (;;) {
    const int old_height = band.length();
    const int before = row_count(band.start - 1);
    const int after = row_count(band.end);
    // On a tie both rows are tried, which keeps the growth even. Otherwise only the lighter is,
    // since the heavier could not be afforded if the lighter is not.
    if (after <= before && affords(after)) ++band.end;
    if (before <= after && affords(before)) --band.start;
    if (band.length() == old_height) return band;
  }
}

void measure_cut(RULE_LINE& cut, const I2BOX& box, const CutField& field) {
  const CutView view(field, axis_of(cut));
  const I2BOX frame = along(view.axis(), box);
  const CellSpan extent = cut_extent(cut);
  cut.band_count = view.count_text(extent, cut_band(cut));
  // The text already in the band is also the budget for widening, so a blank band grows over blank
  // rows only.
  const CellSpan band = widen_band(view, extent, cut_band(cut), cut.band_count, box, cut.search_divisor);

  // The strips of text beside the band are as deep as the cut was wide before this call.
  const int depth = static_cast<int>(cut.width);
  const SideText before = side_text(view, extent, {std::max<int>(band.start - depth, frame.top), band.start});
  const SideText after = side_text(view, extent, {band.end, std::min<int>(band.end + depth, frame.bottom)});
  update_text_value(cut, before, after);

  const auto density = [&](const SideText& side, int room) {
    // The share of the strip that is sized text: 60 such cells in a strip 4 deep and 50 long give
    // 0.3. Near the box's edge the strip is cut to the room left, but counts as at least one row.
    return static_cast<float>(side.count) / (std::max(std::min(depth, room), 1) * extent.length());
  };
  if (cut.band_count > 0 && before.has_size(cut.text_value)) {
    cut.density = density(before, band.start - 1 - frame.top);
  } else if (cut.band_count > 0 && after.has_size(cut.text_value)) {
    cut.density = density(after, frame.bottom - band.end);
  } else {
    cut.density = 1;
  }
  // The centre must stay where it is, since the lists are sorted by it and other cuts end on it. A
  // band from 10 to 18 around 13 therefore gives a width of 6, not 8.
  cut.width = 2 * std::min(band.end - cut_centre(cut), cut_centre(cut) - band.start);
}

double needed_band_height(double text_value) {
  return text_value * colcuts_hgap_factor * pixels_per_value / pixels_per_cell;
}

double gap_elongation(double length, double text_value) {
  return pixels_per_cell * length / dblmuldbl(2 * text_value, pixels_per_value);
}

double needed_gap_width(double text_value, double elongation, const CutField& field) {
  const double min_width =
      field.flags.has_any(chinese_parse) ? colcuts_vblank_minwidth_Chinese : colcuts_vblank_minwidth_Latin;
  // A fixed gap replaces the text size here, but the allowance for short gaps below still applies
  // to it.
  const double long_gap = field.fixed_gap != 0 ? 2 * field.fixed_gap : text_value * min_width * pixels_per_value;
  // The elongation must be above 0. With the default bias, one of 6.5 doubles the width needed and
  // one of 65 adds a tenth.
  return (colcuts_vgap_bias + elongation) / elongation * long_gap / pixels_per_cell;
}

int horizontal_cut_score(const RULE_LINE& cut, const I2BOX& box) {
  if (!lies_inside_box(cut, box) || !is_blank_enough(cut)) return 0;
  // A change of size between the sides makes up for a narrow band.
  const double size_jump = pixels_per_value * cut.value_difference * size_difference_weight;
  const double separation = (size_jump + pixels_per_cell * cut.width) * cut.search_divisor;
  if (needed_band_height(cut.text_value) * pixels_per_cell > separation) return 0;
  // The separation in text sizes, rounded down. With the default factor a cut that gets here has
  // at least 1.75 of them, so its score is not 0.
  return static_cast<int>(separation / (pixels_per_value * cut.text_value));
}

int vertical_cut_score(const RULE_LINE& cut, const I2BOX& box, const CutField& field) {
  if (!lies_inside_box(cut, box) || !is_blank_enough(cut)) return 0;
  // The need follows the full length, while the score below counts the lines along the present
  // length. A short gap can come out at 0 or less here, hence the minimum in the next step.
  const double elongation = cut.search_divisor * (gap_elongation(cut.full_length, cut.text_value) - 1);
  const double needed = needed_gap_width(cut.text_value, std::max<double>(elongation, min_elongation), field);
  // Truncation forgives a fraction of a cell: a width of 3 is enough for a need of 3.9.
  if (std::trunc(needed) > cut.width) return 0;
  const int lines_passed = std::max(static_cast<int>(gap_elongation(cut.length, cut.text_value)), 1);
  // A width of 6 against a need of 4 along 5 lines scores 7. The minimum of 1 keeps a gap that
  // passed only by truncation from being returned as rejected.
  return std::max(static_cast<int>(cut.width * lines_passed / needed), 1);
}

int cut_score(const RULE_LINE& cut, const I2BOX& box, const CutField& field) {
  return cut.is_vertical() ? vertical_cut_score(cut, box, field) : horizontal_cut_score(cut, box);
}

}  // namespace zelk
