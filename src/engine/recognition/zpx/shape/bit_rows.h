// Rows of packed pixels: a set bit is black, and the highest bit of a byte comes first. Searches stop before `end`.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "engine/recognition/zpx/shape/bitmap.h"

namespace zelk {

using ZpxBitRow = std::span<const std::uint8_t>;

inline bool zpx_bit_get(ZpxBitRow row, int x) { return row[x / 8] >> (7 - x % 8) & 1; }
inline void zpx_bit_put(std::span<std::uint8_t> row, int x, bool black) {
  row[x / 8] = (row[x / 8] & ~(0x80 >> x % 8)) | black << (7 - x % 8);
}
// `last` is included.
void zpx_bit_fill_span(std::span<std::uint8_t> row, int first, int last, bool black = true);

// The first pixel of that colour from `position` on.
std::optional<int> zpx_bit_row_next(ZpxBitRow row, bool black, int position, int end);
// The last pixel of the run of that colour that reaches `position`.
int zpx_bit_row_run_end(ZpxBitRow row, bool black, int position, int end);

// The part of `box` that holds its black pixels.
std::optional<ZpxBox> zpx_bit_tight_box(ZpxBitRow bits, int stride, const ZpxBox& box);

}  // namespace zelk
