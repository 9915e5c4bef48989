// Measures the skew of the page and of each region from the slopes of their long lines.

#include <algorithm>
#include <cmath>

#include "engine/layout/records/region_record.h"
#include "engine/layout/textlines/making/clump_scan.h"
#include "engine/layout/textlines/making/line_making.h"
#include "engine/layout/textlines/making/row_order.h"

namespace zelk {
namespace {

INT_THRESHOLD makeline_min_skew_weight{"makeline_min_skew_weight", 1000};  // shorter lines have no say in the skew
DOUBLE_THRESHOLD makeline_max_slope{"makeline_max_slope", 0.5};            // a steeper line was fitted to noise
// Leaves out lines whose clumps scatter.
BOOL_THRESHOLD makeline_skew_from_good_fits{"makeline_skew_from_good_fits", false};
DOUBLE_THRESHOLD makeline_max_error_fraction{"makeline_max_error_fraction", 0.25};  // that scatter by more than this

// What a region without a long line falls back on: pairs of short lines in one row.
enum PairSkew { no_pairs = 0, by_offsets = 1, by_fits = 2, by_fits_and_letters = 3 };
// Measures the skew from pieces of one line where no line is long enough.
INT_THRESHOLD makeline_pair_skew{"makeline_pair_skew", by_fits_and_letters};

// On a map, a few labels that happen to stand in a slanting row pass for a long line. Their slope would garble the rows
// of all others. So where hardly any letters stand in long lines, those must not tilt the page by more than this.
constexpr double min_share_in_long_lines = 0.05;
constexpr double max_tilt_by_few_lines = 0.005;

struct SlopeMean {
  double sum = 0;
  double weight = 0;

  void add(double slope, double its_weight) {
    sum += slope * its_weight;
    weight += its_weight;
  }
  double value_or(double fallback) const { return weight > 0 ? sum / weight : fallback; }
};

// A small price beside a huge one is fitted to a slope that neither of them has. Their tops and bottoms draw apart,
// while those of a line that really slants or bends run side by side.
bool has_usable_slope(const BK_LINE& line) {
  // As a slope. Such prices had 0.05 to 0.2, and 99 in 100 lines of books, letters and receipts had up to 0.04.
  constexpr double max_widening = 0.05;
  return std::abs(line.slope) < makeline_max_slope && std::abs(line.slope - line.top_fit.m()) <= max_widening;
}

double weight_of(int length, int clumps) { return static_cast<double>(length - makeline_min_skew_span) * clumps; }

double page_skew(const POLY_BASE_ILIST& regions, double fallback) {
  SlopeMean mean;
  int clumps = 0;
  int clumps_in_long_lines = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const BK_LINE& line : bk_lines(region.textlines)) {
      clumps += line.clump_count;
      if (!has_usable_slope(line) || line.width() <= makeline_min_skew_span) continue;
      clumps_in_long_lines += line.clump_count;
      mean.add(line.slope, weight_of(line.width(), line.clump_count));
    }
  }
  const double skew = mean.value_or(fallback);
  const bool few_lines = clumps_in_long_lines < min_share_in_long_lines * clumps;
  return few_lines && std::abs(skew - fallback) > max_tilt_by_few_lines ? fallback : skew;
}

void add_line_pair(const BK_LINE& a, const BK_LINE& b, SlopeMean& mean) {
  const double overlap = makeline_pair_skew == by_offsets
                             ? std::min(a.bottom_offset, b.bottom_offset) - std::max(a.top_offset, b.top_offset)
                             : a.v_overlap(b);
  if (overlap <= makeline_row_overlap * std::max(a.fitted_height(), b.fitted_height())) return;

  const int clumps = makeline_pair_skew >= by_fits_and_letters ? std::min(a.alnum_count, b.alnum_count)
                                                               : a.clump_count + b.clump_count;
  const int span = b.right - a.left;
  const double weight = weight_of(span, clumps);
  if (weight >= makeline_min_skew_weight && has_usable_slope(a) && has_usable_slope(b)) {
    mean.add((b.bottom_at(b.right) - a.bottom_at(a.left)) / span, weight);
  }
}

double region_skew(const POLY_REGN& region, double fallback) {
  SlopeMean mean;
  auto lines = bk_lines(region.textlines);
  for (const BK_LINE& line : lines) {
    if (makeline_skew_from_good_fits && line.err_fraction > makeline_max_error_fraction) continue;
    const double weight = weight_of(line.width(), line.clump_count);
    if (has_usable_slope(line) && weight >= makeline_min_skew_weight) mean.add(line.slope, weight);
  }
  if (mean.weight == 0 && makeline_pair_skew != no_pairs) {
    for (auto a = lines.begin(); a != lines.end(); ++a) {
      for (auto b = std::next(a); b != lines.end(); ++b) add_line_pair(*a, *b, mean);
    }
  }
  return mean.value_or(fallback);
}

}  // namespace

double estimate_skews(POLY_BASE_ILIST& regions, std::optional<double> known_skew, double fallback) {
  const double skew = known_skew ? *known_skew : page_skew(regions, fallback);
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    BK_REGN& info = ensure_bk_regn(region);
    info.skew = region_skew(region, skew);
    for (BK_LINE& line : bk_lines(region.textlines)) {
      line.slope = info.skew;
      line.fit_constrained_line(info.small_limit);
    }
  }
  return skew;
}

}  // namespace zelk
