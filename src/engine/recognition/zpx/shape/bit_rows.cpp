/*
 * Searches and fills packed rows one pixel at a time, and finds the end of a run as the pixel
 * before the next one of the other colour.
 */
#include "engine/recognition/zpx/shape/bit_rows.h"

#include <algorithm>

namespace zelk {

void zpx_bit_fill_span(std::span<std::uint8_t> row, int first, int last, bool black) {
  for (int x = first; x <= last; ++x) zpx_bit_put(row, x, black);
}

std::optional<int> zpx_bit_row_next(ZpxBitRow row, bool black, int position, int end) {
  for (; position < end; ++position) {
    if (zpx_bit_get(row, position) == black) return position;
  }
  return std::nullopt;
}

int zpx_bit_row_run_end(ZpxBitRow row, bool black, int position, int end) {
  // When the other colour does not come before `end`, the run fills the rest and the answer is
  // `end - 1`.
  return zpx_bit_row_next(row, !black, position, end).value_or(end) - 1;
}

std::optional<ZpxBox> zpx_bit_tight_box(ZpxBitRow bits, int stride, const ZpxBox& box) {
  std::optional<ZpxBox> ink;
  for (int y = box.top; y <= box.bottom; ++y) {
    for (int x = box.left; x <= box.right; ++x) {
      if (!zpx_bit_get(bits.subspan(y * stride), x)) continue;
      // Rows are visited downwards, so `top` stays and `y` is the new bottom.
      ink = ink ? ZpxBox{ink->top, y, std::min(ink->left, x), std::max(ink->right, x)} : ZpxBox{y, y, x, x};
    }
  }
  return ink;
}

}  // namespace zelk
