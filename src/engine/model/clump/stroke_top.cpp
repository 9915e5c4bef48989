// Tells I, l, 1 and the barred Polish l apart by what sticks out of the stem.

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"
#include "host/base/threshold.h"
#include "host/services/log.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD min_serif_share{"clump_min_serif_share", 0.0625};  // of the height
// Serifs as long on both sides are a capital I's.
DOUBLE_THRESHOLD serif_balance_factor{"clump_serif_balance_factor", 1.5};
DOUBLE_THRESHOLD bar_position_factor{"clump_bar_position_factor", 1.5};  // where the bar through a stroke may be
INT_THRESHOLD flat_top_ratio{"clump_flat_top_ratio", 7};                 // run over rise

// The direction of the bar of a Polish l.
constexpr I2COORD bar_direction{5, -3};
constexpr int bar_run = bar_direction.x;
constexpr int bar_rise = -bar_direction.y;

// In pixels.
constexpr double slice_slack = 1.5;
constexpr double min_serif_pixels = 2;
constexpr int min_top_overhang = 3;

template <class Visit>
void for_each_outline(const CLUMPGRP& group, Visit visit) {
  for (const CLUMP& clump : group.clumps()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) visit(outline);
  }
}

// The outlines cut into parallel slices, about a pixel apart from the top down. Each gives how far the ink reaches in
// the slices' direction, in units of that direction's length.
struct Slices {
  std::vector<int> low;
  std::vector<int> high;

  Slices(const CLUMPGRP& group, I2COORD direction, I2COORD origin)
      : low(group.box.height(), max_coordinate * max_coordinate), high(low.size(), -max_coordinate * max_coordinate) {
    for_each_outline(group, [&](const POLY_STEP& outline) {
      outline.parallel_projection(direction, origin.cross(direction), low, high);
    });
  }

  int count() const { return static_cast<int>(low.size()); }
  int width(int i) const { return i >= 0 && i < count() && high[i] >= low[i] ? high[i] - low[i] : -1; }

  HISTOGRAM widths(int first, int end, int min_width, double max_width) const {
    HISTOGRAM histogram(0, static_cast<int>(max_width));
    for (int i = first; i < end; ++i) {
      if (width(i) >= min_width) histogram.add(width(i));
    }
    return histogram;
  }
};

// Points down the stem. A clump that disagrees with its font about being upright is not believed.
I2COORD stem_direction(const CLUMPGRP& group, I2COORD font_slant) {
  const CLUMP* tallest = nullptr;
  for (const CLUMP& clump : group.clumps()) {
    if (!tallest || clump.box.height() > tallest->box.height()) tallest = &clump;
  }
  const I2COORD own = tallest ? tallest->evaluate_italic_vect() : font_slant;
  const I2COORD slant = (own.x == 0) == (font_slant.x == 0) ? own : font_slant;
  return slant.y == 0 ? -upright_slant : -slant;
}

bool boxes_are_nested(const CLUMPGRP& group) {
  return std::ranges::all_of(group.clumps(), [&](const CLUMP& clump) {
    return group.box.contains(clump.box) && std::ranges::all_of(clump.outlines, [&](const POLY_BASE& outline) {
             return clump.box.contains(outline.box);
           });
  });
}

struct TopCorners {
  I2COORD left;
  I2COORD right;
};

std::optional<TopCorners> find_top_corners(const CLUMPGRP& group) {
  constexpr I2COORD away_from_top_left{2, 1};
  constexpr I2COORD towards_top_right{2, -1};
  std::optional<TopCorners> best;
  for_each_outline(group, [&](const POLY_STEP& outline) {
    TopCorners own;
    outline.find_corners(own.left, own.right);
    if (!best) best = own;
    if (own.left.dot(away_from_top_left) < best->left.dot(away_from_top_left)) best->left = own.left;
    if (own.right.dot(towards_top_right) > best->right.dot(towards_top_right)) best->right = own.right;
  });
  return best;
}

struct Stem {
  int first_slice;
  double left;  // in the units of the slices
  double right;
};

// The first few slices from `first` on that are narrow enough to hold no serif.
std::optional<Stem> find_stem(const Slices& slices, int first, double width_limit) {
  const int wanted = std::max(3, slices.count() / 8);
  const int near_end = first + slices.count() / 4;
  Stem stem{};
  int found = 0;
  for (int i = first; i < slices.count() && found < wanted && (i < near_end || found == 0); ++i) {
    if (slices.width(i) <= 0 || slices.width(i) >= width_limit) continue;
    if (found++ == 0) stem.first_slice = i;
    stem.left += slices.low[i];
    stem.right += slices.high[i];
  }
  if (found == 0) return std::nullopt;
  return Stem{stem.first_slice, stem.left / found, stem.right / found};
}

// Where one edge of the stem bulges in the wide slices: their mean index, weighted by how far.
template <class Reach>
double bulge_position(const Slices& slices, int first, int end, double wide, Reach outward_reach) {
  double least = HUGE_VAL;
  double most = -HUGE_VAL;
  for (int i = first; i < end; ++i) {
    const bool near_wide = std::max({slices.width(i - 1), slices.width(i), slices.width(i + 1)}) >= wide;
    if (!near_wide || slices.width(i) < 0) continue;
    least = std::min(least, outward_reach(i));
    most = std::max(most, outward_reach(i));
  }
  double moment = 0;
  double total = 0;
  for (int i = first; i < end; ++i) {
    if (slices.width(i) < wide) continue;
    const double excess = std::max(0.0, outward_reach(i) - (least + most) / 2);
    moment += excess * i;
    total += excess;
  }
  return total > 0 ? moment / total : 0;
}

// Slices along the bar's direction are wide where there is one, and it must then stick out on both sides in the same
// slices. Nothing if no slice is wide.
std::optional<StrokeReadings> analyse_polish_l(const CLUMPGRP& group, int first_stem_slice, I2COORD origin,
                                               I2COORD down, int top_right_x) {
  constexpr double min_bar_ratio = 1.25;
  constexpr double min_bar_pixels = 2.5;  // beyond the stem
  const Slices slices(group, bar_direction, origin);
  const double unit = bar_direction.length();
  const int below_serif = first_stem_slice + ceil_div(std::max(top_right_x - origin.x, 0) * bar_rise, bar_run);
  const int above_foot = 3 * slices.count() / 4;
  const int first = std::min(below_serif, above_foot);
  const int end = std::min(below_serif + slices.count() / 2, above_foot);

  const HISTOGRAM widths = slices.widths(first, end, 0, (group.box.width() + slice_slack) * unit + 1);
  const double widest = widths.fractile(1);
  const double typical = widths.median();
  double min_bar = std::max(min_bar_ratio * typical, std::min(2 * typical, typical + min_bar_pixels * unit));
  for (int i = 0; i < first; ++i) min_bar = std::max<double>(min_bar, slices.width(i));
  if (widths.empty() || min_bar > widest) return std::nullopt;

  // How far the stem itself moves along the bar from one slice to the next.
  const double along = bar_direction.dot(down);
  const double drift =
      std::sqrt(bar_run * bar_run * along * along / (unit * unit * down.squared_length() - along * along));
  const double wide = widest - slice_slack * unit;
  const double left = bulge_position(slices, first, end, wide, [&](int i) { return -(slices.low[i] + drift * i); });
  const double right = bulge_position(slices, first, end, wide, [&](int i) { return slices.high[i] + drift * i; });
  if (right - left <= typical / unit * bar_position_factor * bar_rise / unit) return StrokeReading::barred_l;
  return StrokeReadings{};
}

// `left` and `right` are how many pixels the top reaches beyond the stem.
StrokeReadings judge_serifs(double left, double right, const TopCorners& top, int height) {
  const double min_serif = std::max(min_serif_pixels, double{dblmuldbl(height, min_serif_share)});
  const bool flat = top.right.x - top.left.x > -flat_top_ratio * (top.right.y - top.left.y);
  if (left < min_serif) return undecided_stroke;
  const int min_flag_lead = flat ? 4 : 3;
  if (right <= 1 && left >= right + min_flag_lead) return {StrokeReading::one, StrokeReading::small_l};
  if (flat && right >= min_serif && left <= right * serif_balance_factor) return StrokeReading::capital_i;
  return undecided_stroke;
}

}  // namespace

StrokeReadings CLUMPGRP::analyse_I_top(I2COORD font_slant, bool barred) const {
  const I2COORD down = stem_direction(*this, font_slant);
  if (!boxes_are_nested(*this)) {
    log_message(LogLevel::trace, "analyse_I_top: ink outside the candidate at %d,%d", box.left, box.top);
    return undecided_stroke;
  }
  const std::optional<TopCorners> top = find_top_corners(*this);
  if (!top) return {};

  const I2COORD across(down.y, -down.x);
  const I2COORD origin(box.centre_x(), box.top);
  const double unit = down.length();
  const Slices slices(*this, across, origin);
  const int first = std::max(0, round_to_int((top->left - origin).dot(down) / unit)) + 1;
  const int end_slice = std::min(first - 1 + box.height() / 2, slices.count() - 1);
  const HISTOGRAM widths = slices.widths(first, end_slice, 1, box.width() * unit + 1.5);
  if (widths.empty()) return {};

  const double top_left = top->left.dot(across);
  const double top_right = top->right.dot(across);
  const double stem_width = widths.fractile(0.25f);
  const double top_width = std::max(top_right - top_left, min_top_overhang * unit + stem_width);
  const Stem stem = find_stem(slices, first, (top_width + stem_width) / 2).value_or(Stem{first, top_left, top_right});
  if (barred) {
    if (const auto bar = analyse_polish_l(*this, stem.first_slice, origin, down, top->right.x)) return *bar;
  }
  return judge_serifs((stem.left - top_left) / unit, (top_right - stem.right) / unit, *top, box.height());
}

StrokeSteps CLUMPGRP::analyse_I_top(I2COORD font_slant) const {
  const I2COORD down = stem_direction(*this, font_slant);
  const auto reach = [&](int top, int bottom) {
    std::pair<double, double> limits(max_coordinate, -max_coordinate);
    for_each_outline(*this, [&](const POLY_STEP& outline) {
      const Extent extent = outline.perp_limits_restricted(down, top, bottom);
      if (extent.empty()) return;
      limits = {std::min(limits.first, extent.low / down.length()),
                std::max(limits.second, extent.high / down.length())};
    });
    return limits;
  };
  const int middle = (box.top + box.bottom + 1) / 2;
  const auto [upper_left, upper_right] = reach(box.top, middle);
  const auto [stem_left, stem_right] = reach(middle, (box.top + 3 * box.bottom + 2) / 4);
  return {stem_left - upper_left, upper_right - stem_right, stem_right - stem_left};
}

}  // namespace zelk
