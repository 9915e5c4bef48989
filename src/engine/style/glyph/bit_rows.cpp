// Copying, filling, halving and searching 1-bit rows, a byte at a time.

#include "engine/style/glyph/bit_rows.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <vector>

namespace zelk::style {
namespace {

// What a byte is XOR-ed with so that the pixels of the wanted colour are set.
constexpr std::uint8_t seek_black = 0x00, seek_white = 0xFF;

constexpr int strip_width = 32;
constexpr int max_strip_run = 1024;

// For a count of 0 to 8. The cast drops what stays above the low byte: 3 gives 0x1FE0 and so 0xE0,
// and 0 gives an empty mask.
constexpr std::uint8_t left_mask(int count) { return static_cast<std::uint8_t>(0xFF00 >> count); }

// The left pixels of a byte's four pairs.
constexpr auto halved_bytes = [] {
  std::array<std::uint8_t, 256> table{};
  // The four kept pixels land in the low half of the entry, in their old order: 0x8A, with pixels
  // 0, 4 and 6 set, becomes 0x0B.
  for (int byte = 0; byte < 256; ++byte)
    table[byte] = static_cast<std::uint8_t>((byte >> 4 & 8) | (byte >> 3 & 4) | (byte >> 2 & 2) | (byte >> 1 & 1));
  return table;
}();

// Up to eight pixels, in the top bits of the result.
std::uint8_t pixels_at(ConstBitRow row, int bit, int count) {
  const int phase = bit & 7;
  int pixels = row[bit >> 3] << phase;
  // The next byte is read just when the run crosses into it, so a run that ends with the last byte
  // of a buffer reads nothing behind it. Six pixels from bit 5 take three from each byte.
  if (phase + count > 8) pixels |= row[(bit >> 3) + 1] >> (8 - phase);
  return static_cast<std::uint8_t>(pixels & left_mask(count));
}

// Calls `change(byte, mask, done, count)` for each byte of a run: the mask covers its `count` pixels in that byte, and
// `done` pixels came before them.
template <class Change>
void for_bytes_of_run(BitRow row, int bit, int count, Change change) {
  // A run of 5 from bit 6 makes two calls: mask 0x03 with 2 pixels, then mask 0xE0 with 3. A count
  // below 1 makes none.
  for (int done = 0; done < count;) {
    const int phase = (bit + done) & 7;
    const int here = std::min(8 - phase, count - done);
    change(row[(bit + done) >> 3], left_mask(here) >> phase, done, here);
    done += here;
  }
}

// The XOR comes before the shift, so the zeros shifted in never look like a hit, whichever colour
// is sought. A miss moves on to the first pixel of the next byte. The hit may lie behind the limit
// within the same byte, hence the minimum.
int find_forward(ConstBitRow row, int x, int limit, std::uint8_t seek) {
  for (; x < limit; x = (x | 7) + 1) {
    const auto ahead = static_cast<std::uint8_t>((row[x >> 3] ^ seek) << (x & 7));
    if (ahead != 0) return std::min(x + std::countl_zero(ahead), limit);
  }
  return limit;
}

// Mirrors the forward search: the shift drops the pixels to the right of `x`, and a miss goes to
// the last pixel of the byte before, as from 10 to 7. To include pixel 0 the limit has to be -1.
int find_backward(ConstBitRow row, int x, int limit, std::uint8_t seek) {
  for (; x > limit; x = (x & ~7) - 1) {
    const auto behind = static_cast<std::uint8_t>((row[x >> 3] ^ seek) >> (7 - (x & 7)));
    if (behind != 0) return std::max(x - std::countr_zero(behind), limit);
  }
  return limit;
}

int find_in_column(ImagePlace<ConstBitRow> start, int limit_row, int step, bool ink) {
  int row = start.row;
  // The limit is tested before the pixel is read, so the limit row may lie just outside the image.
  // The wide offset keeps the product of row and stride from overflowing an int.
  while ((limit_row - row) * step > 0 && ink_at(start.bits + std::ptrdiff_t{row} * start.stride, start.column) != ink)
    row += step;
  return row;
}

// `seek_end` selects the colour that ends the run. A run that fills its strip goes on at pixel 0
// of the next: from 40 to 70 it takes 24 pixels of strip 1, then 6 of strip 2, and returns 30. A
// start at or behind the last strip's end gives 0 and leaves `x` alone.
int strip_run(ConstBitRow first_strip, int stride, int& x, int strips, std::uint8_t seek_end) {
  const int start = x;
  const int limit = std::min(strips * strip_width, start + max_strip_run);
  while (x < limit) {
    const int strip = x / strip_width, strip_left = strip * strip_width;
    const int strip_end = std::min(strip_width, limit - strip_left);
    const int end = find_forward(first_strip + std::ptrdiff_t{strip} * stride, x - strip_left, strip_end, seek_end);
    x = strip_left + end;
    if (end < strip_end) break;
  }
  return x - start;
}

}  // namespace

void bits_copy(BitRow to, int to_bit, ConstBitRow from, int from_bit, int count) {
  for_bytes_of_run(to, to_bit, count, [&](std::uint8_t& byte, int mask, int done, int here) {
    // The source pixels arrive at the top of a byte and are shifted to the target's phase.
    // Clearing the mask first lets white pixels overwrite ink, while the neighbours outside the
    // mask stay.
    byte = static_cast<std::uint8_t>((byte & ~mask) | pixels_at(from, from_bit + done, here) >> ((to_bit + done) & 7));
  });
}

void bits_or(BitRow to, int to_bit, ConstBitRow from, int from_bit, int count) {
  for_bytes_of_run(to, to_bit, count, [&](std::uint8_t& byte, int, int done, int here) {
    // No mask is needed, since the fetched byte holds no more than the run's own pixels and white
    // ones change nothing.
    byte |= pixels_at(from, from_bit + done, here) >> ((to_bit + done) & 7);
  });
}

void bits_clear(BitRow row, int bit, int count) {
  for_bytes_of_run(row, bit, count, [](std::uint8_t& byte, int mask, int, int) { byte &= ~mask; });
}

void bits_set(BitRow row, int bit, int count) {
  for_bytes_of_run(row, bit, count, [](std::uint8_t& byte, int mask, int, int) { byte |= mask; });
}

void bits_copy_to_row(BitRow to, ConstBitRow from, int from_bit, int count, int row_bytes) {
  for (int byte = 0; byte < row_bytes; ++byte) {
    const int left = count - 8 * byte;
    // Ten pixels into a row of 3 bytes give a full byte, one with 2 pixels and a clear tail, and
    // one of zero. Pixels that exceed the row are dropped.
    to[byte] = left > 0 ? pixels_at(from, from_bit + 8 * byte, std::min(left, 8)) : 0;
  }
}

void bits_copy_rect(ImagePlace<ConstBitRow> from, ImagePlace<BitRow> to, int rows, int width) {
  for (std::ptrdiff_t row = 0; row < rows; ++row)
    bits_copy(to.bits + (to.row + row) * to.stride, to.column, from.bits + (from.row + row) * from.stride, from.column,
              width);
}

void bytes_copy_rect(BitRow to, int to_stride, ConstBitRow from, int from_stride, int rows, int row_bytes) {
  for (std::ptrdiff_t row = 0; row < rows; ++row)
    std::copy_n(from + row * from_stride, row_bytes, to + row * to_stride);
}

// Each byte is built from itself and the one after it before it is written, so going upwards is
// right in place too. The shortened count keeps the read within the row and clears the end.
void row_shift_left(BitRow to, ConstBitRow from, int shift, int bytes) {
  bits_copy_to_row(to, from, shift, 8 * bytes - shift, bytes);
}

void row_shift_right(BitRow to, ConstBitRow from, int shift, int bytes) {
  // Runs from the last byte to the first, because each byte needs the old value of the one before
  // it. In the other order a shift in place would use bytes already changed.
  for (int byte = bytes - 1; byte >= 0; --byte)
    to[byte] = static_cast<std::uint8_t>(((byte > 0 ? from[byte - 1] << 8 : 0) | from[byte]) >> shift);
}

int row_halve(BitRow row, int bytes, int passes) {
  for (int pass = 0; pass < passes; ++pass) {
    // Two bytes shrink into one at or before the place they were read from, so the row can be
    // halved in place. An odd last byte gets a white right half: 5 bytes become 3, and 2 after
    // another pass.
    for (int byte = 0; byte < bytes; byte += 2) {
      const int right_half = byte + 1 < bytes ? halved_bytes[row[byte + 1]] : 0;
      row[byte / 2] = static_cast<std::uint8_t>(halved_bytes[row[byte]] << 4 | right_half);
    }
    std::fill(row + (bytes + 1) / 2, row + bytes, 0);
    bytes = (bytes + 1) / 2;
  }
  return bytes;
}

int bits_copy_halved(BitRow to, ConstBitRow from, int from_bit, int count, int row_bytes, int passes) {
  // Halving in a scratch row means that `to` needs room for the result alone, not for the full
  // `row_bytes`.
  std::vector<std::uint8_t> row(row_bytes);
  bits_copy_to_row(row.data(), from, from_bit, count, row_bytes);
  const int bytes = row_halve(row.data(), row_bytes, passes);
  std::copy_n(row.data(), bytes, to);
  return bytes;
}

// Counts whole bytes, padding included, so a row's unused last bits must be clear for this to be
// its ink.
int bytes_popcount(std::span<const std::uint8_t> bytes) {
  int count = 0;
  for (const std::uint8_t byte : bytes) count += std::popcount(byte);
  return count;
}

int bits_find_white_fwd(ConstBitRow row, int x, int limit) { return find_forward(row, x, limit, seek_white); }
int bits_find_black_fwd(ConstBitRow row, int x, int limit) { return find_forward(row, x, limit, seek_black); }
int bits_find_white_back(ConstBitRow row, int x, int limit) { return find_backward(row, x, limit, seek_white); }
int bits_find_black_back(ConstBitRow row, int x, int limit) { return find_backward(row, x, limit, seek_black); }

int col_find_white_down(ImagePlace<ConstBitRow> start, int limit_row) {
  return find_in_column(start, limit_row, 1, false);
}
int col_find_black_down(ImagePlace<ConstBitRow> start, int limit_row) {
  return find_in_column(start, limit_row, 1, true);
}
int col_find_white_up(ImagePlace<ConstBitRow> start, int limit_row) {
  return find_in_column(start, limit_row, -1, false);
}
int col_find_black_up(ImagePlace<ConstBitRow> start, int limit_row) {
  return find_in_column(start, limit_row, -1, true);
}

void bits_set_strips(BitRow first_strip, int stride, int bit, int count) {
  for (const int end = bit + count; bit < end;) {
    // Cut at the strip borders: 10 pixels from 30 set the last 2 of strip 0 and the first 8 of
    // strip 1.
    const int here = std::min(strip_width - bit % strip_width, end - bit);
    bits_set(first_strip + std::ptrdiff_t{bit / strip_width} * stride, bit % strip_width, here);
    bit += here;
  }
}

int strip_black_run(ConstBitRow first_strip, int stride, int& x, int strips) {
  return strip_run(first_strip, stride, x, strips, seek_white);
}

int strip_white_run(ConstBitRow first_strip, int stride, int& x, int strips) {
  return strip_run(first_strip, stride, x, strips, seek_black);
}

}  // namespace zelk::style
