// Histograms of run lengths, and the tests of their peaks.

#include "engine/style/glyph/run_histogram.h"

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <vector>

#include "engine/style/glyph/profile_fit.h"
#include "engine/style/support/arithmetic.h"

namespace zelk::style {
namespace {

constexpr int longest_short_run = 7;         // in pixels
constexpr int histogram_fit_tolerance = 10;  // in 128ths of a step of the counts

// In 600ths of an inch.
constexpr int speck_width = 3;
constexpr int thinnest_stem = 5;
constexpr int hairline_limit = 7;
constexpr int longest_stroke = 101;
constexpr int min_ink = 40001;  // of all runs together

struct StemWidths {
  int alone = 0;        // the widest stem when it makes the only peak
  int with_others = 0;  // and when there are more
};
constexpr StemWidths ordinary_stems{19, 21};
constexpr StemWidths heavy_stems{23, 25};

constexpr int pixels_of(int six_hundredths, int dpi) { return dpi * six_hundredths / 600; }

// The run lengths at which the histogram peaks; the middle of a flat top.
std::vector<int> peak_lengths(const RunHistogram& histogram) {
  InkProfile profile;
  int halvings = 0;
  while (std::ranges::max(histogram) >> halvings > max_glyph_size) ++halvings;
  profile.length = static_cast<int>(histogram.size());
  profile.span = std::ranges::max(histogram) >> halvings;
  std::ranges::transform(histogram, profile.values.begin(),
                         [halvings](int count) { return static_cast<std::int8_t>(count >> halvings); });
  poly_fit(profile, histogram_fit_tolerance);

  const Polyline& line = profile.fine;
  std::vector<int> lengths;
  for (const int peak : poly_peaks(line))
    lengths.push_back(line.position[peak] + (line.rise[peak] == 0 ? line.run[peak] / 2 : 0) + 1);
  return lengths;
}

bool peaks_are_stems(const RunHistogram& histogram, int short_share, int dpi, StemWidths widest) {
  std::vector<int> peaks = peak_lengths(histogram);
  std::erase_if(peaks, [dpi](int length) { return length > std::min(pixels_of(longest_stroke, dpi), 63); });
  const bool starts_with_hairlines = peaks.size() == 2 ? peaks[0] == pixels_of(speck_width, dpi)
                                                       : peaks.size() > 2 && peaks[0] < pixels_of(hairline_limit, dpi);
  if (starts_with_hairlines) peaks.erase(peaks.begin());
  if (peaks.empty() || peaks.size() > 4) return false;

  const int widest_stem = pixels_of(peaks.size() == 1 ? widest.alone : widest.with_others, dpi);
  if (peaks[0] < pixels_of(thinnest_stem, dpi) || peaks[0] > widest_stem) return false;

  // A tint makes many short runs too, in a comb of close peaks.
  const auto close = [dpi](int one, int next) { return next - one < pixels_of(hairline_limit, dpi); };
  // In percent of all runs.
  const int max_short_runs = peaks.size() == 1 ? 90 : peaks.size() == 2 ? 80 : 75;
  return short_share <= max_short_runs || std::ranges::adjacent_find(peaks, close) == peaks.end();
}

}  // namespace

void row_run_histogram(ConstBitRow row, int from, int to, RunHistogram& histogram) {
  for (;;) {
    const int start = bits_find_black_fwd(row, from, to);
    from = bits_find_white_fwd(row, start, to);
    if (from >= to) return;
    ++histogram[std::min<int>(from - start, histogram.size()) - 1];
  }
}

RunSummary run_histogram_summary(const RunHistogram& histogram, int dpi) {
  const auto commonest = std::ranges::max_element(histogram);
  std::int64_t ink = 0;
  for (int bin = 0; bin < std::ssize(histogram); ++bin) ink += std::int64_t{bin + 1} * histogram[bin];
  return {.peak = *commonest > 0 ? static_cast<int>(commonest - histogram.begin()) + 1 : 0,
          .short_share = percent_of(std::accumulate(histogram.begin(), histogram.begin() + longest_short_run, 0),
                                    std::accumulate(histogram.begin(), histogram.end(), 0)),
          .enough_ink = ink >= pixels_of(min_ink, dpi)};
}

bool run_histogram_peaks(const RunHistogram& histogram, int short_share, int dpi) {
  return peaks_are_stems(histogram, short_share, dpi, ordinary_stems);
}

bool run_histogram_peaks2(const RunHistogram& histogram, int short_share, int dpi) {
  return peaks_are_stems(histogram, short_share, dpi, heavy_stems);
}

int box_area_sum(std::span<const GlyphRect> boxes) {
  int area = 0;
  for (const GlyphRect& box : boxes) area += (box.bottom - box.top + 1) * (box.right - box.left + 1);
  return area;
}

}  // namespace zelk::style
