// Derives a font's kerning, spaces, digit pitch and character widths from its histograms. Each is the mean of a window
// around the bulk of the samples, so that strays do not count.

#include <algorithm>
#include <cmath>

#include "engine/model/font/font_stats.h"
#include "engine/model/font/font_tunables.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD kern_window_divisor{"fontmgr_kern_window_divisor", 2.5, {0.1, 100}};  // of the letter unit
// Around the bulk of the spaces, in which they are averaged.
DOUBLE_THRESHOLD space_window_share{"fontmgr_space_window_share", 0.25};
DOUBLE_THRESHOLD width_window{"fontmgr_width_window", 1.5};  // pixels
// The band of spaces, in letter units beyond the kern; it reaches at least to a multiple of the kern.
DOUBLE_THRESHOLD narrowest_space{"fontmgr_narrowest_space", 0.25};
DOUBLE_THRESHOLD widest_space{"fontmgr_widest_space", 1.25};
DOUBLE_THRESHOLD space_kern_multiple{"fontmgr_space_kern_multiple", 3.0};

constexpr int widest_wide_space = 3;  // in widths of the band
constexpr int min_samples_for_window = 3;
constexpr float min_kern_spread = 0.5f;
constexpr float min_space_spread = 1;

// In a skewed histogram, the quartile on the side away from the tail.
float bulk_of(const HISTOGRAM& histogram) {
  const float median = histogram.median();
  const float mean = histogram.mean();
  if (mean - 1 > median) return histogram.fractile(0.25f);
  return median > mean + 1 ? histogram.fractile(0.75f) : median;
}

FontMeasure window(const HISTOGRAM& histogram, float centre, double reach) {
  const auto low = static_cast<float>(centre - reach);
  const auto high = static_cast<float>(centre + reach);
  return {histogram.range_mean(low, high), histogram.range_count(low, high), histogram.range_sd(low, high)};
}

FontMeasure whole(const HISTOGRAM& histogram) { return {histogram.mean(), histogram.total_count(), histogram.sd()}; }

FontMeasure pitch_window(const HISTOGRAM& histogram) {
  const float median = histogram.median();
  return window(histogram, median, median * langpack_digitpitchwobble);
}

// In Garamond, "11" takes three quarters of the room of "99". Measured by the mean of both, a 9 seems to stand a space
// apart: "1991" would be read as "19 91".
bool is_one_narrower(const HISTOGRAM& beside_one, const HISTOGRAM& without_one) {
  constexpr int min_pairs = 5;
  // Garamond has 0.86, and faces whose figures are all alike 0.95 and more. In broken print, the halves of a 0 pass for
  // ones and make up to 0.77.
  constexpr float min_ratio = 0.8f;
  constexpr float max_ratio = 0.92f;
  if (beside_one.total_count() < min_pairs || without_one.total_count() < min_pairs) return false;
  const float ratio = beside_one.median() / without_one.median();
  return ratio > min_ratio && ratio < max_ratio;
}

}  // namespace

void FONT_STAT::setup_kern_counts() {
  kern_histogram.set_min_max(-max_width, max_width + max_gap);
  for (HISTOGRAM* pitches : {&digit_pitch_histogram, &likely_digit_pitch_histogram, &pitch_beside_one_histogram,
                             &pitch_without_one_histogram})
    pitches->set_min_max(0, 2 * max_width);
}

FontMeasure FONT_STAT::compute_kern_stats() const {
  const double reach = letter_unit / kern_window_divisor;
  FontMeasure found = kern_histogram.total_count() >= min_samples_for_window
                          ? window(kern_histogram, bulk_of(kern_histogram), reach)
                          : whole(kern_histogram);
  if (kern_histogram.empty()) found.mean = static_cast<float>(reach);
  found.spread = std::max(found.spread, min_kern_spread);
  return found;
}

void FONT_STAT::compute_kern() {
  kern = compute_kern_stats();
  digit_pitch = pitch_window(digit_pitch_histogram);
  // Some pages have no other figures than 10 and 21, whose ones read as letters at first. Without a pitch, the blank
  // behind a 1 would pass for a space: "M1 1".
  if (digit_pitch.count == 0 && likely_digit_pitch_histogram.total_count() >= min_samples_for_window)
    digit_pitch = pitch_window(likely_digit_pitch_histogram);
  digits_vary = is_one_narrower(pitch_beside_one_histogram, pitch_without_one_histogram);
  space_low = static_cast<float>(narrowest_space * letter_unit + kern.mean + kern.spread);
  space_high = static_cast<float>(
      std::max(widest_space * letter_unit + 2 * kern.spread + kern.mean, space_kern_multiple * kern.mean));

  const int low = static_cast<int>(space_low);
  const int high = static_cast<int>(space_high + 1);
  space_histogram.set_min_max(low, high);
  same_font_space_histogram.set_min_max(low, high);
  wide_space_histogram.set_min_max(high + 1, widest_wide_space * high);
  digit_gap_histogram.set_min_max(0, high);
  spaced_digit_pitch_histogram.set_min_max(static_cast<int>(digit_pitch.mean), static_cast<int>(2 * digit_pitch.mean));
}

void FONT_STAT::compute_digsp() {
  digit_gap = pitch_window(digit_gap_histogram);
  spaced_digit_pitch = pitch_window(spaced_digit_pitch_histogram);
}

FontMeasure FONT_STAT::compute_space_stats(const HISTOGRAM& spaces) const {
  const float bulk = bulk_of(spaces);
  FontMeasure found =
      spaces.total_count() >= min_samples_for_window ? window(spaces, bulk, bulk * space_window_share) : whole(spaces);
  if (found.count == 0) found.mean = kern.mean + letter_unit;
  found.spread = std::max(found.spread, min_space_spread);
  return found;
}

// A typewriter face that was not known as such, as small capitals and light italics often are, has wider spaces than
// the band allows for. What lies in the band is then the room beside its narrow letters, and "Zimmermann" would become
// "Z immermann". In other type, at most a third of the spaces are so wide.
bool FONT_STAT::has_wide_spaces() const {
  constexpr int min_count = 500;  // a space within the font counts ten times
  return wide_space_histogram.total_count() >= std::max(min_count, 2 * space_histogram.total_count());
}

void FONT_STAT::compute_space() {
  space = compute_space_stats(has_wide_spaces() ? wide_space_histogram : space_histogram);
  if (fontmgr_sd_fix == 1 && pooled_space_count > space.count / 20 + 1) {
    space.spread = static_cast<float>(std::sqrt(pooled_space_squares / pooled_space_count));
    space.count = pooled_space_count;
  }
}

void FONT_STAT::compute_widths() {
  for (ClassStats& own : classes) {
    if (own.widths.empty()) continue;
    const FontMeasure found = window(own.widths, own.widths.median(), width_window);
    own.width = {.mean = found.mean, .count = found.count, .spread = found.spread};
  }
}

}  // namespace zelk
