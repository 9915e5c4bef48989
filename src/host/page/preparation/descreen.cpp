// Dithering shows as crowds of specks, dark or light. The denser the crowd, the more the place is blurred.
#include "host/page/preparation/descreen.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <utility>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/resample.h"

namespace zelk {
namespace {

// In smaller text the counters and serifs are specks themselves.
constexpr int least_text_height = 16;
constexpr double speck_side_in_heights = 0.14;

// A grey page is cut at these shares of its white, since the dots may have been smeared since they were printed.
constexpr std::array cutting_levels{0.12, 0.3, 0.6};
// About so many of the cuts show any one dot; the single cut of a bilevel page counts as much.
constexpr int cuts_per_dot = 2;

// Specks are counted in cells half the text's height, over a window of cells shaped like a short word.
constexpr int window_columns = 7;
constexpr int window_rows = 3;

// Specks in a window from which blurring begins, is enough for dithered strokes, and is enough for a tint.
constexpr int clean_crowd = 15;
constexpr int lettering_crowd = 26;
constexpr int tint_crowd = 110;
// A page is left alone unless a thousandth of it is this crowded.
constexpr int dithered_page_crowd = 36;

constexpr int lettering_blurs = 2;
constexpr int most_blurs = 8;

void count_specks(const CImage& bilevel, int text_height, int cell, int weight, CImage& counts) {
  const double largest = std::pow(speck_side_in_heights * text_height, 2);
  for (const bool value : {true, false}) {
    for (const Component& speck : Components(bilevel, value)) {
      std::uint8_t& count = counts.row(speck.box.top / cell)[speck.box.left / cell];
      if (speck.area <= largest) count = static_cast<std::uint8_t>(std::min(count + weight, 255));
    }
  }
}

CImage speck_counts(const CImage& image, int text_height, int cell) {
  CImage counts({(image.width() + cell - 1) / cell, (image.height() + cell - 1) / cell}, {}, 8);
  if (image.bits_per_pixel() == 1) {
    count_specks(image, text_height, cell, cuts_per_dot, counts);
  } else {
    const int white = page_white(image);
    for (const double level : cutting_levels) {
      count_specks(ImageCutThreshold(image, static_cast<int>(level * white)), text_height, cell, 1, counts);
    }
  }
  return counts;
}

// For each cell, the specks in the window round it, up to 255.
CImage crowding(const CImage& counts) {
  CImage crowds(counts.size(), {}, 8);
  for (int y = 0; y < counts.height(); ++y) {
    for (int x = 0; x < counts.width(); ++x) {
      const tagRECT window = tagRECT{x, y, x + 1, y + 1}.grown(window_columns / 2, window_rows / 2) & counts.bounds();
      int sum = 0;
      for (int row = window.top; row < window.bottom; ++row) {
        sum = std::accumulate(counts.row(row) + window.left, counts.row(row) + window.right, sum);
      }
      crowds.row(y)[x] = static_cast<std::uint8_t>(std::min(sum, 255));
    }
  }
  return crowds;
}

// The coarser the page's screen, the more blurring it takes to melt it.
int tint_blurs(const CImage& counts, const CImage& crowds, int cell) {
  PixelCounts in_tints{};
  for (int y = 0; y < counts.height(); ++y) {
    for (int x = 0; x < counts.width(); ++x) in_tints[counts.row(y)[x]] += crowds.row(y)[x] >= tint_crowd;
  }
  const double pixels_per_speck = static_cast<double>(cell) * cell / std::max(level_fractile(in_tints, 0.75), 1);
  return std::clamp(static_cast<int>(std::lround(pixels_per_speck / 2)), lettering_blurs, most_blurs);
}

CImage blurred(CImage grey, int times) {
  for (int i = 0; i < times; ++i) grey = sharpened(grey, -1);
  return grey;
}

// Fades `target` into `softer` as the crowd grows from `from` to `to`.
void fade(CImage& target, const CImage& softer, const CImage& crowds, int from, int to) {
  const int width = target.width();
  const int gain = (256 + to - from - 1) / (to - from);
  for (int y = 0; y < target.height(); ++y) {
    std::uint8_t* out = target.row(y);
    const std::uint8_t* soft = softer.row(y);
    const std::uint8_t* crowd = crowds.row(y);
    for (int x = 0; x < width; ++x) {
      const int share = std::clamp((crowd[x] - from) * gain, 0, 256);
      out[x] = static_cast<std::uint8_t>((out[x] * (256 - share) + soft[x] * share) >> 8);
    }
  }
}

}  // namespace

std::optional<CImage> descreened(const CImage& image, int text_height) {
  if (text_height < least_text_height) return std::nullopt;
  const int cell = text_height / 2;
  const CImage counts = speck_counts(image, text_height, cell);
  const CImage cells = crowding(counts);
  if (level_fractile(ImageHistogram(cells), 0.999) < dithered_page_crowd) return std::nullopt;

  // Closing takes in the odd word of a dithered paragraph that happens to hold together.
  const CImage crowds =
      scale_smoothly(local_minimum(local_maximum(cells, 2), 2), {cells.width() * cell, cells.height() * cell});
  CImage grey = image.bits_per_pixel() == 1 ? ImgConvert1to8LUT(image, {255, 0}) : image;
  CImage soft = blurred(grey, lettering_blurs);
  fade(grey, soft, crowds, clean_crowd, lettering_crowd);
  soft = blurred(std::move(soft), tint_blurs(counts, cells, cell) - lettering_blurs);
  // A tint's rim is less crowded than its middle, but no less dotted.
  const CImage tints = scale_smoothly(local_maximum(cells, 1), crowds.size());
  fade(grey, soft, tints, tint_crowd - lettering_crowd, tint_crowd);
  return grey;
}

}  // namespace zelk
