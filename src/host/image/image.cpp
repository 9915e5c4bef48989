// Storage of an image, and filling and copying its pixels.
#include "host/image/image.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

namespace zelk {
namespace {

// Calls `change(byte, mask)` for each byte that holds some of the bits [from, to).
template <typename Change>
void change_bits(std::uint8_t* row, int from, int to, Change change) {
  if (from >= to) return;
  const int first = from >> 3;
  const int last = (to - 1) >> 3;
  // Bits [3, 14) give bytes 0 and 1, with head 0xFF >> 3 = 0x1F and tail the low byte of 0xFF00 >>
  // 6, 0xFC. When `to` is a multiple of 8 the tail is 0xFF.
  const auto head = static_cast<std::uint8_t>(0xFF >> (from & 7));
  const auto tail = static_cast<std::uint8_t>(0xFF00 >> (((to - 1) & 7) + 1));
  // One call with both masks joined: two calls on the same byte would flip its bits twice or reach
  // beyond the range.
  if (first == last) return change(row[first], static_cast<std::uint8_t>(head & tail));
  change(row[first], head);
  for (int byte = first + 1; byte < last; ++byte) change(row[byte], std::uint8_t{0xFF});
  change(row[last], tail);
}

bool is_known_depth(int bits_per_pixel) { return bits_per_pixel == 1 || bits_per_pixel == 8 || bits_per_pixel == 24; }

void put_bit(std::uint8_t* row, int x, bool value) { value ? set_bit(row, x) : clear_bit(row, x); }

// Single bits are copied until the target stands on a byte, then whole bytes, then the rest. With
// to = 5, from = 2 and count = 20, that is 3 bits, 2 bytes at a shift of 5, and 1 bit.
void copy_bits(std::uint8_t* target, int to, const std::uint8_t* source, int from, int count) {
  const auto copy_one = [&] {
    put_bit(target, to++, bit_at(source, from++));
    --count;
  };
  while (count > 0 && to % 8 != 0) copy_one();

  const int bytes = count / 8;
  const int shift = from % 8;
  const std::uint8_t* in = source + from / 8;
  std::uint8_t* out = target + to / 8;
  if (shift == 0) {
    std::memmove(out, in, bytes);
  } else {
    // With a shift, the last whole byte really has bits in in[bytes], so nothing beyond the copied
    // source bits is read.
    for (int i = 0; i < bytes; ++i) out[i] = static_cast<std::uint8_t>(in[i] << shift | in[i + 1] >> (8 - shift));
  }
  to += 8 * bytes;
  from += 8 * bytes;
  count -= 8 * bytes;
  while (count > 0) copy_one();
}

// Palettes are not consulted: an 8-bit index passes as if it were a shade.
std::uint8_t level_at(const std::uint8_t* row, int x, int depth) {
  if (depth == 1) return bit_at(row, x) ? 255 : 0;
  return depth == 8 ? row[x] : RGB8{row[3 * x], row[3 * x + 1], row[3 * x + 2]}.grey();
}

void put_level(std::uint8_t* row, int x, int depth, std::uint8_t level) {
  if (depth == 1) {
    put_bit(row, x, level >= 128);
  } else if (depth == 8) {
    row[x] = level;
  } else {
    std::fill_n(row + 3 * x, 3, level);
  }
}

}  // namespace

void fill_bits(std::uint8_t* row, int from, int to, bool value) {
  if (value) {
    change_bits(row, from, to, [](std::uint8_t& byte, std::uint8_t mask) { byte |= mask; });
  } else {
    change_bits(row, from, to, [](std::uint8_t& byte, std::uint8_t mask) { byte &= static_cast<std::uint8_t>(~mask); });
  }
}

CImage::CImage(const CImage& other) {
  *this = other.blank_like(other.size(), other.resolution());
  // Owned pixels have the same row length as the block that blank_like allocated, so one copy
  // takes them all. Attached rows may have another length, even a negative one, and go through
  // paste line by line.
  if (other.storage_) {
    std::copy_n(other.row(0), byte_count(), row(0));
  } else {  // pixels that are only attached
    paste(0, 0, other, other.bounds());
  }
}

// The copy is complete before anything is replaced, so assigning an image to itself works, and an
// allocation that throws leaves the target as it was.
CImage& CImage::operator=(const CImage& other) { return *this = CImage(other); }

CImage::CImage(CImage&& other) noexcept { *this = std::move(other); }

// The pixel block keeps its address, so the pointer inside layout_ stays valid. The source is left
// empty but keeps its parent page. Attached pixels stay attached, and the caller must still keep
// them alive.
CImage& CImage::operator=(CImage&& other) noexcept {
  layout_ = std::exchange(other.layout_, {});
  storage_ = std::move(other.storage_);
  palette_ = std::exchange(other.palette_, {});
  parent_page_ = other.parent_page_;
  return *this;
}

CImage CImage::unset(ImageSize size, Resolution resolution, int bits_per_pixel) {
  CImage image;
  image.allocate(size, resolution, bits_per_pixel);
  return image;
}

// Arguments are checked before any member changes. Rows round up to whole 32-bit words: 33 pixels
// of 1 bit give (33 + 31) / 32 * 4 = 8 bytes. The palette is not touched here; Create drops it
// through Free.
bool CImage::allocate(ImageSize size, Resolution resolution, int bits_per_pixel) {
  if (!is_known_depth(bits_per_pixel) || size.width < 0 || size.height < 0) return false;
  const int bytes_per_line = (size.width * bits_per_pixel + 31) / 32 * 4;
  storage_ = std::make_unique_for_overwrite<std::uint8_t[]>(static_cast<std::size_t>(bytes_per_line) * size.height);
  layout_ = {storage_.get(), size, bytes_per_line, bits_per_pixel, resolution};
  return true;
}

bool CImage::Create(ImageSize size, Resolution resolution, int bits_per_pixel) {
  Free();
  if (!allocate(size, resolution, bits_per_pixel)) return false;
  std::fill_n(row(0), byte_count(), 0);
  return true;
}

bool CImage::Attach(const tagIMAGE& pixels) {
  const auto [width, height] = pixels.size;
  // The length is taken without its sign, since a negative one describes rows stored bottom up,
  // with `data` at the top row. Ten pixels of 24 bits need at least 30 bytes.
  const bool rows_fit =
      width >= 0 && height >= 0 &&
      8 * std::abs(std::int64_t{pixels.bytes_per_line}) >= std::int64_t{width} * pixels.bits_per_pixel;
  if (rows_fit && pixels.bits_per_pixel == 32) {
    CImage colours(pixels.size, pixels.resolution, 24);
    for (int y = 0; y < height; ++y) {
      const std::uint8_t* in = pixels.data + std::ptrdiff_t{y} * pixels.bytes_per_line;
      for (int x = 0; x < width; ++x) std::copy_n(in + 4 * x, 3, colours.row(y) + 3 * x);
    }
    // The move below overwrites the parent page too, so it is handed over first.
    colours.parent_page_ = parent_page_;
    *this = std::move(colours);
    return true;
  }
  const bool is_usable = rows_fit && is_known_depth(pixels.bits_per_pixel);
  Free();
  if (is_usable) layout_ = pixels;
  return is_usable;
}

// Attached pixels are merely forgotten, and the parent page stays.
void CImage::Free() {
  layout_ = {};
  storage_.reset();
  palette_.reset();
}

CImage CImage::blank_like(ImageSize size, Resolution resolution) const {
  // Bilevel rows are written partly bit by bit, which keeps the other bits of a byte, so those
  // past the width would otherwise never get a value.
  CImage blank = bits_per_pixel() == 1 ? CImage(size, resolution, 1) : unset(size, resolution, bits_per_pixel());
  blank.palette_ = palette_;
  blank.parent_page_ = parent_page_;
  return blank;
}

// No pixel value is negative, the largest being 0xFFFFFF, so -1 cannot be mistaken for one.
int CImage::GetPixel(int x, int y) const {
  if (!contains(x, y)) return -1;
  if (bits_per_pixel() == 1) return bit_at(row(y), x);
  if (bits_per_pixel() == 8) return row(y)[x];
  const std::uint8_t* pixel = row(y) + 3 * x;
  return static_cast<int>(RGB8{pixel[0], pixel[1], pixel[2]}.packed());
}

void CImage::SetPixel(int x, int y, int value) {
  if (!contains(x, y)) return;
  if (bits_per_pixel() == 1) return put_bit(row(y), x, value != 0);
  const int bytes = bits_per_pixel() / 8;
  // The low byte goes first, which matches the packed colour: 0x030201 stores red 1, green 2, blue
  // 3.
  for (int i = 0; i < bytes; ++i) row(y)[bytes * x + i] = static_cast<std::uint8_t>(value >> 8 * i);
}

tagRECT CImage::clipped(const tagRECT* area) const { return area ? *area & bounds() : bounds(); }

bool CImage::RectValidate(const tagRECT& area) const { return !area.is_empty() && bounds().contains(area); }

void CImage::ClearRect(const tagRECT* area) { FillRect(area, 0); }

// The value is 1, 0xFF or 0xFFFFFF by depth, so all bits of a pixel are set.
void CImage::nsW32_SetRect(const tagRECT* area) { FillRect(area, (1 << bits_per_pixel()) - 1); }

void CImage::InvertRect(const tagRECT* area) {
  const tagRECT rect = clipped(area);
  // Columns are turned into bit positions, so one loop serves all depths: pixels [2, 4) of 24 bits
  // are bits [48, 96), bytes 6 to 11.
  for (int y = rect.top; y < rect.bottom; ++y) {
    change_bits(row(y), rect.left * bits_per_pixel(), rect.right * bits_per_pixel(),
                [](std::uint8_t& byte, std::uint8_t mask) { byte ^= mask; });
  }
}

void CImage::FillRect(const tagRECT* area, int value) {
  const tagRECT rect = clipped(area);
  for (int y = rect.top; y < rect.bottom; ++y) {
    if (bits_per_pixel() == 1) {
      fill_bits(row(y), rect.left, rect.right, value != 0);
    } else if (bits_per_pixel() == 8) {
      std::fill(row(y) + rect.left, row(y) + rect.right, static_cast<std::uint8_t>(value));
    } else {
      for (int x = rect.left; x < rect.right; ++x) SetPixel(x, y, value);
    }
  }
}

void CImage::paste(int x, int y, const CImage& source, const tagRECT& from) {
  // The shift comes from `from` before clipping, so that a part cut off at the left or top does
  // not move the rest. With x = 0 and from.left = -2, source column 0 lands on column 2.
  const int dx = x - from.left;
  const int dy = y - from.top;
  const tagRECT to = source.clipped(&from).moved(dx, dy) & bounds();
  const int depth = bits_per_pixel();
  const int source_depth = source.bits_per_pixel();
  for (int line = to.top; line < to.bottom; ++line) {
    const std::uint8_t* in = source.row(line - dy);
    std::uint8_t* out = row(line);
    if (depth == source_depth) {
      // At equal depth a line is a plain string of bits, and positions and length are scaled by
      // the depth.
      copy_bits(out, to.left * depth, in, (to.left - dx) * depth, (to.right - to.left) * depth);
      continue;
    }
    for (int column = to.left; column < to.right; ++column) {
      put_level(out, column, depth, level_at(in, column - dx, source_depth));
    }
  }
}

}  // namespace zelk
