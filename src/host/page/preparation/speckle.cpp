// Speckle is told from dots and splinters by lying everywhere, also far from any letter.
#include "host/page/preparation/speckle.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

constexpr double speck_side_in_heights = 0.11;  // a little less than the dot of an "i"
constexpr int cell_in_heights = 2;
constexpr double least_speckled_share = 0.2;  // of the cells without print
constexpr int least_speckled_cells = 5;

enum Cell : std::uint8_t { blank, speckled, printed };

// Without the dots of leaders, each of which follows another at the same height.
std::vector<Component> scattered_specks(const Components& ink, int text_height) {
  const double largest = std::pow(speck_side_in_heights * text_height, 2);
  std::vector<Component> specks;
  tagRECT previous;
  for (const Component& shape : ink) {
    if (shape.area > largest) continue;
    if (shape.box.top != previous.top || shape.box.left - previous.right > text_height) specks.push_back(shape);
    previous = shape.box;
  }
  return specks;
}

// The area that nearly all specks away from the print keep to; nothing when there are few of them.
std::optional<std::int64_t> speckle_area(const Components& ink, ImageSize size, int text_height) {
  const int side = cell_in_heights * text_height;
  CImage cells({size.width / side + 1, size.height / side + 1}, {}, 8);
  const auto cell_of = [&](const Component& shape) -> std::uint8_t& {
    return cells.row(shape.box.centre_y() / side)[shape.box.centre_x() / side];
  };
  for (const Component& shape : ink) {
    if (3 * shape.box.height() >= text_height) cell_of(shape) = printed;
  }
  std::vector<std::int64_t> areas;
  for (const Component& speck : scattered_specks(ink, text_height)) {
    if (cell_of(speck) == printed) continue;
    cell_of(speck) = speckled;
    areas.push_back(speck.area);
  }
  const PixelCounts counts = ImageHistogram(cells);
  const int unprinted = counts[blank] + counts[speckled];
  if (counts[speckled] < least_speckled_cells + least_speckled_share * unprinted) return std::nullopt;
  const auto nearly_largest = areas.end() - 1 - std::ssize(areas) / 50;
  std::ranges::nth_element(areas, nearly_largest);
  return *nearly_largest;
}

}  // namespace

bool wipe_speckle(CImage& page, const Components& ink, int text_height) {
  const std::optional<std::int64_t> largest = speckle_area(ink, page.size(), text_height);
  if (!largest) return false;
  const int paper = page.bits_per_pixel() == 1 ? 0 : 255;
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    const tagRECT span{run.start, y, run.end, y + 1};
    if (ink[number].area <= *largest) page.FillRect(&span, paper);
  });
  return true;
}

}  // namespace zelk
