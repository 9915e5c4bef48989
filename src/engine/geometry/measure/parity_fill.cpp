/*
 * Turns contour marks in a 1-bit image into solid ink. The marks of a whole subtree are flipped in
 * first; then each row of a rectangle is replaced byte by byte through a table chosen by the last
 * pixel filled before. Filling an area twice would take its ink for marks.
 */
#include "engine/geometry/measure/parity_fill.h"

#include <array>
#include <cstdint>
#include <span>

#include "engine/geometry/measure/render.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// The filled byte, for contour bytes that follow a clear pixel and for those that follow ink.
constexpr auto parity_fill_table = [] {
  std::array<std::array<std::uint8_t, 256>, 2> table{};
  for (unsigned contours = 0; contours < 256; ++contours) {
    unsigned parity = contours;
    // Each bit gathers the bits above it: marks 0x24, at pixels 2 and 5, become 0x38, ink from
    // pixel 2 to 4.
    for (const int shift : {1, 2, 4}) parity ^= parity >> shift;
    table[0][contours] = static_cast<std::uint8_t>(parity);
    table[1][contours] = static_cast<std::uint8_t>(~parity);
  }
  return table;
}();

}  // namespace

void put_outline_tree_contours(const POLY_BASE& node, PIXELS& image) { put_contour_tree(node, {}, image); }

void parity_fill_rect(PIXELS& image, const tagRECT& rect) {
  const tagRECT area = rect & image.get_cimage()->bounds();
  const int byte_count = (area.right + 7) / 8 - area.left / 8;
  const auto left_mask = static_cast<std::uint8_t>(0xFF >> area.left % 8);
  const auto right_mask = static_cast<std::uint8_t>(area.right % 8 == 0 ? 0xFF : 0xFF00 >> area.right % 8);
  for (int y = area.top; y < area.bottom; ++y) {
    const std::span<std::uint8_t> row(image.image_data(area.left, y), byte_count);
    // Must come before the fill, or marks left of the rectangle would flip its pixels. Sides 5 and
    // 19 give masks 0x07 and 0xE0 over three bytes.
    row.front() &= left_mask;
    int carry = 0;
    for (std::uint8_t& byte : row) {
      byte = parity_fill_table[carry][byte];
      carry = byte & 1;
    }
    if (byte_count > 1) row.back() &= right_mask;
  }
}

}  // namespace zelk
