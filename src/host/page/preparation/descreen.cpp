// Dithering shows as crowds of specks, dark or light. The denser the crowd, the more the place is blurred.
// They are counted where they would do harm, in the thresholded page: at darker cuts clean small print is specks too.
#include "host/page/preparation/descreen.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <numeric>
#include <utility>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/resample.h"

namespace zelk {
namespace {

// In smaller text the counters and serifs are specks themselves.
constexpr int min_text_height = 16;
constexpr double screen_dot_side_in_heights = 0.14;

// Specks are counted in cells half the text's height, over a window of cells shaped like a short word.
constexpr int window_columns = 7;
constexpr int window_rows = 3;

// Specks in a window from which blurring begins and at which it is full, for dithered strokes and for a tint.
constexpr int clean_crowd = 2;
constexpr int lettering_crowd = 6;
constexpr int faint_tint_crowd = 42;
constexpr int tint_crowd = 55;
// A page is left alone unless a thousandth of it is this crowded.
constexpr int dithered_page_crowd = 18;

constexpr int rim_cells = 4;
constexpr int dots_in_rim_cell = 2;

// Shares of the page's white.
constexpr double crumbling_level = 0.4;
constexpr double pinhole_level = 0.3;
constexpr double dimmest_pinhole = 0.42;

constexpr int min_tint_blurs = 2;
constexpr int max_tint_blurs = 8;

int cell_side(int text_height) { return text_height / 2; }

std::vector<tagRECT> specks_among(const Components& shapes, int text_height) {
  const double largest = std::pow(screen_dot_side_in_heights * text_height, 2);
  std::vector<tagRECT> specks;
  for (const Component& shape : shapes) {
    if (shape.area <= largest) specks.push_back(shape.box);
  }
  return specks;
}

CImage counts_by_cell(const std::vector<tagRECT>& specks, ImageSize size, int text_height) {
  const int cell = cell_side(text_height);
  CImage counts({(size.width + cell - 1) / cell, (size.height + cell - 1) / cell}, {}, 8);
  for (const tagRECT& speck : specks) {
    std::uint8_t& count = counts.row(speck.top / cell)[speck.left / cell];
    if (count < 255) ++count;
  }
  return counts;
}

// Those of a dark tint. The grain of a ground that happens to lie near the cut is too shallow.
std::vector<tagRECT> pinholes_of(const CImage& grey, int text_height) {
  const int white = page_white(grey);
  std::vector<tagRECT> holes =
      specks_among(Components(ImageCutThreshold(grey, static_cast<int>(pinhole_level * white)), false), text_height);
  std::erase_if(holes, [&](const tagRECT& hole) {
    return grey.GetPixel(hole.centre_x(), hole.centre_y()) < dimmest_pinhole * white;
  });
  return holes;
}

// The draft may have lost the pinholes of a dark tint, so these are sought in the picture too.
CImage dot_counts(const CImage& image, const CImage& draft, const Components& ink, int text_height) {
  std::vector<tagRECT> dots = specks_among(ink, text_height);
  std::ranges::copy(specks_among(Components(draft, false), text_height), std::back_inserter(dots));
  CImage counts = counts_by_cell(dots, draft.size(), text_height);
  if (image.bits_per_pixel() == 1) return counts;
  const CImage pinholes = counts_by_cell(pinholes_of(image, text_height), image.size(), text_height);
  for (int y = 0; y < counts.height(); ++y) {
    for (int x = 0; x < counts.width(); ++x) counts.row(y)[x] = std::max(counts.row(y)[x], pinholes.row(y)[x]);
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

// Dithered strokes crumble at a cut that clean ones survive. Closing takes in the odd word of a dithered paragraph that
// happens to hold together.
CImage crumb_crowds(const CImage& grey, int text_height) {
  const CImage dark = ImageCutThreshold(grey, static_cast<int>(crumbling_level * page_white(grey)));
  const CImage counts = counts_by_cell(specks_among(Components(dark), text_height), grey.size(), text_height);
  return local_minimum(local_maximum(crowding(counts), 2), 2);
}

// A tint's rim is less crowded than its middle, but no less dotted.
CImage with_rims(const CImage& crowds, const CImage& counts) {
  CImage result = local_maximum(crowds, 1);
  const CImage within_reach = local_maximum(crowds, rim_cells);
  const CImage dots = local_maximum(counts, 1);
  for (int y = 0; y < result.height(); ++y) {
    for (int x = 0; x < result.width(); ++x) {
      if (dots.row(y)[x] >= dots_in_rim_cell) result.row(y)[x] = within_reach.row(y)[x];
    }
  }
  return result;
}

// The coarser the page's screen, the more blurring it takes to melt it.
int tint_blurs(const CImage& counts, const CImage& crowds, int cell) {
  PixelCounts in_tints{};
  for (int y = 0; y < counts.height(); ++y) {
    for (int x = 0; x < counts.width(); ++x) in_tints[counts.row(y)[x]] += crowds.row(y)[x] >= tint_crowd;
  }
  const double pixels_per_speck = static_cast<double>(cell) * cell / std::max(level_fractile(in_tints, 0.75), 1);
  return std::clamp(static_cast<int>(std::lround(pixels_per_speck / 4)), min_tint_blurs, max_tint_blurs);
}

CImage blurred(CImage grey, int times) {
  for (int i = 0; i < times; ++i) grey = sharpened(grey, -1);
  return grey;
}

ZELK_VECTORISED bool is_crowded(const std::uint8_t* crowds, int width, int from) {
  std::uint8_t most = 0;
  for (int x = 0; x < width; ++x) most = std::max(most, crowds[x]);
  return most > from;
}

// Fades `out` into `softer` as the crowd grows from `from` to `to`.
ZELK_VECTORISED void fade(std::uint8_t* out, const std::uint8_t* softer, const std::uint8_t* crowds, int width,
                          int from, int to) {
  const int gain = (256 + to - from - 1) / (to - from);
  for (int x = 0; x < width; ++x) {
    const int share = std::clamp((crowds[x] - from) * gain, 0, 256);
    out[x] = static_cast<std::uint8_t>((out[x] * (256 - share) + softer[x] * share) >> 8);
  }
}

// Fades `target` into `source`, blurred so many times. Most pages are crowded in few rows, and only these are blurred.
void fade_into_blur(CImage& target, const CImage& source, int times, const CImage& crowds, int from, int to) {
  const int width = target.width();
  for (int top = 0, bottom = 0; top < target.height(); top = ++bottom) {
    while (bottom < target.height() && is_crowded(crowds.row(bottom), width, from)) ++bottom;
    if (bottom == top) continue;
    const tagRECT rows = tagRECT{0, top - times, width, bottom + times} & source.bounds();
    CImage soft;
    soft.GetImageArea(source, &rows);
    soft = blurred(std::move(soft), times);
    for (int y = top; y < bottom; ++y) fade(target.row(y), soft.row(y - rows.top), crowds.row(y), width, from, to);
  }
}

// `counts` are the specks in each cell, and `crowds` those in the window round it.
CImage without_specks(const CImage& grey, const CImage& counts, const CImage& crowds, int text_height) {
  const int cell = cell_side(text_height);
  const ImageSize size{crowds.width() * cell, crowds.height() * cell};
  const PixelCounts crowd_counts = ImageHistogram(crowds);
  CImage result;
  if (const bool grainy_all_over = level_fractile(crowd_counts, 0.5) > clean_crowd; grainy_all_over) {
    result = blurred(grey, 1);
  } else {
    result = grey;
    fade_into_blur(result, grey, 1, scale_smoothly(crumb_crowds(grey, text_height), size), clean_crowd,
                   lettering_crowd);
  }
  if (level_fractile(crowd_counts, 0.9999) > faint_tint_crowd) {
    fade_into_blur(result, grey, tint_blurs(counts, crowds, cell), scale_smoothly(with_rims(crowds, counts), size),
                   faint_tint_crowd, tint_crowd);
  }
  return result;
}

}  // namespace

std::optional<CImage> descreened(const CImage& image, const CImage& draft, const Components& ink, int text_height) {
  if (text_height < min_text_height) return std::nullopt;
  const CImage counts = dot_counts(image, draft, ink, text_height);
  const CImage crowds = crowding(counts);
  if (level_fractile(ImageHistogram(crowds), 0.999) < dithered_page_crowd) return std::nullopt;
  if (image.bits_per_pixel() == 8) return without_specks(image, counts, crowds, text_height);
  return without_specks(ImgConvert1to8LUT(image, {255, 0}), counts, crowds, text_height);
}

}  // namespace zelk
