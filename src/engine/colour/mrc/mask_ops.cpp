// The bleeding goes over the picture once, to and fro, so that colours spread to the left as well as to the right.
#include "engine/colour/mrc/mask_ops.h"

#include <array>
#include <cstdint>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

void bleed_into_pixel(CImage& picture, CImage& known, int x, int y) {
  constexpr std::uint8_t mid_grey = 128;
  const int channels = picture.bits_per_pixel() / 8;
  std::array<int, 3> sums{};
  int count = 0;
  // Neighbours outside the picture or not yet known are passed over.
  for (const tagPOINT at : {tagPOINT{x, y - 1}, tagPOINT{x, y + 1}, tagPOINT{x - 1, y}, tagPOINT{x + 1, y}}) {
    if (!known.contains(at.x, at.y) || !bit_at(known.row(at.y), at.x)) continue;
    for (int c = 0; c < channels; ++c) sums[c] += picture.row(at.y)[channels * at.x + c];
    ++count;
  }
  std::uint8_t* pixel = picture.row(y) + channels * x;
  for (int c = 0; c < channels; ++c) {
    // Adding half the count rounds to the nearest: 100, 101 and 101 sum to 302, and 303 / 3 is
    // 101.
    pixel[c] = count > 0 ? static_cast<std::uint8_t>((sums[c] + count / 2) / count) : mid_grey;
  }
  // A pixel that got mid grey stays unknown, or the grey would run on into its neighbours.
  if (count > 0) set_bit(known.row(y), x);
}

}  // namespace

// `unwanted` is taken by value because it is inverted here; the caller's image keeps its pixels
// unless it is moved in.
void erase_from_mask(CImage& mask, CImage unwanted) {
  unwanted.InvertRect();
  AndImgs(mask, unwanted);
}

// `known` is a copy, since it is marked up as the filling goes on.
void bleed_into_unknown(CImage& picture, CImage known) {
  const int width = picture.width();
  for (int y = 0; y < picture.height(); ++y) {
    for (int step = 0; step < width; ++step) {
      const int x = y % 2 == 0 ? step : width - 1 - step;
      if (!bit_at(known.row(y), x)) bleed_into_pixel(picture, known, x, y);
    }
  }
}

}  // namespace zelk
