/*
 * Fits the baseline of a text line in stages: measure how far the box bottoms lie from the present
 * baseline, group the boxes into bands by that distance, pick a main band and fit a new baseline
 * to its boxes. The stages share state through the line: `base_dist` of a box is relative to the
 * curve measured last, and straight curves are built from `slope` and `bottom_offset`. Distances
 * must therefore be measured again whenever the baseline is replaced. As y grows downwards, a
 * positive distance hangs below the baseline.
 */
#include "engine/layout/textlines/baselines/line_baseline.h"

#include <algorithm>
#include <cmath>

#include "engine/layout/textlines/baselines/baseline_bands.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/layout/textlines/baselines/curve_segments.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

BOOL_THRESHOLD baseline_keep_region_skew{"baseline_keep_region_skew", false};  // no line gets a slope of its own
// The fewest boxes that may choose their own slope: of any kind, and of the main band.
INT_THRESHOLD baseline_free_fit_boxes{"baseline_free_fit_boxes", 20};
INT_THRESHOLD baseline_free_band_boxes{"baseline_free_band_boxes", 4};
// Bottoms in one band may differ by so many pixels, and by so many mean steps from clump to clump.
DOUBLE_THRESHOLD baseline_min_tolerance{"baseline_min_tolerance", 2.1};
DOUBLE_THRESHOLD baseline_jitter_factor{"baseline_jitter_factor", 4.0};

// Answers their mean size.
double set_residuals(std::span<BASEBOX* const> boxes, const BSPLINE& curve) {
  STAT_1D sizes;
  for (BASEBOX* box : boxes) {
    // Taken at the left edge of the box: a bottom at 104 where the curve is at 100 gives 4.
    box->base_dist = box->box.bottom - curve.evaluate(box->box.left);
    box->forget_top_if_hanging();
    sizes.add(std::abs(box->base_dist));
  }
  return sizes.mean();
}

double grouping_distance(const BK_REGN& region) { return dblmuldbl(baseline_grouping_distance, region.typical_height); }

// The more the bottoms of neighbours jitter, the more may they differ within one band.
double band_tolerance(const BK_LINE& line, const BK_REGN& region) {
  // Never below the minimum, since std::clamp needs bounds in order.
  const double widest = std::max<double>(baseline_min_tolerance, grouping_distance(region));
  STAT_1D jitter;
  for (auto box = line.baseboxes.begin(); box[1]; ++box) {
    const double step = std::abs(box[1]->base_dist - box->base_dist);
    // Equal neighbours would pull the mean down, and a step of more than half the widest tolerance
    // counts as a change of level, not as jitter.
    if (step > 0 && 2 * step <= widest) jitter.add(step);
  }
  // At a typical height of 40 the widest is 6: a mean step of 0.5 gives 4 * 0.5 + 1 = 3, and one
  // of 2 gives 9, which is cut to 6.
  return std::clamp<double>(baseline_jitter_factor * jitter.mean() + 1, baseline_min_tolerance, widest);
}

// Null unless it stands between two characters, and is read as a point.
const CLUMP* decimal_point_of(const BK_LINE& line) {
  for (const CLUMP& clump : line.clumps) {
    if (clump.first_char() == u'.' && &clump != line.clumps.front() && next_in_list(&clump)) return &clump;
  }
  return nullptr;
}

// Where all figures of an amount hang, as in an old-style "3.79", only the point shows the baseline.
void stand_on_point(BK_LINE& line, int small_limit) {
  int height = 0;
  for (const BASEBOX& box : line.baseboxes) {
    if (box.box.height() <= small_limit) continue;
    // A single tall box that cannot hang is enough to leave the fitted baseline as it is.
    if (!box.may_hang()) return;
    height = std::max<int>(height, box.box.height());
  }
  const CLUMP* point = height > 0 ? decimal_point_of(line) : nullptr;
  if (!point) return;
  // Positive when the point ends above the fitted baseline.
  const double rise = line.line->baseline.evaluate(point->box.centre_x()) - point->box.bottom;
  if (rise <= baseline_min_tolerance || rise > deepest_hang * height) return;
  // Keeps the slope and moves the line through the foot of the point: with slope 0.01, a point at
  // x = 200 with its bottom at 52 gives the offset 50. This must precede straightening, which
  // reads it.
  line.bottom_offset = point->box.bottom - line.slope * point->box.centre_x();
  straighten_baseline(line);
  measure_residuals(line);
}

void fit_to_band(BK_LINE& line, const BK_REGN& region, BaselineBands& bands, int main_band) {
  const std::vector<BASEBOX*> boxes = bands.assign_bands(main_band);
  if (boxes.empty()) return;
  if (std::ssize(boxes) >= baseline_free_band_boxes && !baseline_keep_region_skew) {
    line.fit_free_line(region.small_limit, main_band);
  } else {
    line.fit_constrained_line(region.small_limit, main_band);
  }

  BSPLINE& baseline = line.line->baseline;
  // A candidate has to be strictly better; on a tie the earlier curve stays.
  const auto offer = [&](const BSPLINE& curve) {
    if (curve.fit_error < baseline.fit_error) baseline = curve;
  };
  BSPLINE straight = straight_curve(line, line.bottom_offset);
  straight.fit_error = set_residuals(boxes, straight);
  offer(straight);
  // Segments are tried only while the better of the old and the straight baseline is still too far
  // off.
  if (baseline.fit_error >= baseline_curve_tolerance && std::ssize(boxes) >= baseline_segment_boxes) {
    offer(fit_segments(boxes, line.slope));
  }
  // The candidates overwrote `base_dist` for the band alone, so all boxes are measured against the
  // winner. The mean is ignored, and the baseline keeps the error it was chosen by.
  set_residuals(line.baseboxes.pointers(), baseline);
}

}  // namespace

bool deserves_free_fit(const BK_LINE& line) {
  return line.baseboxes.size() >= baseline_free_fit_boxes && !baseline_keep_region_skew;
}

void refit_straight_line(BK_LINE& line, const BK_REGN& region) {
  deserves_free_fit(line) ? line.fit_free_line(region.small_limit) : line.fit_constrained_line(region.small_limit);
}

BSPLINE straight_curve(const BK_LINE& line, double offset) {
  BSPLINE curve;
  curve.set_line(line.right, line.slope * line.right, offset);
  return curve;
}

void straighten_baseline(BK_LINE& line) { line.line->baseline = straight_curve(line, line.bottom_offset); }

void measure_residuals(BK_LINE& line) {
  line.line->baseline.fit_error = set_residuals(line.baseboxes.pointers(), line.line->baseline);
}

BK_LINE& insert_split_part(BK_LINE& line, std::unique_ptr<BK_LINE> part, POLY_REGN& region) {
  const TEXT_LINE& origin = *line.line;
  std::unique_ptr<TEXT_LINE> text_line = make_text_line(&region, std::move(part));
  text_line->box = origin.box;
  text_line->left_limit = origin.left_limit;
  text_line->left_edge = origin.left_edge;
  text_line->right_limit = origin.right_limit;
  text_line->right_edge = origin.right_edge;

  // Taken before the move empties `text_line`; the object itself stays where it is, now owned by
  // the region's list.
  BK_LINE& inserted = *bk_line(*text_line);
  region.textlines.at(&origin).append(std::move(text_line));
  refit_straight_line(line, *bk_regn(region));
  refit_straight_line(inserted, *bk_regn(region));
  return inserted;
}

BK_LINE* fit_line_baseline(BK_LINE& line, POLY_REGN& region) {
  const BK_REGN& info = *bk_regn(region);
  // The tolerance below is computed from these distances.
  measure_residuals(line);
  BaselineBands bands(line, info, band_tolerance(line, info));
  bands.group_into_bands();
  bands.classify_bands();

  BK_LINE* part = nullptr;
  if (std::unique_ptr<BK_LINE> rest = bands.split_at_band_step()) {
    part = &insert_split_part(line, std::move(rest), region);
    straighten_baseline(*part);
    // Splitting refits only slope and offset, so the old baseline of the undivided line has to be
    // replaced before its distances are measured.
    straighten_baseline(line);
    measure_residuals(line);
  }

  const MainBand main_band = bands.choose_main_band();
  fit_to_band(line, info, bands, main_band.index);
  // Comes last because it may replace the curve just fitted by a straight line.
  stand_on_point(line, info.small_limit);
  if (!main_band.has_evidence && baseline_mark_weak_lines) line.line->set_flag(TEXTLINE_FLAGS::weak_baseline);
  return part;
}

void fit_line_baseline_by_levels(BK_LINE& line, const BK_REGN& region) {
  measure_residuals(line);
  // Uses the full grouping distance whatever the jitter, 6 pixels at a typical height of 40.
  BaselineBands bands(line, region, grouping_distance(region));
  bands.group_by_level();
  bands.classify_bands();
  fit_to_band(line, region, bands, bands.choose_highest_strong_band());
}

}  // namespace zelk
