// Fits straight lines to the tops and bottoms of a text line's glyphs.

#include <algorithm>
#include <cmath>

#include "engine/layout/records/line_record.h"
#include "engine/layout/records/line_tunables.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

// Leaves glyphs out of the fit that are much lower than the line.
BOOL_THRESHOLD bkline_height_window{"bkline_height_window", true};
DOUBLE_THRESHOLD bkline_min_height_factor{"bkline_min_height_factor", 0.75};  // than this, in median heights

// Bounds the histogram of heights, so `mean_height` has to be set before the median is taken.
constexpr int size_range_in_mean_heights = 3;
constexpr double max_bottom_error = 1.0;

// A basebox, or a clump with the rows of its band.
struct Glyph {
  I2BOX box;
  int top;
  int bottom;

  double x() const { return (box.left + box.right) * 0.5; }
};

// Visits the glyphs that qualify or, when there are none, all of them; `visit` is told which case it is.
template <class Qualifies, class Visit>
void for_each_glyph(const BK_LINE& line, int band, Qualifies qualifies, Visit visit) {
  bool found = false;
  // The second pass runs only if the first visited nothing, so no glyph is visited twice.
  for (const bool selective : {true, false}) {
    const auto offer = [&](const Glyph& glyph) {
      if (selective && !qualifies(glyph)) return;
      found = true;
      visit(glyph, selective);
    };
    // Clumps stand in only for a line without any baseboxes, and `band` has no effect on them.
    if (line.baseboxes.empty()) {
      for (const CLUMP& clump : line.clumps) offer({clump.box, clump.band_top, clump.band_bottom});
    }
    for (const BASEBOX& basebox : line.baseboxes) {
      // The band is checked in both passes. If no basebox lies in it, nothing is visited at all.
      if (basebox.in_band(band)) offer({basebox.box, basebox.box.top, basebox.box.bottom});
    }
    if (found) return;
  }
}

auto at_least(int height) {
  return [height](const Glyph& glyph) { return glyph.box.height() >= height; };
}

// A median height of 21 gives 0.75 * 21 + 0.5 = 16.25, so 16, unless `min_height` is greater.
int min_full_height(const BK_LINE& line, int min_height) {
  return std::max(min_height, static_cast<int>(bkline_min_height_factor * line.median_height + 0.5));
}

}  // namespace

// Selects glyphs by the height of their box but samples bottom minus top, which for a clump is the
// height of its band. Without samples the mean height serves as the median.
void BK_LINE::compute_median_size(int min_height, int band) {
  HISTOGRAM sizes(0, static_cast<int>(size_range_in_mean_heights * mean_height + 1));
  for_each_glyph(*this, band, at_least(min_height),
                 [&](const Glyph& glyph, bool) { sizes.add(glyph.bottom - glyph.top); });
  median_height = sizes.empty() ? mean_height : sizes.median();
}

// Adds to the fits without clearing them, and either may be null. The median comes first because
// both height limits derive from it.
void BK_LINE::accumulate_tbs(LINLSQ* bottoms, LINLSQ* tops, int min_height, int band) {
  compute_median_size(min_height, band);
  const int low = bkline_height_window ? min_full_height(*this, min_height) : min_height;
  const auto add_points = [&](const Glyph& glyph, bool) {
    if (bottoms) bottoms->add(glyph.x(), glyph.bottom);
    if (tops) tops->add(glyph.x(), glyph.top);
  };
  // Each basebox adds a single point; the upper limit and the weighting by width below are for
  // clumps only.
  if (!baseboxes.empty()) return for_each_glyph(*this, band, at_least(low), add_points);

  recompute_ends();
  const int high = static_cast<int>(bkline_tall_factor * median_height);
  const auto has_text_height = [&](const Glyph& glyph) {
    if (!bkline_height_window) return glyph.bottom - glyph.top >= low;
    return low <= glyph.box.height() && glyph.box.height() <= high;
  };
  // A wide clump is several characters, and weighs as much.
  for_each_glyph(*this, band, has_text_height, [&](const Glyph& glyph, bool qualified) {
    const int height = glyph.box.height();
    // A clump 60 wide and 20 high adds three points, all at its centre. Those visited for want of
    // qualifying ones count once, and the test for height prevents a division by zero.
    const int characters = qualified && height > 0 ? std::max(1, glyph.box.width() / height) : 1;
    for (int i = 0; i < characters; ++i) add_points(glyph, qualified);
  });
}

// Measures against the line as fitted, with `median_height` as the lower limit's base, so both
// must be up to date.
void BK_LINE::compute_err_fraction(int min_height, int band) {
  int points = 0;
  int errors = 0;
  for_each_glyph(*this, band, at_least(min_full_height(*this, min_height)), [&](const Glyph& glyph, bool) {
    ++points;
    if (std::abs(bottom_at(glyph.x()) - glyph.bottom) > max_bottom_error) ++errors;
  });
  // 3 errors among 12 points give 0.25. No points at all count as entirely wrong.
  err_fraction = points > 0 ? static_cast<float>(errors) / static_cast<float>(points) : 1;
}

// Keeps the slope and fits only the offsets. These must be set before the error measures, which
// compare the glyphs with the finished line.
void BK_LINE::fit_offsets(const LINLSQ& bottoms, const LINLSQ& tops, int min_height, int band) {
  bottom_offset = bottoms.c(slope);
  top_offset = tops.c(slope);
  bottom_rms = bottoms.rms(slope, bottom_offset);
  compute_err_fraction(min_height, band);
}

void BK_LINE::fit_constrained_line(int min_height, int band) {
  bottom_fit.clear();
  top_fit.clear();
  accumulate_tbs(&bottom_fit, &top_fit, min_height, band);
  // Counts points rather than clumps, so a wide clump may count several times. With none, the
  // earlier offsets and the saved fit remain.
  clump_count = bottom_fit.count();
  if (clump_count < 1) return;
  fit_offsets(bottom_fit, top_fit, min_height, band);
  saved_bottom_fit = bottom_fit;
}

// Collects the glyphs only on first use or for another `min_height`. Otherwise it solves the
// stored sums for the current slope, and `err_fraction` stays as it was.
void BK_LINE::refit_joined_line(int min_height) {
  if (!memory_.in_use || memory_.min_height != min_height) {
    fit_constrained_line(min_height);
    memory_.in_use = true;
    memory_.min_height = min_height;
  } else if (clump_count > 0) {
    bottom_offset = bottom_fit.c(slope);
    top_offset = top_fit.c(slope);
    bottom_rms = bottom_fit.rms(slope, bottom_offset);
  }
}

// Uses local sums, so `bottom_fit` and `top_fit` stay untouched. The slope comes from the bottoms
// alone, and the offsets of both edges are then fitted to it.
void BK_LINE::fit_free_line(int min_height, int band) {
  LINLSQ bottoms;
  LINLSQ tops;
  accumulate_tbs(&bottoms, &tops, min_height, band);
  clump_count = bottoms.count();
  if (clump_count < 1) return;
  slope = bottoms.m();
  fit_offsets(bottoms, tops, min_height, band);
}

void BK_LINE::constrained_refit(double new_slope) {
  slope = new_slope;
  // The saved fit steps in when `bottom_fit` has no points. The band collapses onto the fitted
  // offsets.
  const LINLSQ& bottoms = bottom_fit.count() > 0 ? bottom_fit : saved_bottom_fit;
  bottom_offset = band_bottom = bottoms.c(slope);
  top_offset = band_top = top_fit.c(slope);
  bottom_rms = bottoms.rms(slope, bottom_offset);
}

// The top has precedence: while the band is not yet full it may take the band beyond `max_height`.
void BK_LINE::widen_band(double top, double bottom, double max_height) {
  if (top < band_top) {
    // With a limit of 30, a band of 100 to 120 and a top of 80 become 80 to 120. A band already 30
    // high or more does not grow.
    band_top = band_bottom - band_top < max_height ? top : std::min(band_top, band_bottom - max_height);
  }
  if (bottom > band_bottom) {
    // Works with the top just updated. With a limit of 30, a band of 100 to 120 and a bottom of
    // 140 stop at 130.
    band_bottom = bottom - band_top < max_height ? bottom : std::max(band_bottom, band_top + max_height);
  }
}

void BK_LINE::reset_top_and_bottom(int reference_x, double max_height) {
  const auto is_same = [&](const ResetBand& band) {
    return band.reference_x == reference_x && band.max_height == max_height && band.slope == slope;
  };
  // The stored band holds only for the same reference, limit and slope.
  if (memory_.band && is_same(*memory_.band)) {
    band_top = memory_.band->top;
    band_bottom = memory_.band->bottom;
    return;
  }
  // Starts inside out, so that the first clump sets both edges. A line without clumps keeps it
  // that way.
  band_top = max_coordinate;
  band_bottom = -max_coordinate;
  for (const CLUMP& clump : clumps) {
    // Takes out the slope: at 0.1, a clump starting 100 columns right of the reference is raised
    // by 10.
    const double drop = (clump.box.left - reference_x) * slope;
    widen_band(clump.band_top - drop, clump.band_bottom - drop, max_height);
  }
  if (memory_.in_use) memory_.band = ResetBand{reference_x, max_height, slope, band_top, band_bottom};
}

}  // namespace zelk
