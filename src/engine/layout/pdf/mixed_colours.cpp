// Flat pixels are set aside first, so that the soft edge between two tints is not taken for a mixture.
#include "engine/layout/pdf/mixed_colours.h"

#include <algorithm>

#include "engine/geometry/region/polygon_scan.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/base/arithmetic.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/runs.h"
#include "host/page/pdf_info.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Photographs are found as dense clusters of pixels that border on several colours, and are then
// painted over in one index. Flat pixels are masked first, the rest is counted in blocks, and the
// block map is smoothed and brought to page size. It is then cut down to the bitmaps that the PDF
// file places, inside a uniform border if the page has one. The image itself is not changed until
// the whole mask is ready, so all the measuring is done on the original colours.
constexpr int mixed_block_side = 8;
constexpr int min_mixed_pixels = 3;

// A pixel is flat when its eight neighbours have its value.
CImage without_flat_pixels(const CImage& image) {
  CImage rest = image;
  // Threads read from the untouched image and write to their own rows of the copy, so no pixel is
  // judged by a neighbour that is already masked. The outermost rows and columns have too few
  // neighbours and keep their values.
  ImgStartMultiThreadFunction(std::max(image.height() - 2, 0), [&](int index) {
    const std::uint8_t *above = image.row(index), *row = image.row(index + 1), *below = image.row(index + 2);
    std::uint8_t* out = rest.row(index + 1);
    for (int x = 1, last = image.width() - 1; x < last; ++x) {
      const auto differences = [&](const std::uint8_t* line) {
        // The exclusive or of two values is 0 just when they are equal, so one differing neighbour
        // leaves a bit in the sum.
        return (line[x - 1] ^ row[x]) | (line[x] ^ row[x]) | (line[x + 1] ^ row[x]);
      };
      out[x] = (differences(above) | differences(row) | differences(below)) == 0 ? mixed_colour : row[x];
    }
  });
  return rest;
}

bool is_mixed_pixel(const CImage& rest, int x, int y) {
  const int own = rest.row(y)[x];
  if (own == mixed_colour) return false;
  // As long as this equals the pixel's own value, no other colour has been found. For a pixel of 7
  // with neighbours 9, 9 and 12, the 9 is stored and then skipped, and the 12 makes the pixel
  // mixed. The caller must keep x and y off the edge of the image.
  int first_other = own;
  for (int row = y - 1; row <= y + 1; ++row) {
    for (const int value : std::span(rest.row(row) + x - 1, 3)) {
      if (value == own || value == mixed_colour || value == first_other) continue;
      if (first_other != own) return true;
      first_other = value;
    }
  }
  return false;
}

void count_mixed_blocks(const CImage& rest, int band, CImage& blocks) {
  std::vector<int> counts(blocks.width());
  const int end = std::min((band + 1) * mixed_block_side, rest.height() - 1);
  for (int y = std::max(band * mixed_block_side, 1); y < end; ++y) {
    for (int x = 1; x + 1 < rest.width(); ++x) {
      int& count = counts[(x - 1) / mixed_block_side];
      // Counting stops at the threshold, which spares the costly test for the rest of a block that
      // has already qualified.
      if (count < min_mixed_pixels) count += is_mixed_pixel(rest, x, y);
    }
  }
  for (int column = 0; column < blocks.width(); ++column) {
    if (counts[column] >= min_mixed_pixels) set_bit(blocks.row(band), column);
  }
}

// Joins blocks that lie near each other, and drops those that stand alone.
CImage smoothly_closed(const CImage& blocks) {
  constexpr int reach = 2;
  // The margin gives the blocks at the edge room to grow, so that the erosion can take back what
  // the dilatation added.
  CImage padded({blocks.width() + 2 * reach, blocks.height() + 2 * reach}, blocks.resolution(), 1);
  padded.paste(reach, reach, blocks, blocks.bounds());
  Median(padded);
  // Growing by two from both sides closes gaps of up to four blocks, and shrinking by two restores
  // the outer contour.
  for (int round = 0; round < reach; ++round) ImgDilatation8(padded);
  for (int round = 0; round < reach; ++round) ImgErosion8(padded);
  Median(padded);
  const tagRECT inner = blocks.bounds().moved(reach, reach);
  padded.GetImageArea(padded, &inner);
  return padded;
}

CImage area_of_bitmaps(std::span<const PDBITMAP> bitmaps, const CImage& page, const tagRECT& limits) {
  CImage area(page.size(), page.resolution(), 1);
  for (const PDBITMAP& bitmap : bitmaps) {
    std::vector<I2COORD> corners;
    // The first corner is repeated at the end so that the search for equal neighbours also
    // compares the last with the first. A bitmap with two such corners has collapsed and is
    // skipped.
    for (const int corner : {0, 3, 2, 1, 0}) corners.emplace_back(bitmap.corners[corner].x, bitmap.corners[corner].y);
    if (std::ranges::adjacent_find(corners) != corners.end()) continue;
    POLY_VECT outline;
    outline.setup_from_vertices(std::span(corners).first(4));
    POLY_VECT_RUN_IT runs(outline, false);
    // Cut to the limits, since a bitmap may reach beyond the page. The runs are cut as well, and
    // empty ones are dropped before any bits are set.
    const tagRECT box = to_rect(outline.box) & limits;
    for (int y = box.top; y < box.bottom; ++y) {
      for (const I2COORD run : runs.scan_line(y)) {
        const tagRECT pixels = tagRECT{run.x, y, run.y, y + 1} & box;
        if (!pixels.is_empty()) fill_bits(area.row(y), pixels.left, pixels.right, true);
      }
    }
  }
  return area;
}

}  // namespace

CImage find_mixed_colour_blocks(const CImage& image) {
  const CImage rest = without_flat_pixels(image);
  CImage blocks({ceil_div(image.width(), mixed_block_side), ceil_div(image.height(), mixed_block_side)},
                image.resolution(), 1);
  // Each band sets bits in its own row of the block map, so the threads do not write to the same
  // bytes.
  ImgStartMultiThreadFunction(blocks.height(), [&](int band) { count_mixed_blocks(rest, band, blocks); });
  return blocks;
}

std::optional<tagRECT> find_uniform_frame(const CImage& image) {
  constexpr int min_side = 100;
  constexpr int max_depth = 8;
  const auto [width, height] = image.size();
  if (!image.IsPalette() || std::min(width, height) < min_side) return std::nullopt;
  // Counts the full lines, from the edge inwards, that consist entirely of the colour of the top
  // left pixel. It stops at 8, so of a border 12 deep only 8 lines are cut off.
  const auto depth_from = [&](tagRECT line, int dx, int dy) {
    int depth = 0;
    for (; depth < max_depth && ImageHistogram(image, &line)[image.row(0)[0]] == line.area(); ++depth) {
      line = line.moved(dx, dy);
    }
    return depth;
  };
  const int left = depth_from({0, 0, 1, height}, +1, 0);
  const int top = depth_from({0, 0, width, 1}, 0, +1);
  const int right = depth_from({width - 1, 0, width, height}, -1, 0);
  const int bottom = depth_from({0, height - 1, width, height}, 0, -1);
  // All four sides need a border. On a page of 1000 x 800 with depths of 3 at the sides and 2
  // above and below, the result runs from 3, 2 to 997, 798. As no side is shorter than 100,
  // opposite borders cannot meet.
  if (std::min({left, top, right, bottom}) == 0) return std::nullopt;
  return tagRECT{left, top, width - right, height - bottom};
}

void mark_mixed_colour_areas(const CPage& page, CImage& image) {
  const std::vector<PDBITMAP> bitmaps = TransOr2Ocr_PDFINFO_BITMAPS(page, ImfGetBitmapsFromPdfInfo(page.GetPdfInfo()));
  if (!image.IsPalette() || bitmaps.empty()) return;
  const ImageSize size = image.size();
  CImage mixed;
  // Stretched to page size, because the mask is combined with the bitmaps pixel by pixel.
  mixed.GetImageArea(smoothly_closed(find_mixed_colour_blocks(image)), nullptr, &size);
  AndImgs(mixed, area_of_bitmaps(bitmaps, image, find_uniform_frame(image).value_or(image.bounds())));

  const RunTable runs(mixed);
  for (int y = 0; y < size.height; ++y) {
    // Flat pixels inside the mask are painted too, so that the area has no specks left in it.
    for (const PixelRun& run : runs.row(y)) std::fill_n(image.row(y) + run.start, run.length(), mixed_colour);
  }
}

}  // namespace zelk
