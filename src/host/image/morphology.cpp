#include "host/image/morphology.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <utility>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

int neighbourhood(const CImage& image, int x, int y) {
  int bits = 0;
  for (int place = 0; place < 9; ++place) bits |= (image.GetPixel(x + place % 3 - 1, y + place / 3 - 1) == 1) << place;
  return bits;
}

// Pixel by pixel, the extreme of three rows.
using PickFromRows = void (*)(const std::uint8_t*, const std::uint8_t*, const std::uint8_t*, std::uint8_t*, int);

ZELK_VECTORISED void pick_largest(const std::uint8_t* a, const std::uint8_t* b, const std::uint8_t* c,
                                  std::uint8_t* __restrict out, int width) {
  for (int x = 0; x < width; ++x) out[x] = std::max(std::max(a[x], b[x]), c[x]);
}

ZELK_VECTORISED void pick_smallest(const std::uint8_t* a, const std::uint8_t* b, const std::uint8_t* c,
                                   std::uint8_t* __restrict out, int width) {
  for (int x = 0; x < width; ++x) out[x] = std::min(std::min(a[x], b[x]), c[x]);
}

// The extremes within `radius` along a row.
class ExtremesInRow {
 public:
  ExtremesInRow(int width, int radius, PickFromRows pick)
      : width_(width), radius_(radius), pick_(pick), padded_(width + 2 * radius), next_(padded_.size()) {}

  // Widens the neighbourhood by steps that triple.
  void find(const std::uint8_t* row, std::uint8_t* out) {
    if (is_flat(row, width_)) {
      std::copy_n(row, width_, out);
      return;
    }
    std::fill_n(padded_.begin(), radius_, row[0]);
    std::copy_n(row, width_, padded_.begin() + radius_);
    std::fill_n(padded_.end() - radius_, radius_, row[width_ - 1]);
    for (int reach = 0; reach < radius_;) {
      const int step = std::min(2 * reach + 1, radius_ - reach);
      reach += step;
      const std::uint8_t* in = padded_.data() + reach;
      const bool is_last = reach == radius_;
      pick_(in - step, in, in + step, is_last ? out : next_.data() + reach, width_ + 2 * (radius_ - reach));
      std::swap(padded_, next_);
    }
  }

 private:
  int width_;
  int radius_;
  PickFromRows pick_;
  std::vector<std::uint8_t> padded_;
  std::vector<std::uint8_t> next_;
};

// Some rows that are kept at hand.
class RowBlock {
 public:
  RowBlock(int rows, int width) : width_(width), pixels_(static_cast<std::size_t>(rows) * width) {}
  std::uint8_t* operator[](int row) { return pixels_.data() + static_cast<std::size_t>(row) * width_; }

 private:
  int width_;
  std::vector<std::uint8_t> pixels_;
};

// Down the page, the rows are taken in blocks as high as the neighbourhood. Each neighbourhood is the end of one block
// and the beginning of the next, so that three comparisons do for any radius. `result` may be `image` itself, as each
// row is read before any within its reach is written.
void find_extremes(const CImage& image, CImage& result, int radius, PickFromRows pick) {
  const int width = image.width();
  const int span = 2 * radius + 1;
  ExtremesInRow in_row(width, radius, pick);
  const auto find_in_row = [&](int y, std::uint8_t* out) {
    in_row.find(image.row(std::clamp(y, 0, image.height() - 1)), out);
  };
  RowBlock block(span, width);
  RowBlock ends(span, width);
  RowBlock beginnings(2, width);
  for (int row = 0; row < span; ++row) find_in_row(row - radius, block[row]);
  for (int top = 0; top < image.height(); top += span) {
    std::copy_n(block[span - 1], width, ends[span - 1]);
    for (int row = span - 2; row >= 0; --row) pick(block[row], block[row], ends[row + 1], ends[row], width);

    const int rows = std::min(span, image.height() - top);
    std::copy_n(ends[0], width, result.row(top));
    find_in_row(top + span - radius, block[0]);
    std::copy_n(block[0], width, beginnings[0]);
    for (int row = 1; row < rows; ++row) {
      const std::uint8_t* beginning = beginnings[(row - 1) % 2];
      pick(ends[row], ends[row], beginning, result.row(top + row), width);
      find_in_row(top + span - radius + row, block[row]);
      pick(beginning, beginning, block[row], beginnings[row % 2], width);
    }
  }
}

CImage local_extreme(const CImage& image, int radius, PickFromRows pick) {
  if (image.empty() || radius <= 0) return image;
  CImage result = CImage::unset(image.size(), image.resolution(), 8);
  find_extremes(image, result, radius, pick);
  return result;
}

CImage local_extreme(CImage&& image, int radius, PickFromRows pick) {
  if (!image.empty() && radius > 0) find_extremes(image, image, radius, pick);
  return std::move(image);
}

// `gain` is in sixteenths. `sums` is room for a row and a pixel either side.
ZELK_VECTORISED void sharpen_row(const CImage& grey, int y, std::int16_t gain, std::int16_t* sums, std::uint8_t* out) {
  const int width = grey.width();
  const std::uint8_t* above = grey.row(std::max(y - 1, 0));
  const std::uint8_t* row = grey.row(y);
  const std::uint8_t* below = grey.row(std::min(y + 1, grey.height() - 1));
  for (int x = 0; x < width; ++x) sums[x] = static_cast<std::int16_t>(above[x] + 2 * row[x] + below[x]);
  sums[-1] = sums[0];
  sums[width] = sums[width - 1];
  for (int x = 0; x < width; ++x) {
    const auto excess = static_cast<std::int16_t>(16 * row[x] - sums[x - 1] - 2 * sums[x] - sums[x + 1]);
    const auto level = static_cast<std::int16_t>(row[x] + ((gain * excess + 128) >> 8));
    out[x] = static_cast<std::uint8_t>(level < 0 ? 0 : level > 255 ? 255 : level);
  }
}

}  // namespace

CImage long_runs(const CImage& image, int length) {
  CImage result(image.size(), image.resolution(), 1);
  std::vector<PixelRun> runs;
  for (int y = 0; y < image.height(); ++y) {
    if (!may_hold_run(image.row(y), image.width(), length)) continue;
    runs.clear();
    append_runs(image.row(y), 0, image.width(), true, runs);
    for (const PixelRun& run : runs) {
      if (run.length() >= length) fill_bits(result.row(y), run.start, run.end, true);
    }
  }
  return result;
}

CImage long_strokes(const CImage& image, int length) {
  CImage strokes = long_runs(image, length);
  OrImgs(strokes, long_upright_runs(image, length));
  return strokes;
}

void Median(CImage& image) {
  const CImage source = image;
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) {
      image.SetPixel(x, y, std::popcount(static_cast<unsigned>(neighbourhood(source, x, y))) > 4);
    }
  }
}

void CustomFilt9(CImage& image, const CImage& selector, std::span<const NeighbourhoodTable* const> tables) {
  if (selector.empty()) return;
  const CImage source = image;
  for (int y = 0; y < image.height(); ++y) {
    const std::uint8_t* choices = selector.row(y * selector.height() / image.height());
    for (int x = 0; x < image.width(); ++x) {
      const std::size_t choice = choices[x * selector.width() / image.width()];
      if (choice < tables.size() && tables[choice]) {
        image.SetPixel(x, y, (*tables[choice])[neighbourhood(source, x, y)]);
      }
    }
  }
}

void despeckle(CImage& image, int strength) {
  // At 300 dpi; the dot of a 7-point "i" covers about ten pixels.
  constexpr std::array<double, 3> speck_areas{2, 4, 7};
  const double scale = static_cast<double>(image.resolution().x) * image.resolution().y / (standard_dpi * standard_dpi);
  const double largest = std::max(1.0, scale * speck_areas[std::clamp(strength, 1, 3) - 1]);
  // Whichever value is ink, diagonal neighbours hold together, or a hairline would fall into specks.
  for (int pass = 0; pass < 2; ++pass) {
    Components(image).paint(image, false, [&](const Component& speck) { return speck.area <= largest; });
    image.InvertRect();
  }
}

CImage local_maximum(const CImage& grey, int radius) { return local_extreme(grey, radius, pick_largest); }
CImage local_minimum(const CImage& grey, int radius) { return local_extreme(grey, radius, pick_smallest); }
CImage local_maximum(CImage&& grey, int radius) { return local_extreme(std::move(grey), radius, pick_largest); }
CImage local_minimum(CImage&& grey, int radius) { return local_extreme(std::move(grey), radius, pick_smallest); }

CImage sharpened(const CImage& grey, double amount) {
  const auto gain = static_cast<std::int16_t>(std::lround(16 * amount));
  CImage result = CImage::unset(grey.size(), grey.resolution(), 8);
  std::vector<std::int16_t> padded(grey.width() + 2);
  for (int y = 0; y < grey.height(); ++y) sharpen_row(grey, y, gain, padded.data() + 1, result.row(y));
  return result;
}

}  // namespace zelk
