/*
 * Resizes images and maps them through affine transforms, for pixels of one or three 8-bit
 * channels. Resizing computes cubic weights once per axis, then goes through the result in
 * stripes, each of which takes one pass along the rows and one down the columns. Both passes use
 * integer weights that add up to 1 << weight_bits, and shortcuts for flat rows depend on that sum.
 * Warping follows each result row as a straight line through the source, cuts it into runs whose
 * source pixels are adjacent, and blends each run bilinearly.
 */
#include "host/image/resample.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <optional>
#include <span>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

constexpr int cubic_taps = 4;
constexpr int weight_bits = 12;
constexpr int half_weight = 1 << (weight_bits - 1);

// Weight of a source pixel by its distance: 1 at 0, and 0 at 1 and from 2 on. Between 1 and 2 it
// is negative, which keeps edges crisp but lets sums leave the range of a byte. At a place midway
// between pixels the four weights are -0.09375, 0.59375, 0.59375 and -0.09375.
double cubic(double distance) {
  constexpr double crispness = -0.75;
  const double d = std::abs(distance);
  if (d < 1) return ((crispness + 2) * d - (crispness + 3)) * d * d + 1;
  return d < 2 ? crispness * (((d - 5) * d + 8) * d - 4) : 0;
}

// For each target pixel along one axis, the weights of `taps` consecutive source pixels.
struct Kernel {
  Kernel(int source_length, int target_length) {
    const double step = static_cast<double>(source_length) / target_length;
    // When shrinking, the curve is widened by the step so that no source pixel is passed over.
    // Halving 100 pixels to 50 gives a spread of 2 and 8 taps; enlarging keeps 4 taps, or fewer if
    // the source is shorter than that.
    const double spread = std::max(step, 1.0);
    taps = std::min(static_cast<int>(std::ceil(cubic_taps * spread)), source_length);
    std::vector<double> exact(taps);
    for (int i = 0; i < target_length; ++i) {
      // Pixel centres lie at half positions, hence the two halves. Halving puts target pixel 10 at
      // 20.5 in the source, and its 8 taps are pixels 17 to 24.
      const double centre = (i + 0.5) * step - 0.5;
      // At the borders the window is shifted inwards instead of reading outside the image. The
      // weights still follow the true distances, and normalising makes up for what was cut off.
      first.push_back(std::clamp(static_cast<int>(std::floor(centre - 2 * spread)) + 1, 0, source_length - taps));
      for (int tap = 0; tap < taps; ++tap) exact[tap] = cubic((first.back() + tap - centre) / spread);
      append_normalised(exact);
    }
  }

  // Rounds the running sum, so that the weights add up exactly and flat areas stay flat.
  void append_normalised(const std::vector<double>& exact) {
    const double unit = (1 << weight_bits) / std::accumulate(exact.begin(), exact.end(), 0.0);
    double sum = 0;
    for (const double weight : exact) {
      // Each weight is the difference of two rounded running sums, so rounding errors cancel out.
      // Three equal weights have the sums 1365, 2731 and 4096 and become 1365, 1366 and 1365;
      // rounded one by one they would add up to 4095.
      weights.push_back(static_cast<std::int16_t>(std::lround((sum + weight) * unit) - std::lround(sum * unit)));
      sum += weight;
    }
  }

  int taps = 0;
  // The first source pixel for each target pixel. The window from there on lies wholly inside the
  // source.
  std::vector<int> first;
  // `taps` weights for each target pixel, one group after another, so those of pixel i start at i
  // * taps.
  std::vector<std::int16_t> weights;
};

// Callers start their sums at `half_weight`, which turns the shift into rounding to the nearest
// level. The clamp catches the overshoot that negative weights cause next to sharp edges.
std::uint8_t to_level(int weighted_sum) {
  const int level = weighted_sum >> weight_bits;
  return static_cast<std::uint8_t>(level < 0 ? 0 : level > 255 ? 255 : level);
}

// Handles any number of taps and channels, and so serves for shrinking and for sources less than
// four pixels wide.
void scale_row(const std::uint8_t* in, std::uint8_t* __restrict out, const Kernel& kernel, int channels) {
  const int taps = kernel.taps;
  const std::int16_t* weights = kernel.weights.data();
  for (const int first : kernel.first) {
    for (int channel = 0; channel < channels; ++channel) {
      const std::uint8_t* source = in + first * channels + channel;
      int sum = half_weight;
      for (int tap = 0; tap < taps; ++tap) sum += weights[tap] * source[tap * channels];
      *out++ = to_level(sum);
    }
    weights += taps;
  }
}

// The usual case. Once each pixel's sources are laid out like its weights, the sums can be vectorised.
ZELK_VECTORISED void enlarge_grey_row(const std::uint8_t* in, std::uint8_t* __restrict out, const Kernel& kernel,
                                      std::uint8_t* __restrict sources) {
  const std::size_t width = kernel.first.size();
  // Copies exactly four bytes per pixel, so the kernel must have four taps. `sources` needs four
  // bytes for each result pixel.
  for (std::size_t x = 0; x < width; ++x) std::memcpy(sources + cubic_taps * x, in + kernel.first[x], cubic_taps);
  const std::int16_t* const weights = kernel.weights.data();
  for (std::size_t x = 0; x < width; ++x) {
    int sum = half_weight;
    for (int tap = 0; tap < cubic_taps; ++tap) {
      sum += weights[cubic_taps * x + tap] * std::int16_t{sources[cubic_taps * x + tap]};
    }
    out[x] = to_level(sum);
  }
}

// Each channel is enlarged as a grey row. `planes` has room for the source row and the result.
ZELK_VECTORISED void enlarge_colour_row(const std::uint8_t* __restrict in, int in_width, std::uint8_t* __restrict out,
                                        const Kernel& kernel, std::uint8_t* sources, std::uint8_t* __restrict planes) {
  const int width = static_cast<int>(kernel.first.size());
  // The three source planes come first in `planes` and the three enlarged ones behind them, 3 *
  // (in_width + width) bytes in all.
  std::uint8_t* const enlarged = planes + 3 * in_width;
  for (int x = 0; x < in_width; ++x) {
    for (int channel = 0; channel < 3; ++channel) planes[channel * in_width + x] = in[3 * x + channel];
  }
  for (int channel = 0; channel < 3; ++channel) {
    enlarge_grey_row(planes + channel * in_width, enlarged + channel * width, kernel, sources);
  }
  for (int x = 0; x < width; ++x) {
    for (int channel = 0; channel < 3; ++channel) out[3 * x + channel] = enlarged[channel * width + x];
  }
}

void scale_rows(const CImage& image, const Kernel& kernel, CImage& result) {
  const int width = result.width();
  const int channels = image.bits_per_pixel() / 8;
  std::vector<std::uint8_t> sources(cubic_taps * width);
  std::vector<std::uint8_t> planes(channels * (image.width() + width));
  for (int y = 0; y < image.height(); ++y) {
    // A row of one repeated byte scales to itself, because the weights add up exactly; no sums are
    // needed. In colour this covers only greys, whose three channels are equal.
    if (is_flat(image.row(y), image.width() * channels)) {
      std::fill_n(result.row(y), width * channels, image.row(y)[0]);
    } else if (kernel.taps == cubic_taps && channels == 1) {
      enlarge_grey_row(image.row(y), result.row(y), kernel, sources.data());
    } else if (kernel.taps == cubic_taps) {
      enlarge_colour_row(image.row(y), image.width(), result.row(y), kernel, sources.data(), planes.data());
    } else {
      scale_row(image.row(y), result.row(y), kernel, channels);
    }
  }
}

// `in` is the first of the rows that are blended. `sums` is room for a row's `length` bytes.
ZELK_VECTORISED void blend_rows(const std::uint8_t* in, std::ptrdiff_t stride, const std::int16_t* weights, int taps,
                                int length, int* __restrict sums, std::uint8_t* __restrict out) {
  std::fill_n(sums, length, half_weight);
  // Goes row by row rather than column by column, so memory is read in order and the inner loop
  // has a single weight.
  for (int tap = 0; tap < taps; ++tap) {
    for (int i = 0; i < length; ++i) sums[i] += weights[tap] * std::int16_t{in[tap * stride + i]};
  }
  std::transform(sums, sums + length, out, to_level);
}

// The usual case, in which no sums need to be kept.
ZELK_VECTORISED void blend_four_rows(const std::uint8_t* in, std::ptrdiff_t stride, const std::int16_t* weights,
                                     int length, std::uint8_t* __restrict out) {
  for (int i = 0; i < length; ++i) {
    int sum = half_weight;
    for (int tap = 0; tap < cubic_taps; ++tap) sum += weights[tap] * std::int16_t{in[tap * stride + i]};
    out[i] = to_level(sum);
  }
}

// The result is the part of the scaled image that starts with row `top`, and `image` the rows that this is made of.
void scale_columns(const CImage& image, const Kernel& kernel, int top, CImage& result) {
  const int length = image.width() * image.bits_per_pixel() / 8;
  std::vector<int> sums(length);
  // Holds the level of each flat row, and nothing for the others.
  std::vector<std::optional<std::uint8_t>> flat_rows(image.height());
  for (int y = 0; y < image.height(); ++y) {
    if (is_flat(image.row(y), length)) flat_rows[y] = image.row(y)[0];
  }
  for (int y = 0; y < result.height(); ++y) {
    // Row 0 of `image` is source row first[top], so the kernel's row numbers are made relative to
    // it. When halving, first[64] is 125 and first[70] is 137, so result row 70 starts at row 12
    // here.
    const int first = kernel.first[top + y] - kernel.first[top];
    const std::int16_t* weights = kernel.weights.data() + std::ptrdiff_t{kernel.taps} * (top + y);
    const std::span sources = std::span(flat_rows).subspan(first, kernel.taps);
    // The first test is needed because rows that are not flat hold equal, empty entries and would
    // otherwise count as one level.
    if (sources[0] && std::ranges::count(sources, sources[0]) == kernel.taps) {
      std::fill_n(result.row(y), length, *sources[0]);
    } else if (kernel.taps == cubic_taps) {
      blend_four_rows(image.row(first), image.bytes_per_line(), weights, length, result.row(y));
    } else {
      blend_rows(image.row(first), image.bytes_per_line(), weights, kernel.taps, length, sums.data(), result.row(y));
    }
  }
}

// Shows some rows of an image, which must outlive the answer.
CImage rows_of(const CImage& image, int top, int height) {
  // Only the start and the height change, while the stride stays. The view shares the pixels, so
  // writing to it writes to `image` itself; the stripes of the result are filled that way.
  tagIMAGE rows = image.layout();
  rows.data += std::ptrdiff_t{top} * rows.bytes_per_line;
  rows.size.height = height;
  CImage shown;
  shown.Attach(rows);
  return shown;
}

constexpr int fraction_bits = 24;
constexpr std::int64_t whole_pixel = std::int64_t{1} << fraction_bits;

// How far along a row, or down a column, the places lie between two pixels as they go along a straight line.
struct Drift {
  // Before the next pixel comes up.
  std::int64_t steps_within_pixel() const {
    // No drift means no limit here; the caller cuts the run at the end of the row.
    if (step == 0) return max_image_side;
    // Counts the present place too, so the answer is at least 1 and the loop in `warp` moves on.
    // In whole pixels, a start of 0.75 with a step of 0.1 gives 3: the places 0.75, 0.85 and 0.95.
    return (step > 0 ? whole_pixel - 1 - start : start) / std::abs(step) + 1;
  }
  Drift after(int steps) const { return {static_cast<int>(start + steps * step), step}; }

  // From 0 up to, but not including, `whole_pixel`.
  int start;  // a fraction of a pixel
  // The movement per result pixel, beyond what the advancing source pointer already covers.
  std::int64_t step;
};

// Each pixel becomes a blend of the four that lie around its place in the source, which are next to those of the pixel
// before.
template <int channels>
void blend(const std::uint8_t* in, std::ptrdiff_t stride, Drift across, Drift down, int count,
           std::uint8_t* __restrict out) {
  // Plain ints suffice, because `count` ends before start + i * step leaves the range of one
  // pixel.
  const int x_step = static_cast<int>(across.step);
  const int y_step = static_cast<int>(down.step);
  for (int i = 0; i < count; ++i) {
    // Keeps the top 8 bits of the fraction as a weight from 0 to 255. A quarter pixel gives 64,
    // and levels 100 and 200 then blend to (100 * 192 + 200 * 64) / 256 = 125.
    const int right = (across.start + i * x_step) >> (fraction_bits - 8);
    const int lower = (down.start + i * y_step) >> (fraction_bits - 8);
    for (int channel = 0; channel < channels; ++channel) {
      const std::uint8_t* pixel = in + i * channels + channel;
      const int above = pixel[0] * (256 - right) + pixel[channels] * right;
      // Reads one pixel further right and one row further down, both of which the caller must make
      // sure exist.
      const int below = pixel[stride] * (256 - right) + pixel[stride + channels] * right;
      out[i * channels + channel] =
          static_cast<std::uint8_t>((above * (256 - lower) + below * lower + (1 << 15)) >> 16);
    }
  }
}

ZELK_VECTORISED void blend_greys(const std::uint8_t* in, std::ptrdiff_t stride, Drift across, Drift down, int count,
                                 std::uint8_t* __restrict out) {
  blend<1>(in, stride, across, down, count, out);
}

ZELK_VECTORISED void blend_colours(const std::uint8_t* in, std::ptrdiff_t stride, Drift across, Drift down, int count,
                                   std::uint8_t* __restrict out) {
  blend<3>(in, stride, across, down, count, out);
}

}  // namespace

// The upright box round the transformed rectangle. A parallelogram reaches equally far to both
// sides of its centre, so mapping the centre and adding up absolute extents replaces mapping four
// corners.
tagRECT PageTransform::operator()(const tagRECT& rect) const {
  // Keeps a corner that lands on a whole pixel from spilling into the next by a rounding error.
  constexpr double slack = 1e-6;
  const PagePoint centre = (*this)(PagePoint{(rect.left + rect.right) / 2.0, (rect.top + rect.bottom) / 2.0});
  const double half_width = (std::abs(xx) * rect.width() + std::abs(xy) * rect.height()) / 2 - slack;
  const double half_height = (std::abs(yx) * rect.width() + std::abs(yy) * rect.height()) / 2 - slack;
  return {static_cast<int>(std::floor(centre.x - half_width)), static_cast<int>(std::floor(centre.y - half_height)),
          static_cast<int>(std::ceil(centre.x + half_width)), static_cast<int>(std::ceil(centre.y + half_height))};
}

// The determinant must not be 0, as it is for a transform that flattens the plane to a line.
PageTransform PageTransform::inverse() const {
  const double determinant = xx * yy - xy * yx;
  return {yy / determinant,  -xy / determinant, (xy * dy - yy * dx) / determinant,
          -yx / determinant, xx / determinant,  (yx * dx - xx * dy) / determinant};
}

// Applies this transform first and `next` second; the order matters. The new offset is where
// `next` takes the point to which this one moves the origin.
PageTransform PageTransform::then(const PageTransform& next) const {
  const PagePoint origin = next(PagePoint{dx, dy});
  return {next.xx * xx + next.xy * yx, next.xx * xy + next.xy * yy, origin.x,
          next.yx * xx + next.yy * yx, next.yx * xy + next.yy * yy, origin.y};
}

// Done in stripes, what is scaled in one direction only never leaves the processor's cache.
CImage scale_smoothly(const CImage& image, ImageSize size) {
  constexpr int stripe = 64;
  const Kernel across(image.width(), size.width);
  const Kernel down(image.height(), size.height);
  CImage result = CImage::unset(size, image.resolution(), image.bits_per_pixel());
  for (int top = 0; top < size.height; top += stripe) {
    const int height = std::min(stripe, size.height - top);
    const int first = down.first[top];
    // From the first source row of the stripe's top row to the last one of its bottom row.
    // Doubling 100 rows to 200, result rows 64 to 127 need source rows 30 to 65, 36 in all.
    // Neighbouring stripes share a few source rows.
    const CImage source = rows_of(image, first, down.first[top + height - 1] + down.taps - first);
    CImage scaled = rows_of(result, top, height);
    // Rows cost more per pixel than columns, so they are scaled while there are fewer of them.
    if (size.height < image.height()) {
      CImage lower = CImage::unset({image.width(), height}, {}, image.bits_per_pixel());
      scale_columns(source, down, top, lower);
      scale_rows(lower, across, scaled);
    } else {
      CImage wider = CImage::unset({size.width, source.height()}, {}, image.bits_per_pixel());
      scale_rows(source, across, wider);
      scale_columns(wider, down, top, scaled);
    }
  }
  return result;
}

CImage warp(const CImage& image, ImageSize size, const PageTransform& to_source) {
  // Fixed point makes stepping along a row exact apart from the rounded step, which is off by at
  // most 2^-25 pixel. Over 10,000 columns that adds up to about 0.0003 pixels.
  const auto fixed = [](double value) { return std::llround(std::ldexp(value, fraction_bits)); };
  const bool is_grey = image.bits_per_pixel() == 8;
  const int channels = image.bits_per_pixel() / 8;
  // One column to the right in the result moves the place in the source by (xx, yx), so each row
  // needs the full transform only once.
  const std::int64_t x_step = fixed(to_source.xx);
  const std::int64_t y_step = fixed(to_source.yx);

  CImage result(size, image.resolution(), image.bits_per_pixel());
  // Places that fall outside the source are skipped below and keep this value.
  result.nsW32_SetRect();
  for (int row = 0; row < size.height; ++row) {
    const PagePoint start = to_source(PagePoint{0.5, row + 0.5});
    // Taking off the half makes a whole number mean the centre of a source pixel, which is what
    // the blending fractions are measured from.
    std::int64_t x = fixed(start.x - 0.5);
    std::int64_t y = fixed(start.y - 0.5);
    // The steps stand in the loop header so that a run skipped with `continue` is passed over as
    // well.
    for (int column = 0, length = 0; column < size.width;
         column += length, x += length * x_step, y += length * y_step) {
      // The shift rounds down for negative places too, and the mask below gives the matching
      // fraction: -0.25 becomes pixel -1 and fraction 0.75.
      const std::int64_t left = x >> fraction_bits;
      const std::int64_t top = y >> fraction_bits;
      // `blend` moves on one source pixel per result pixel by itself, so only the difference from
      // that counts as drift. Down the column it stays on one row, and the whole step counts.
      const Drift across{static_cast<int>(x & (whole_pixel - 1)), x_step - whole_pixel};
      const Drift down{static_cast<int>(y & (whole_pixel - 1)), y_step};
      length = static_cast<int>(
          std::min({across.steps_within_pixel(), down.steps_within_pixel(), std::int64_t{size.width - column}}));
      // The row below `top` is blended in as well, so it has to exist.
      if (top < 0 || top >= image.height() - 1) continue;
      // Cuts off the part of the run that lies left of the source. With `left` at -3 and a run of
      // 10, 3 pixels are skipped and up to 7 remain.
      const int skipped = static_cast<int>(std::clamp<std::int64_t>(-left, 0, length));
      // Stops where the right neighbour would fall outside: with a width of 100 and `left` at 95,
      // 4 pixels remain, the last one blending columns 98 and 99. The lower bound `skipped` keeps
      // the count from going negative beyond the right edge.
      const int count = static_cast<int>(std::clamp<std::int64_t>(image.width() - 1 - left, skipped, length)) - skipped;
      if (count == 0) continue;
      const std::uint8_t* in = image.row(static_cast<int>(top)) + (left + skipped) * channels;
      (is_grey ? blend_greys : blend_colours)(in, image.bytes_per_line(), across.after(skipped), down.after(skipped),
                                              count, result.row(row) + (column + skipped) * channels);
    }
  }
  return result;
}

}  // namespace zelk
