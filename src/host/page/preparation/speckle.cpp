// Speckle is told from dots and splinters by lying everywhere, also far from any letter.
#include "host/page/preparation/speckle.h"

#include <algorithm>
#include <cmath>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

constexpr double speck_side_in_heights = 0.11;  // a little less than the dot of an "i"
constexpr int cell_in_heights = 2;
constexpr double least_speckled_share = 0.2;  // of the cells without print
constexpr int least_speckled_cells = 5;

enum Cell : std::uint8_t { blank, speckled, printed };

}  // namespace

bool wipe_speckle(CImage& page, const Components& ink, int text_height) {
  const auto is_speck = [largest = std::pow(speck_side_in_heights * text_height, 2)](const Component& shape) {
    return shape.area <= largest;
  };
  const int side = cell_in_heights * text_height;
  CImage cells({page.width() / side + 1, page.height() / side + 1}, {}, 8);
  for (const Component& shape : ink) {
    std::uint8_t& cell = cells.row(shape.box.centre_y() / side)[shape.box.centre_x() / side];
    if (is_speck(shape)) cell = std::max<std::uint8_t>(cell, speckled);
    if (2 * shape.box.height() >= text_height) cell = printed;
  }
  const PixelCounts counts = ImageHistogram(cells);
  if (counts[speckled] < least_speckled_cells + least_speckled_share * (counts[blank] + counts[speckled])) return false;

  const int paper = page.bits_per_pixel() == 1 ? 0 : 255;
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    const tagRECT span{run.start, y, run.end, y + 1};
    if (is_speck(ink[number])) page.FillRect(&span, paper);
  });
  return true;
}

}  // namespace zelk
