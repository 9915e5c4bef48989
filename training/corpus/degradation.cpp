/*
 * Turns the drawn coverage of a letter, from 0 for paper to 1 for full ink, into a grey scan. One
 * of the two random functions picks a `Degradation`, and `degrade` applies it in physical order:
 * worn strokes or printer dots, blur, halftone screen, coarse scan, then threshold and noise.
 * Steps left at their defaults are skipped or change nothing. Filters work along rows, and columns
 * are reached by transposing. All draws come from the one `Random` passed along, so adding or
 * reordering a draw changes every later one for the same seed.
 */
#include "training/corpus/degradation.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

namespace zelk::training {

namespace {

constexpr float body_em = 44;  // 10.5 points at 300 dpi
constexpr int middle_grey = 128;
constexpr float office_scan_share = 0.12f;

// `__restrict` promises that the two ranges do not overlap, so callers have to write into a
// separate image.
void add_scaled(float* __restrict target, const float* __restrict source, float factor, int count) {
  for (int i = 0; i < count; ++i) target[i] += factor * source[i];
}

Coverage transposed(const Coverage& image) {
  Coverage result(image.height, image.width);
  for (int y = 0; y < image.height; ++y)
    for (int x = 0; x < image.width; ++x) result.at(y, x) = image.at(x, y);
  return result;
}

void blur(Coverage& image, float deviation) {
  // This also keeps a deviation of 0 away from the division below.
  if (deviation < 0.25f) return;
  // A deviation of 1 gives a radius of 3 and so seven weights. They are divided by their total
  // further down, so solid areas keep their darkness.
  const int radius = static_cast<int>(std::ceil(2.2f * deviation));
  std::vector<float> kernel;
  for (int i = -radius; i <= radius; ++i) kernel.push_back(std::exp(-i * i / (2 * deviation * deviation)));
  const float total = std::accumulate(kernel.begin(), kernel.end(), 0.f);
  // Rows run into each other at their ends, which is harmless as margins are paper, and makes one long loop.
  const int count = static_cast<int>(image.pixels.size());
  // Blurring along rows and then along columns equals one blur in two dimensions, at far less
  // cost. A step of one row is a shift by the image's width.
  for (const int stride : {1, image.width}) {
    std::vector<float> result(count);
    for (int i = -radius; i <= radius; ++i) {
      const int shift = i * stride;
      if (std::abs(shift) >= count) continue;
      // Pixel p gains the pixel at p + shift. A positive shift starts later in the source and a
      // negative one later in the target, and the shortened count keeps both inside. What lies
      // beyond the image counts as paper.
      add_scaled(result.data() + std::max(-shift, 0), image.pixels.data() + std::max(shift, 0),
                 kernel[i + radius] / total, count - std::abs(shift));
    }
    image.pixels = std::move(result);
  }
}

// Each new row is the mean of `factor` old ones.
Coverage shrink_rows(const Coverage& image, float factor) {
  // The last row may be covered only in part: 10 rows shrunk by 4 give 3, and the third averages
  // two old rows with two of paper, as its sum is still divided by 4.
  Coverage result(image.width, static_cast<int>(std::ceil(image.height / factor)));
  for (int y = 0; y < result.height; ++y) {
    const float top = y * factor;
    const float bottom = std::min<float>(top + factor, image.height);
    for (int row = static_cast<int>(top); row < bottom; ++row) {
      // The part of the old row that lies within the new one. With factor 2.5, new row 1 spans 2.5
      // to 5, so old row 2 counts half and rows 3 and 4 count fully.
      const float share = std::min<float>(row + 1, bottom) - std::max<float>(row, top);
      add_scaled(result.row(y), image.row(row), share / factor, image.width);
    }
  }
  return result;
}

Coverage stretch_rows(const Coverage& image, float factor, int height) {
  Coverage result(image.width, height);
  for (int y = 0; y < height; ++y) {
    // Centres of rows are matched rather than their edges. With factor 2, row 1 falls at 0.25 and
    // mixes three quarters of old row 0 with a quarter of row 1. Row 0 would fall at -0.25 and is
    // clamped.
    const float source = std::clamp((y + 0.5f) / factor - 0.5f, 0.f, image.height - 1.f);
    const int above = static_cast<int>(source);
    add_scaled(result.row(y), image.row(above), 1 - (source - above), image.width);
    add_scaled(result.row(y), image.row(std::min(above + 1, image.height - 1)), source - above, image.width);
  }
  return result;
}

// `small` has to lie transposed, its rows being columns of the result. Stretching these to
// `width`, turning the image and stretching again then needs one transposition instead of two.
Coverage enlarge_transposed(const Coverage& small, float factor, int width, int height) {
  return stretch_rows(transposed(stretch_rows(small, factor, width)), factor, height);
}

// Smooth noise whose features are about `size` pixels wide.
Coverage noise_field(int width, int height, float size, float deviation, Random& random) {
  // Noise that is switched off takes no random numbers.
  if (deviation == 0) return {width, height};
  constexpr float lost_by_smoothing = 1.5f;
  // Width and height are swapped because `enlarge_transposed` expects it. The two extra knots give
  // the last pixels a neighbour to interpolate with.
  Coverage knots(static_cast<int>(height / size) + 2, static_cast<int>(width / size) + 2);
  // Interpolation averages neighbouring knots and so narrows their spread, which is why they are
  // drawn with 1.5 times the deviation.
  for (float& knot : knots.pixels) knot = random.normal(deviation * lost_by_smoothing);
  return enlarge_transposed(knots, size, width, height);
}

// Thin or blurred strokes never get black, and whoever sets a threshold allows for that.
float stem_darkness(const Coverage& image) {
  constexpr int levels = 32;
  constexpr int faintest = levels / 8;
  constexpr int palest_stem = levels / 3;
  std::array<int, levels + 1> counts{};
  int inked = 0;
  for (const float value : image.pixels) {
    // Pixels below an eighth of full darkness count as paper.
    if (value * levels < faintest) continue;
    ++counts[std::min(static_cast<int>(value * levels + 0.5f), levels)];
    ++inked;
  }
  int level = levels;
  // Walks down from the darkest level until a twelfth of the inked pixels has been seen, so a few
  // dark specks do not decide: of 1200 inked pixels it takes 100. The walk stops at level 10 of
  // 32, which keeps the callers' gain at 3.2 or less. A blank image gives 1.
  for (int darker = counts[level]; level > palest_stem && darker * 12 < inked;) darker += counts[--level];
  return static_cast<float>(level) / levels;
}

void fade_hairlines(Coverage& image, const Degradation& degradation, Random& random) {
  constexpr float needed_support = 0.5f;
  constexpr float abruptness = 6;
  // The blur spreads a thin stroke's ink over paper but leaves the middle of a wide one dark, so
  // this copy tells hairlines from stems.
  Coverage support = image;
  blur(support, 0.8f * degradation.hairline);
  const float gain = 1 / stem_darkness(support);
  // The edge of a stem has little support of its own, so each pixel may borrow its neighbours'.
  const Coverage luck = noise_field(image.width, image.height, degradation.patch_size, 0.1f, random);
  // The outermost pixels are left alone, as they lack a neighbour on one side.
  for (int y = 1; y + 1 < image.height; ++y) {
    for (int x = 1; x + 1 < image.width; ++x) {
      const float best = std::max(
          {support.at(x, y), support.at(x - 1, y), support.at(x + 1, y), support.at(x, y - 1), support.at(x, y + 1)});
      // Full support gives 3.5, clamped to 1, and the ink stays. Support of 0.3 gives -0.7, and it
      // vanishes. Only between about 0.42 and 0.58 does a pixel fade in part, and there `luck`
      // matters most.
      image.at(x, y) *= std::clamp(0.5f + abruptness * (best * gain + luck.at(x, y) - needed_support), 0.f, 1.f);
    }
  }
}

void apply_screen(Coverage& image, const Degradation& degradation) {
  // One table serves both axes, so it is as long as the larger side.
  std::vector<float> wave(std::max(image.width, image.height));
  for (std::size_t i = 0; i < wave.size(); ++i)
    wave[i] = std::cos(2 * std::numbers::pi * i / degradation.screen_period);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x) {
      float& ink = image.at(x, y);
      // The wave is scaled by the ink, so blank paper stays blank, and it has its full strength
      // from a quarter of ink upwards. With a screen of 0.6, solid ink drops to 0.4 where the
      // product of the waves is -1.
      ink = std::clamp(ink + std::min(4 * ink, 1.f) * degradation.screen * wave[x] * wave[y], 0.f, 1.f);
    }
  }
}

void sharpen(Coverage& image, float amount) {
  constexpr float neighbourhood = 0.75f;
  // The darkest pixel is brought to 1, but a faint image is at most doubled.
  const float gain = 1 / std::max(std::ranges::max(image.pixels), 0.5f);
  Coverage blurred = image;
  blur(blurred, neighbourhood);
  // Each pixel moves away from its surroundings: with an amount of 2, ink of 0.6 amid 0.4 becomes
  // 1 before the gain.
  for (std::size_t i = 0; float& ink : image.pixels)
    ink = std::clamp(gain * (ink + amount * (ink - blurred.pixels[i++])), 0.f, 1.f);
}

// The head heats each dot on its own, and some less than others. Where the paper is worn, whole parts of a letter fade.
void print_in_dots(Coverage& image, const Degradation& degradation, Random& random) {
  constexpr float least_covered = 0.42f;
  constexpr float streak_share = 0.06f;
  const float size = degradation.dot_size;
  // Turned twice, so the dots lie the same way round as the image.
  const Coverage covered = transposed(shrink_rows(transposed(shrink_rows(image, size)), size));
  const Coverage fading = noise_field(covered.width, covered.height, 4, degradation.fading, random);
  Coverage dots(covered.width, covered.height);
  for (int y = 0; y < dots.height; ++y) {
    // Drawn once for each row of dots, so a whole row turns pale together: with fading of 0.2 its
    // heat is 0.6.
    const float heat = random.chance(streak_share) ? 1 - 2 * degradation.fading : 1;
    for (int x = 0; x < dots.width; ++x) {
      // A dot is either heated or not, depending on how much of it the letter covers. Unheated
      // dots stay paper and take no random number.
      if (covered.at(x, y) <= least_covered) continue;
      const float loss = std::abs(fading.at(x, y)) + random.uniform(0, 0.6f * degradation.fading);
      dots.at(x, y) = std::clamp(heat - loss, 0.f, 1.f);
    }
  }
  const auto dot_at = [size](int pixel, int count) {
    // The dot under the pixel's centre is taken. The limit keeps rounding from reaching past the
    // last dot.
    return std::min(static_cast<int>((pixel + 0.5f) / size), count - 1);
  };
  for (int y = 0; y < image.height; ++y)
    for (int x = 0; x < image.width; ++x) image.at(x, y) = dots.at(dot_at(x, dots.width), dot_at(y, dots.height));
}

void scan_coarsely(Coverage& image, const Degradation& degradation, Random& random) {
  const float factor = degradation.upscaling;
  // Turned only once, so `coarse` lies transposed, as `enlarge_transposed` needs it. The steps in
  // between treat both directions alike.
  Coverage coarse = shrink_rows(transposed(shrink_rows(image, factor)), factor);
  if (degradation.scan_grain > 0)
    for (float& value : coarse.pixels) value = std::max(value + random.normal(degradation.scan_grain), 0.f);
  if (degradation.sharpening > 0) sharpen(coarse, degradation.sharpening);
  if (degradation.bilevel_scan) {
    // Measured after sharpening, which changes how dark the stems are.
    const float threshold = degradation.threshold * stem_darkness(coarse);
    // Pixels of 0.1 or less stay paper whatever the noise, which prevents specks in the margins.
    // The comparison yields 0 or 1.
    for (float& value : coarse.pixels) value = value > 0.1f && value + random.normal(degradation.grain) > threshold;
  }
  image = enlarge_transposed(coarse, factor, image.width, image.height);
}

}  // namespace

Degradation random_degradation(Random& random, float em_pixels, float severity) {
  // Large type suffers less in proportion, but a finer scan shows the same wear larger.
  const float scale = std::pow(em_pixels / body_em, 0.75f);
  // The root shifts the draws towards heavy wear: 0.25 becomes 0.5.
  const float wear = severity * std::sqrt(random.uniform());
  Degradation result;
  // The chance shrinks with severity below 1, and at 0 neither this nor any special kind further
  // down is picked.
  if (random.chance(office_scan_share * std::min(severity, 1.f))) {
    // Laser print on a flatbed. Nothing is worn, but hairlines are thinner than a pixel, and the threshold decides what
    // is left of them: of a 4 perhaps only its stem.
    result.blur = random.uniform(0.3f, 1.3f);
    result.threshold = random.uniform(0.28f, 0.5f);  // above it, a t may lose its bar
    result.grain = random.uniform(0.01f, 0.05f);
    result.grain_size = 1;
    return result;
  }
  result.ink_spread =
      scale * severity * (random.chance(0.12f) ? random.uniform(0.3f, 1.f) : random.uniform(-0.1f, 0.4f));
  result.blur = scale * severity * random.uniform(0.3f, 1.15f);
  result.threshold = std::clamp(0.48f + wear * random.normal(0.13f), 0.24f, 0.72f);
  result.grain = wear * random.uniform(0.01f, 0.12f);
  result.grain_size = std::max(1.f, scale * random.uniform(1, 2.6f));
  result.patchiness = wear * (random.chance(0.25f) ? random.uniform(0.1f, 0.26f) : random.uniform(0, 0.1f));
  result.patch_size = scale * random.uniform(3, 9);

  // Only one of these kinds can apply, and each is tried when those before it were not picked. At
  // full severity hairlines thus get 0.36 of the remaining 0.7, about a quarter. The branches
  // adjust values drawn above, so they have to follow them.
  if (random.chance(0.3f * std::min(severity, 1.f))) {
    result.bilevel_scan = random.chance(0.25f);
    const float scanned_em = result.bilevel_scan ? random.uniform(19, 32) : random.log_uniform(10.5f, 32);
    // Type of 88 pixels that was scanned at 22 gives 4. Type smaller than the scan gives 1, and
    // `degrade` then skips the coarse scan.
    result.upscaling = std::max(1.f, em_pixels / scanned_em);
    // Shrinking and enlarging soften the image as well, so the wear drawn above is reduced.
    result.blur *= 0.5f;
    result.ink_spread *= 0.4f;
    result.patchiness *= 0.4f;
    result.grain *= 0.6f;
    // Moves the centre from 0.48 to 0.53 and narrows the spread: 0.58 becomes 0.6.
    result.threshold = 0.53f + (result.threshold - 0.48f) * 0.7f;
    if (!result.bilevel_scan && random.chance(0.75f)) result.sharpening = random.uniform(1.5f, 3);
    if (result.bilevel_scan || result.sharpening > 0) result.threshold -= 0.08f;
  } else if (random.chance(0.36f * std::min(severity, 1.f))) {
    result.hairline = scale * random.uniform(1.5f, 3.4f);
    result.ink_spread *= 0.2f;
    result.threshold = std::min(result.threshold, 0.58f);
  } else if (random.chance(0.08f * std::min(severity, 1.f))) {
    result.screen = random.uniform(0.2f, 0.6f);
    result.screen_period = random.uniform(3, 6);
  } else if (random.chance(0.15f * std::min(severity, 1.f))) {
    // Heavy inking on soft paper clogs the small counters and rounds the serifs off.
    result.blur = scale * severity * random.uniform(1, 1.6f);
    result.threshold = random.uniform(0.3f, 0.45f);
  }
  return result;
}

Degradation random_thermal_print(Random& random, float em_pixels, float severity) {
  const float scanned_em = random.log_uniform(12, 30);
  Degradation result;
  // Type of 44 pixels that is 22 dots high gets dots of 2 pixels. The blur below follows this
  // size, so it joins the dots equally well at any scale.
  result.dot_size = em_pixels / random.uniform(18, 56);
  result.fading = severity * (random.chance(0.4f) ? random.uniform(0.12f, 0.34f) : random.uniform(0, 0.12f));
  result.blur = result.dot_size * random.uniform(0.45f, 0.8f);
  result.upscaling = std::max(1.f, em_pixels / scanned_em);
  result.scan_grain = severity * random.uniform(0, 0.04f);
  // Smaller scans are sharpened more: 20 pixels give 1.7, while 12 and 30 meet the limits of 2.5
  // and 1.5.
  result.sharpening = std::clamp(34 / scanned_em, 1.5f, 2.5f);
  result.threshold = random.uniform(0.28f, 0.5f);
  result.grain = random.uniform(0, 0.03f);
  return result;
}

GreyImage degrade(Coverage coverage, const Degradation& degradation, Random& random) {
  const int width = coverage.width;
  const int height = coverage.height;
  if (degradation.hairline > 0) fade_hairlines(coverage, degradation, random);
  if (degradation.dot_size > 0) print_in_dots(coverage, degradation, random);
  blur(coverage, degradation.blur);
  if (degradation.screen > 0) apply_screen(coverage, degradation);
  if (degradation.upscaling > 1) scan_coarsely(coverage, degradation, random);
  // Measured after all the steps that change darkness, so that the threshold is a share of what
  // the stems have left.
  const float gain = 1 / stem_darkness(coverage);
  const Coverage patches = noise_field(width, height, degradation.patch_size, degradation.patchiness, random);
  const Coverage grain = noise_field(width, height, degradation.grain_size, degradation.grain, random);

  constexpr float grain_on_paper = 0.2f;
  // Two slopes put the threshold at middle grey while paper stays white and full ink black. At 0.4
  // they are 1.25 and 0.83, so ink of 0, 0.4 and 1 gives darkness of 0, 0.5 and 1. The threshold
  // must lie strictly between 0 and 1, or one of them divides by zero.
  const float pale_slope = 0.5f / degradation.threshold;
  const float dark_slope = 0.5f / (1 - degradation.threshold);
  const float threshold = degradation.threshold;
  GreyImage grey(width, height);
  const std::size_t count = grey.pixels.size();
  std::uint8_t* __restrict target = grey.pixels.data();
  for (std::size_t i = 0; i < count; ++i) {
    const float ink = coverage.pixels[i] * gain;
    // Blank paper gets a fifth of the grain, and ink of 0.2 or more gets all of it.
    const float noise = grain.pixels[i] * std::min(grain_on_paper + 4 * ink, 1.f);
    // Patches multiply the ink, so they leave paper untouched, while grain is added.
    const float excess = ink * (1 + patches.pixels[i]) + noise - threshold;
    const float darkness = 0.5f + excess * (excess < 0 ? pale_slope : dark_slope);
    // Darkness of one half becomes 128, the first value that `binarise` takes for paper. White
    // would be 256, hence the clamp before the narrowing.
    target[i] = static_cast<std::uint8_t>(std::clamp(static_cast<int>(256 * (1 - darkness)), 0, 255));
  }
  return grey;
}

Bitmap binarise(const GreyImage& image) {
  Bitmap bitmap(image.width, image.height);
  std::ranges::transform(image.pixels, bitmap.pixels.begin(), [](std::uint8_t grey) { return grey < middle_grey; });
  return bitmap;
}

int reach_of(const Degradation& degradation) {
  // A blur of 2 with an upscaling of 3 gives 6. `ink_spread` is not included, as it belongs to the
  // outline itself.
  return static_cast<int>(std::ceil(1.5f * degradation.blur + degradation.upscaling));
}

}  // namespace zelk::training
