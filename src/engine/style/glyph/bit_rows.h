// Runs of pixels in 1-bit rows: a set bit is ink, and the leftmost pixel is the top bit of its byte. The functions
// trust their arguments, touch no byte outside the run they are given, and do nothing for a count below 1.
#pragma once

#include <cstdint>
#include <span>

namespace zelk::style {

using BitRow = std::uint8_t*;
using ConstBitRow = const std::uint8_t*;

constexpr int bytes_for(int pixels) { return (pixels + 7) / 8; }
inline bool ink_at(ConstBitRow row, int x) { return (row[x >> 3] & (0x80 >> (x & 7))) != 0; }

void bits_copy(BitRow to, int to_bit, ConstBitRow from, int from_bit, int count);
void bits_or(BitRow to, int to_bit, ConstBitRow from, int from_bit, int count);
void bits_clear(BitRow row, int bit, int count);
void bits_set(BitRow row, int bit, int count);
// Copies to the start of a row of `row_bytes`, and clears the rest of it.
void bits_copy_to_row(BitRow to, ConstBitRow from, int from_bit, int count, int row_bytes);

// A pixel of an image whose rows lie `stride` bytes apart.
template <class Row>
struct ImagePlace {
  Row bits = nullptr;
  int stride = 0;
  int row = 0;
  int column = 0;
};
void bits_copy_rect(ImagePlace<ConstBitRow> from, ImagePlace<BitRow> to, int rows, int width);
void bytes_copy_rect(BitRow to, int to_stride, ConstBitRow from, int from_stride, int rows, int row_bytes);

// Shift a row by 0..7 pixels, also in place. Background comes in at the end.
void row_shift_left(BitRow to, ConstBitRow from, int shift, int bytes);
void row_shift_right(BitRow to, ConstBitRow from, int shift, int bytes);

// Keeps the left pixel of each pair, `passes` times over, and returns the bytes left. The bytes freed are cleared.
int row_halve(BitRow row, int bytes, int passes);
// `bits_copy_to_row` and `row_halve` in one; only the halved bytes are written.
int bits_copy_halved(BitRow to, ConstBitRow from, int from_bit, int count, int row_bytes, int passes);

int bytes_popcount(std::span<const std::uint8_t> bytes);

// The first pixel of that colour from `x` towards `limit`, or `limit`, whose own pixel is not looked at.
int bits_find_white_fwd(ConstBitRow row, int x, int limit);
int bits_find_black_fwd(ConstBitRow row, int x, int limit);
int bits_find_white_back(ConstBitRow row, int x, int limit);
int bits_find_black_back(ConstBitRow row, int x, int limit);

// The same along a column. A start that is past the limit comes back unchanged.
int col_find_white_down(ImagePlace<ConstBitRow> start, int limit_row);
int col_find_black_down(ImagePlace<ConstBitRow> start, int limit_row);
int col_find_white_up(ImagePlace<ConstBitRow> start, int limit_row);
int col_find_black_up(ImagePlace<ConstBitRow> start, int limit_row);

// A row of an image that is stored in upright strips, 32 pixels wide and `stride` bytes apart.
void bits_set_strips(BitRow first_strip, int stride, int bit, int count);
// The length of the run at pixel `x`, at most 1024, within so many strips. Moves `x` past it.
int strip_black_run(ConstBitRow first_strip, int stride, int& x, int strips);
int strip_white_run(ConstBitRow first_strip, int stride, int& x, int strips);

}  // namespace zelk::style
