// Weighs a letter's ink against the usual outline of its character, which gives the mean thickness of its strokes.

#include "engine/style/weight/stroke_thickness.h"

#include <algorithm>
#include <span>

#include "engine/style/letters/stroke_runs.h"
#include "engine/style/support/stroke_histogram.h"
#include "engine/style/weight/group_density.h"

namespace zelk::style {
namespace {

// Two separate measures of ink are worked out here. The rescaling takes mean box sizes from the
// overlapping letters of a list and rewrites the ink share of each letter in it. The stroke test
// takes one style group at a time and sorts its letters into buckets. Each bucket gets one typical
// outline length, the median of more than 10 values or else their mean, and each letter's black
// pixels are set against it. The thicknesses of all buckets then share one histogram, whose limit
// decides which letters get the bold flag.
float usual_boundary(std::span<const float> boundaries) {
  StrokeHistogram histogram{.bins = 10};
  if (std::ssize(boundaries) > histogram.bins && fhist_add(histogram, boundaries))
    return fhist_value_at(histogram, 0.5f);
  float sum = 0;
  for (const float boundary : boundaries) sum += boundary;
  return sum / static_cast<float>(boundaries.size());
}

// Where the letters do not part into two weights, only the thickest 4 percent count as bold.
float bold_thickness(const StrokeHistogram& histogram) {
  constexpr float min_separation = 2.6f;  // how many times better than the worst the best split must be
  const HistogramSplit split = fhist_fit(histogram);
  const float low = fhist_value_at(histogram, 0.04f);
  const float high = fhist_value_at(histogram, 0.96f);
  const bool has_two_weights = split.classes == 2 && split.separation >= min_separation;
  // A split outside the 4 to 96 percent range would leave almost no letters on one side, so the
  // upper mark serves instead.
  return has_two_weights && split.threshold >= low && split.threshold <= high ? split.threshold : high;
}

}  // namespace

void rescale_ink_shares(const LetterList& list, PageAnalysis& analysis) {
  int overlapping = 0;
  int heights = 0;
  int widths = 0;
  for (const int i : list) {
    if (!overlaps_a_neighbour(analysis.letters, i)) continue;
    ++overlapping;
    heights += analysis.letters[i].height;
    widths += analysis.letters[i].width;
  }
  // With no overlapping letter the shares stay as they were. The second test keeps the mean
  // height, a whole-number quotient and a divisor below, from being 0.
  if (overlapping == 0 || heights < overlapping) return;
  for (const int i : list) {
    GalleyLetter& letter = analysis.letters[i];
    const bool overlaps = overlaps_a_neighbour(analysis.letters, i);
    const int ink = overlaps ? contour_share(letter, analysis.facade.image) : letter.ink_count;
    letter.ink_share = ink / (heights / overlapping) * (widths / overlapping);
  }
}

std::vector<int> statistical_stroke_test(PageAnalysis& analysis) {
  constexpr int min_letters = 500;
  constexpr std::size_t max_of_a_character = 2000;
  std::vector<int> tested;
  for (int group = 1; group <= analysis.group_count(); ++group) {
    if (analysis.groups[group].letter_count < min_letters) continue;
    LetterList measured;
    std::vector<float> thicknesses;
    for (LetterList& bucket : bucket_letters(analysis.letters, {.cluster = group})) {
      bucket.resize(std::min(bucket.size(), max_of_a_character));
      std::vector<float> inks, boundaries;
      for (const int i : bucket) {
        const BoxPixels pixels = count_box_pixels(analysis.letters[i].box(), analysis.facade.image);
        inks.push_back(static_cast<float>(pixels.black));
        boundaries.push_back(static_cast<float>(pixels.boundary));
      }
      const float boundary = usual_boundary(boundaries);
      for (std::size_t k = 0; k < bucket.size(); ++k) {
        // Skipped letters enter neither list, so measured and thicknesses keep matching indices
        // for the marking below.
        if (inks[k] <= 0 || boundary <= 0) continue;
        measured.push_back(bucket[k]);
        // A stroke's outline runs along both of its sides, hence the factor 2. A stroke 3 wide and
        // 20 long has 60 pixels of ink and an outline of about 40, and 2 * 60 / 40 gives 3.
        thicknesses.push_back(2 * inks[k] / boundary);
      }
    }
    StrokeHistogram histogram;
    if (!fhist_add(histogram, thicknesses)) continue;
    const float limit = bold_thickness(histogram);
    for (std::size_t k = 0; k < measured.size(); ++k) {
      // The flag is only set here, so a letter marked bold earlier stays so even when it is thin.
      if (thicknesses[k] > limit) analysis.letters[measured[k]].flags.set(EntryFlag::bold);
    }
    tested.push_back(group);
  }
  return tested;
}

}  // namespace zelk::style
