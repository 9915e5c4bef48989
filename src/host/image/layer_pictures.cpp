// Gaps are filled from a pyramid: each level is the mean of the known pixels of the one below, and lends its own,
// enlarged again, to the pixels that are unknown there.
#include "host/image/layer_pictures.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/resample.h"
#include "host/image/runs.h"

namespace zelk {
namespace {

// The blurred edge of a stroke reaches this far into the paper.
constexpr int ink_fringe = 2;

struct PartialPicture {
  CImage picture;
  CImage known;  // bilevel
};

struct CellSum {
  std::array<std::uint64_t, 3> channels{};
  std::uint64_t count = 0;
};

// The first source pixel of a target pixel, along one axis.
int cell_start(int cell, int cells, int length) { return static_cast<int>(std::int64_t{cell} * length / cells); }

// The source pixels of a target pixel; at least one, also where the target is the larger.
PixelRun cell_span(int cell, int cells, int length) {
  const int start = cell_start(cell, cells, length);
  return {start, std::max(cell_start(cell + 1, cells, length), start + 1)};
}

template <int channels>
void add_known_pixels(const std::uint8_t* row, const std::uint8_t* known, const std::vector<PixelRun>& columns,
                      std::vector<CellSum>& sums) {
  for (std::size_t cell = 0; cell < columns.size(); ++cell) {
    for (int x = columns[cell].start; x < columns[cell].end; ++x) {
      if (!bit_at(known, x)) continue;
      for (int channel = 0; channel < channels; ++channel) sums[cell].channels[channel] += row[channels * x + channel];
      ++sums[cell].count;
    }
  }
}

// Each pixel is the mean of the known pixels that it covers; white and unknown where there are none.
PartialPicture mean_of_known(const CImage& picture, const CImage& known, ImageSize size) {
  const int channels = picture.bits_per_pixel() / 8;
  PartialPicture result{CImage(size, {}, picture.bits_per_pixel()), CImage(size, {}, 1)};
  std::vector<PixelRun> columns;
  for (int x = 0; x < size.width; ++x) columns.push_back(cell_span(x, size.width, picture.width()));

  std::vector<CellSum> sums;
  for (int y = 0; y < size.height; ++y) {
    sums.assign(size.width, {});
    const PixelRun rows = cell_span(y, size.height, picture.height());
    for (int from = rows.start; from < rows.end; ++from) {
      (channels == 1 ? add_known_pixels<1> : add_known_pixels<3>)(picture.row(from), known.row(from), columns, sums);
    }
    std::uint8_t* out = result.picture.row(y);
    for (int x = 0; x < size.width; ++x) {
      const auto& [sum, count] = sums[x];
      if (count > 0) set_bit(result.known.row(y), x);
      for (int channel = 0; channel < channels; ++channel) {
        *out++ = count > 0 ? static_cast<std::uint8_t>((sum[channel] + count / 2) / count) : 255;
      }
    }
  }
  return result;
}

void copy_where_clear(CImage& target, const CImage& source, const CImage& mask) {
  const int channels = target.bits_per_pixel() / 8;
  for (int y = 0; y < target.height(); ++y) {
    std::vector<PixelRun> gaps;
    append_runs(mask.row(y), 0, mask.width(), false, gaps);
    for (const PixelRun& gap : gaps) {
      std::copy_n(source.row(y) + channels * gap.start, channels * gap.length(), target.row(y) + channels * gap.start);
    }
  }
}

void fill_unknown(CImage& picture, const CImage& known) {
  if (picture.bounds().area() == 1 || ImageHistogram(known)[0] == 0) return;
  PartialPicture half = mean_of_known(picture, known, {(picture.width() + 1) / 2, (picture.height() + 1) / 2});
  fill_unknown(half.picture, half.known);
  copy_where_clear(picture, scale_smoothly(half.picture, picture.size()), known);
}

CImage own_pixels(const CImage& selector, ImageSize size, LayerSide side) {
  CImage own;
  own.GetImageArea(selector, nullptr, &size, Stretch::smooth);
  if (side == LayerSide::foreground) return own;
  for (int step = 0; step < ink_fringe; ++step) ImgDilatation8(own);
  own.InvertRect();
  return own;
}

// A little less than half way from the paper's colour to the ink's will do, as the foreground also pales where it takes
// in such pixels, and the background does not darken for them.
bool is_mostly_ink(const std::uint8_t* pixel, const std::uint8_t* ink, const std::uint8_t* paper, int channels) {
  constexpr int min_percent = 40;
  int towards_ink = 0;
  int whole_way = 0;
  for (int channel = 0; channel < channels; ++channel) {
    const int contrast = ink[channel] - paper[channel];
    towards_ink += contrast * (pixel[channel] - paper[channel]);
    whole_way += contrast * contrast;
  }
  return 100 * towards_ink > min_percent * whole_way;
}

// Whether the ink round a clear pixel is one piece and not all round it. Otherwise setting it would join two letters,
// close the opening of a "c" or fill the eye of an "e".
bool only_thickens(const CImage& ink, int x, int y) {
  constexpr std::array<tagPOINT, 8> ring{{{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}}};
  const auto is_set = [&](std::size_t at) { return ink.GetPixel(x + ring[at % 8].x, y + ring[at % 8].y) > 0; };
  int pieces = 0;
  for (std::size_t side = 0; side < ring.size(); side += 2) {
    pieces += !is_set(side) && (is_set(side + 1) || is_set(side + 2));
  }
  return pieces == 1;
}

}  // namespace

CImage CreateLayer(const CImage& selector, const CImage& picture, ImageSize size, LayerSide side) {
  PartialPicture layer = mean_of_known(picture, own_pixels(selector, picture.size(), side), size);
  fill_unknown(layer.picture, layer.known);
  const Resolution dpi = picture.resolution();
  layer.picture.set_resolution({(dpi.x * size.width + picture.width() / 2) / picture.width(),
                                (dpi.y * size.height + picture.height() / 2) / picture.height()});
  return std::move(layer.picture);
}

CImage CreateMRClayer_transition(const CImage& selector, const CImage& picture, LayerSide side) {
  CImage layer = picture;
  fill_unknown(layer, own_pixels(selector, picture.size(), side));
  return layer;
}

CImage with_stroke_edges(CImage ink, const CImage& picture) {
  constexpr int cell_side = 16;  // about a letter, so that each word is judged by its own ink
  const int channels = picture.bits_per_pixel() / 8;
  const ImageSize cells{(picture.width() + cell_side - 1) / cell_side, (picture.height() + cell_side - 1) / cell_side};
  const CImage inks = CreateLayer(ink, picture, cells, LayerSide::foreground);
  const CImage papers = CreateLayer(ink, picture, cells, LayerSide::background);
  CImage beside = ink;
  ImgDilatation4(beside);
  XorImgs(beside, ink);
  for (int y = 0; y < picture.height(); ++y) {
    const int row = y * cells.height / picture.height();
    for (const PixelRun& run : GetRuns(beside, y, 0, beside.width())) {
      for (int x = run.start; x < run.end; ++x) {
        const int cell = channels * (x * cells.width / picture.width());
        if (is_mostly_ink(picture.row(y) + channels * x, inks.row(row) + cell, papers.row(row) + cell, channels) &&
            only_thickens(ink, x, y)) {
          set_bit(ink.row(y), x);
        }
      }
    }
  }
  return ink;
}

void MergeImages(CImage& foreground, const CImage& background, const CImage& selector) {
  const ImageSize size = foreground.size();
  CImage near_ink;
  near_ink.GetImageArea(selector, nullptr, &size, Stretch::any_ink);
  ImgDilatation8(near_ink);
  copy_where_clear(foreground, background, near_ink);
}

}  // namespace zelk
