/*
 * Places a candidate's image on a reference pixel and counts the pixels in which it differs from a
 * pattern or another sample. The two factories make a pair of bitmaps whose reference pixels are
 * normally one column apart, and keep the fractions lost in rounding to whole pixels. From those
 * fractions the match methods choose the likelier bitmap and the row shift, and best_alignment
 * then tries the neighbouring positions with a shrinking budget. Size checks and the merging of
 * patterns stand beside this and share no state with it.
 */
#include "engine/recognition/classify/amm/sample.h"

#include <algorithm>
#include <cmath>

#include "engine/recognition/classify/amm/amm_debug.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Off, the middle of the image stands in for the centroid: of samples placed by it, and of those on the baseline.
BOOL_THRESHOLD amm_place_by_moments{"amm_place_by_moments", true};
BOOL_THRESHOLD amm_centroid_column{"amm_centroid_column", true};
BOOL_THRESHOLD amm_four_alignments{"amm_four_alignments", true};  // tries the next row and column too

FLOAT_THRESHOLD amm_size_slack{"amm_size_slack", 1.5f};               // pixels by which sizes may always differ
FLOAT_THRESHOLD amm_width_tolerance{"amm_width_tolerance", 0.25f};    // and the share
FLOAT_THRESHOLD amm_height_tolerance{"amm_height_tolerance", 0.25f};  // likewise

// Centroids further apart than this many rows belong to different shapes, and the line aligns them instead.
constexpr float max_centroid_drop = 3;

// A value inside the range gives no positive distance and fits. Outside it, both limits must be
// passed: with a range of 20 to 20 and a tolerance of 0.25, 25 still fits and 26 does not, while
// 5.4 fits a range of 4 to 4 because 1.4 is within the slack.
bool misfits(float smallest, float largest, float value, float tolerance) {
  const auto too_far = [&](float distance, float from) {
    return distance > tolerance * from && distance > amm_size_slack;
  };
  return too_far(smallest - value, smallest) || too_far(value - largest, largest);
}

// A width of 5 gives column 2 and fraction 0.5, a width of 6 column 3 and fraction 0. The spreads
// are those of the frame, so create then records the image's width and height as the size.
InkMoments moments_of_frame(const PIXELS& image) {
  const int width = image.x_size();
  const int height = image.y_size();
  return {.cx = width / 2,
          .cy = height / 2,
          .fraction_x = width % 2 * 0.5f,
          .fraction_y = height % 2 * 0.5f,
          .sigma_x = static_cast<float>(width),
          .sigma_y = static_cast<float>(height)};
}

// `cost` takes a shift, whether to use the less likely bitmap, and a budget; each try only has to beat the best so far.
template <class Cost>
int best_alignment(float drop, int budget, Cost cost) {
  // The two shifts enclose the drop: 1.3 tries 1 and then 2, 1.7 tries 2 and then 1. The nearest
  // comes first because a good first score leaves the later tries a smaller budget.
  const int shift = static_cast<int>(std::floor(drop + 0.5f));
  int best = cost(shift, false, budget);
  if (!amm_four_alignments) return best;
  const int next_shift = drop >= static_cast<float>(shift) ? shift + 1 : shift - 1;
  for (const auto& [rows, alternate] : {std::pair(next_shift, false), {next_shift, true}, {shift, true}}) {
    best = std::min(best, cost(rows, alternate, std::min(best, budget)));
  }
  return best;
}

}  // namespace

int check_size(GlyphSize smallest, GlyphSize largest, GlyphSize size) {
  // Height is judged first, so a sample that is wrong in both directions gets mm_no_match.
  if (misfits(smallest.y, largest.y, size.y, amm_height_tolerance)) return mm_no_match;
  return misfits(smallest.x, largest.x, size.x, amm_width_tolerance) ? mm_wrong_width : 0;
}

void MM_PATTERN::fold(const MM_PATTERN& other) {
  const int total = sample_count + other.sample_count;
  const auto mean = [&](float own, float others) {
    // Weighted by samples: three at 0.2 and one at 0.6 give 0.3. Two empty patterns divide by 1
    // and give 0.
    return (own * sample_count + others * other.sample_count) / std::max(total, 1);
  };
  mean_fraction_x = mean(mean_fraction_x, other.mean_fraction_x);
  mean_offset_y = mean(mean_offset_y, other.mean_offset_y);
  // The means above still need the old count, so it changes after them.
  sample_count = total;
  black.add_white(0, other.black);
  white.add_white(0, other.white);
}

MM_SAMP MM_SAMP::create(const PIXELS& image, int font) {
  const InkMoments ink = amm_place_by_moments ? ink_moments(image) : moments_of_frame(image);
  MM_SAMP sample;
  sample.font = font;
  sample.size = {ink.sigma_x, ink.sigma_y};
  sample.fraction_x = ink.fraction_x;
  sample.fraction_y = ink.fraction_y;
  sample.first_ = MM_DATA::create(image, ink.cx, ink.cy);
  sample.second_ = MM_DATA::create(image, ink.cx + 1, ink.cy);
  sample.ink_area = sample.first_.bit_count() - sample.first_.count_all();
  return sample;
}

MM_SAMP MM_SAMP::create_bln(const PIXELS& image, int font, float midline, float x_height) {
  const InkMoments ink = ink_moments(image);
  const int width = image.x_size();
  const int row = static_cast<int>(midline);
  const int column = amm_centroid_column ? ink.cx : (width - 1) / 2;
  MM_SAMP sample;
  sample.font = font;
  sample.size = {static_cast<float>(width), x_height};
  sample.fraction_x = amm_centroid_column ? ink.fraction_x : (width - 1) * 0.5f - column;
  sample.fraction_y = midline - row;
  // With the midline at 12.4 and the centroid at 14.25, the row is 12 and the offset 2.25;
  // positive is downwards.
  sample.centroid_offset_y = (ink.cy - row) + ink.fraction_y;
  sample.first_ = MM_DATA::create(image, column, row);
  // In the last column both bitmaps use the same reference pixel, which keeps it inside the image.
  sample.second_ = MM_DATA::create(image, column + 1 < width ? column + 1 : column, row);
  sample.ink_area = sample.first_.bit_count() - sample.first_.count_all();
  return sample;
}

// Centroid offsets of 2.4 and 0.9 give a drop of 1.5. Offsets of 5 and 1 are too far apart, and
// the difference of the reference rows' fractions is returned instead.
float MM_SAMP::drop_below(float centroid_y, float reference_y) const {
  const float drop = centroid_offset_y - centroid_y;
  return std::abs(drop) <= max_centroid_drop ? drop : fraction_y - reference_y;
}

int MM_SAMP::match(const MM_PATTERN& pattern, bool display, int budget) const {
  ++amm_counters.sample_matches;
  const bool second = fraction_x - pattern.mean_fraction_x >= 0.5f;
  const float drop = drop_below(pattern.mean_centroid_y, pattern.mean_offset_y);
  int alignments_shown = 0;
  return best_alignment(drop, budget, [&](int shift, bool alternate, int limit) {
    const MM_DATA& tried = bitmap(second != alternate);
    if (display) mm_show_match(alignments_shown++, second != alternate, shift, pattern, tried);
    // The black test hands its remaining budget to the white one. If 40 shrinks to 30 and then to
    // 22, the score is 18 wrong pixels.
    return limit - pattern.white.quick_match_white(shift, tried, pattern.black.quick_match_black(shift, tried, limit));
  });
}

int MM_SAMP::match_from_here(const MM_SAMP& other, int budget) const {
  const bool own_second = fraction_x > 0.5f;
  const float lead = fraction_x - other.fraction_x;
  const bool others_second = lead <= 0.5f && (lead <= -0.5f || own_second);
  return best_alignment(other.drop_below(centroid_offset_y, fraction_y), budget,
                        [&](int shift, bool alternate, int limit) {
                          return bitmap(own_second).match_all(shift, other.bitmap(others_second != alternate), limit);
                        });
}

// The one whose reference position lies nearer to a whole column is held still.
int MM_SAMP::match(const MM_SAMP& other, int budget) const {
  // A fraction of 0.9 counts as 0.1 off, like 0.1 itself. The sample held still is tried with one
  // bitmap, the other with both, so the one that a single bitmap describes better is held.
  const auto off_column = [](const MM_SAMP& sample) { return std::min(sample.fraction_x, 1 - sample.fraction_x); };
  return off_column(other) > off_column(*this) ? match_from_here(other, budget) : other.match_from_here(*this, budget);
}

float MM_SAMP::vertical_symmetry() const {
  // The bitmap is compared with itself, and the fraction sets the shift: 0.1 gives 1, 0.5 gives 0
  // and 0.9 gives -1.
  return first_.vertical_symmetry(fraction_y <= 0.25f ? 1 : fraction_y >= 0.75f ? -1 : 0, first_);
}

PIXELS MM_SAMP::make_pixels() const { return first_.make_pixels(); }

std::pair<MM_SHRINK, MM_SHRINK> MM_SAMP::make_shrinks() const {
  return {first_.make_shrink(0xff, ShrinkRule::all), first_.make_shrink(0xff, ShrinkRule::any)};
}

}  // namespace zelk
