// Speckle is told from dots and splinters by lying everywhere, also far from any letter.
#include "host/page/preparation/dirt/speckle.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

constexpr double speck_side_in_heights = 0.11;  // a little less than the dot of an "i"
constexpr double min_dot_side_in_heights = 0.06;
constexpr double dot_reach_in_heights = 0.2;
constexpr int cell_in_heights = 2;
constexpr double min_speckled_share = 0.2;  // of the cells without print
constexpr int min_speckled_cells = 5;

enum Cell : std::uint8_t { blank, speckled, printed };

bool is_print(const Component& shape, int text_height) { return 3 * shape.box.height() >= text_height; }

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
  // Run by run, so that the scraps within an engraving do not count.
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (is_print(ink[number], text_height)) cells.row(y / side)[run.start / side] = printed;
  });
  std::vector<std::int64_t> areas;
  for (const Component& speck : scattered_specks(ink, text_height)) {
    if (cell_of(speck) == printed) continue;
    cell_of(speck) = speckled;
    areas.push_back(speck.area);
  }
  const PixelCounts counts = ImageHistogram(cells);
  const int unprinted = counts[blank] + counts[speckled];
  if (counts[speckled] < min_speckled_cells + min_speckled_share * unprinted) return std::nullopt;
  const auto nearly_largest = areas.end() - 1 - std::ssize(areas) / 50;
  std::ranges::nth_element(areas, nearly_largest);
  return *nearly_largest;
}

// A fair-sized speck close to a letter is spared: it may be a dot of small print, or a splinter of worn type.
std::vector<bool> which_are_dirt(const Components& ink, std::int64_t largest, ImageSize size, int text_height) {
  CImage print(size, {}, 1);
  ink.paint(print, true, [&](const Component& shape) { return is_print(shape, text_height); });
  const double min_dot = std::pow(min_dot_side_in_heights * text_height, 2);
  const int reach = static_cast<int>(std::lround(dot_reach_in_heights * text_height));
  const auto may_belong_to_letter = [&](const Component& speck) {
    const tagRECT near = speck.box.grown(reach, reach);
    return speck.area >= min_dot && ImageHistogram(print, &near)[1] > 0;
  };
  std::vector<bool> is_dirt;
  for (const Component& shape : ink) is_dirt.push_back(shape.area <= largest && !may_belong_to_letter(shape));
  return is_dirt;
}

}  // namespace

void wipe_speckle(EditedPage page, const Components& ink, int text_height) {
  const std::optional<std::int64_t> largest = speckle_area(ink, page->size(), text_height);
  if (!largest) return;
  const std::vector<bool> is_dirt = which_are_dirt(ink, *largest, page->size(), text_height);
  ink.for_each_run([&](int number, int y, const PixelRun& run) {
    if (is_dirt[number]) page.wipe({run.start, y, run.end, y + 1});
  });
}

}  // namespace zelk
