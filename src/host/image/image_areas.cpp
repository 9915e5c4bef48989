// Copies of an image's area: resized, turned or at another depth.
#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/image.h"
#include "host/image/leptonica.h"

namespace zelk {
namespace {

constexpr int mid_grey = 128;

ImageSize size_of(const tagRECT& rect) { return {rect.width(), rect.height()}; }

// Adding half the denominator rounds to the nearest, and the product is taken in 64 bits so that
// it does not overflow. 300 scaled by 1000 / 2480 is 301240 / 2480, which gives 121.
int scaled(int value, int numerator, int denominator) {
  return static_cast<int>((std::int64_t{value} * numerator + denominator / 2) / denominator);
}

// The source pixels that one target pixel covers along an axis.
struct Cover {
  int from;
  int to;
};

// Spans are cut at i * source / target, so 10 pixels shrunk to 4 give 0-2, 2-5, 5-7 and 7-10, the
// ends exclusive. A span shorter than two pixels, as when enlarging, becomes the one pixel under
// the target pixel's middle, so no cover is empty: 2 pixels enlarged to 4 give 0, 0, 1, 1.
std::vector<Cover> covers(int source_length, int target_length, bool single_pixel) {
  std::vector<Cover> result;
  for (std::int64_t i = 0; i < target_length; ++i) {
    const auto from = static_cast<int>(i * source_length / target_length);
    const auto to = static_cast<int>((i + 1) * source_length / target_length);
    const auto middle = static_cast<int>((2 * i + 1) * source_length / (2 * target_length));
    result.push_back(single_pixel || to - from < 2 ? Cover{middle, middle + 1} : Cover{from, to});
  }
  return result;
}

// With a cover of one pixel each rule just returns that pixel. Otherwise, unless any_ink or
// all_ink is asked for, half is enough: 2 set pixels out of 4 give ink.
bool merged_bit(const CImage& source, Cover columns, Cover rows, Stretch stretch) {
  const std::int64_t count = std::int64_t{columns.to - columns.from} * (rows.to - rows.from);
  std::int64_t ink = 0;
  for (int y = rows.from; y < rows.to; ++y) {
    for (int x = columns.from; x < columns.to; ++x) ink += bit_at(source.row(y), x);
  }
  if (stretch == Stretch::any_ink) return ink > 0;
  return stretch == Stretch::all_ink ? ink == count : 2 * ink >= count;
}

ZELK_VECTORISED void add_levels(const std::uint8_t* row, std::uint32_t* sums, std::size_t count) {
  for (std::size_t index = 0; index < count; ++index) sums[index] += row[index];
}

// Of a grey or colour image. The rows are summed first, which vectorises.
void average_into_row(const CImage& source, const std::vector<Cover>& columns, Cover rows, std::uint8_t* out) {
  const int channels = source.bits_per_pixel() / 8;
  // One sum for each byte of a row, so the channels stay interleaved. 32 bits are enough for 255
  // times some 16 million rows; the sum across columns below is wider.
  std::vector<std::uint32_t> sums(channels * source.width());
  for (int y = rows.from; y < rows.to; ++y) add_levels(source.row(y), sums.data(), sums.size());
  for (const Cover cover : columns) {
    const double count = (cover.to - cover.from) * (rows.to - rows.from);
    for (int channel = 0; channel < channels; ++channel) {
      std::int64_t sum = 0;
      for (int x = cover.from; x < cover.to; ++x) sum += sums[channels * x + channel];
      *out++ = static_cast<std::uint8_t>(static_cast<double>(sum) / count + 0.5);
    }
  }
}

ZELK_VECTORISED void colours_to_greys(const std::uint8_t* in, std::uint8_t* out, int count) {
  for (int x = 0; x < count; ++x, in += 3) out[x] = RGB8{in[0], in[1], in[2]}.grey();
}

RGB8 colour_at(const std::uint8_t* row, int x, int depth, const Palette& palette) {
  if (depth == 24) return {row[3 * x], row[3 * x + 1], row[3 * x + 2]};
  if (depth == 8) return palette[row[x]];
  return bit_at(row, x) ? palette.front() : palette.back();
}

// Columns count from the area's left edge in the target, rows from its top. At one bit only dark
// pixels are written, so the target must start out clear.
void convert_row(const CImage& source, int y, const tagRECT& area, const Palette& palette, CImage& target) {
  const std::uint8_t* in = source.row(y);
  std::uint8_t* out = target.row(y - area.top);
  const int source_depth = source.bits_per_pixel();
  const int depth = target.bits_per_pixel();
  if (source_depth == 24 && depth == 8) return colours_to_greys(in + 3 * area.left, out, area.width());
  for (int from = area.left, x = 0; from < area.right; ++from, ++x) {
    const RGB8 colour = colour_at(in, from, source_depth, palette);
    if (depth == 24) {
      out[3 * x] = colour.red;
      out[3 * x + 1] = colour.green;
      out[3 * x + 2] = colour.blue;
    } else if (depth == 8) {
      out[x] = colour.grey();
    } else if (colour.grey() < mid_grey) {
      set_bit(out, x);
    }
  }
}

}  // namespace

// The resolution is scaled along with each side, so 300 dpi at 2480 pixels wide becomes 150 at
// 1240. Neither side of this image may be zero, as both are divided by.
CImage CImage::resized(ImageSize size, Stretch stretch) const {
  CImage result =
      blank_like(size, {scaled(resolution().x, size.width, width()), scaled(resolution().y, size.height, height())});
  // The mean of palette indexes means nothing.
  const bool single_pixel = stretch == Stretch::nearest || IsPalette();
  const std::vector<Cover> columns = covers(width(), size.width, single_pixel);
  const std::vector<Cover> rows = covers(height(), size.height, single_pixel);
  for (int y = 0; y < size.height; ++y) {
    // Of the stretches, only nearest matters to grey and colour: its covers hold one pixel, whose
    // mean is the pixel itself. The ink rules apply to one bit alone.
    if (bits_per_pixel() > 1) {
      average_into_row(*this, columns, rows[y], result.row(y));
      continue;
    }
    for (int x = 0; x < size.width; ++x) {
      if (merged_bit(*this, columns[x], rows[y], stretch)) set_bit(result.row(y), x);
    }
  }
  return result;
}

// The result is finished before this image is overwritten, so `source` may be this image, and a
// false return leaves it as it was.
bool CImage::GetImageArea(const CImage& source, const tagRECT* area, const ImageSize* size, Stretch stretch) {
  const tagRECT rect = source.clipped(area);
  if (rect.is_empty() || (size && (size->width <= 0 || size->height <= 0))) return false;
  // Many an area is most of a page in colour, which would take long to copy.
  const int first_bit = rect.left * source.bits_per_pixel();
  // A view into the source's rows can only start at a whole byte. In a bilevel image a left edge
  // of 16 starts at byte 2, but one of 13 has to be copied and shifted by paste. At 8 and 24 bits
  // each edge qualifies.
  if (size && *size != size_of(rect) && first_bit % 8 == 0) {
    tagIMAGE pixels = source.layout_;
    pixels.data += std::ptrdiff_t{rect.top} * pixels.bytes_per_line + first_bit / 8;
    pixels.size = size_of(rect);
    CImage part;
    part.Attach(pixels);
    // Only the layout was attached, so the palette is handed over separately, before resized asks
    // whether there is one.
    part.palette_ = source.palette_;
    part.parent_page_ = source.parent_page_;
    *this = part.resized(*size, stretch);
    return true;
  }
  CImage copy = source.blank_like(size_of(rect), source.resolution());
  copy.paste(0, 0, source, rect);
  *this = size && *size != copy.size() ? copy.resized(*size, stretch) : std::move(copy);
  return true;
}

bool CImage::nsW32_CopyRect(const tagRECT* to, const CImage& source, const tagRECT* from, Stretch stretch) {
  if (source.bits_per_pixel() != bits_per_pixel()) return false;
  const tagRECT target = to ? *to : bounds();
  const tagRECT origin = from ? *from : source.bounds();
  const ImageSize size = size_of(target);
  // A copy within the same image goes through a separate part even at equal size, so that
  // overlapping areas do not read pixels already painted over.
  if (size == size_of(origin) && &source != this) {
    paste(target.left, target.top, source, origin);
    return !source.clipped(from).is_empty();
  }
  CImage part;
  if (!part.GetImageArea(source, from, &size, stretch)) return false;
  paste(target.left, target.top, part, part.bounds());
  return true;
}

bool CImage::RotateImageArea(const CImage& source, const tagRECT* area, IMG_ROTATE turn) {
  if (!GetImageArea(source, area)) return false;
  if (turn == IMG_ROTATE::none) return true;
  CImage turned = from_pix(*turn_pix(*to_pix(*this), turn));
  // Any turn but down exchanges the axes, and the resolution with them: 200 by 100 dpi becomes 100
  // by 200.
  turned.set_resolution(turn == IMG_ROTATE::down ? resolution() : Resolution{resolution().y, resolution().x});
  turned.palette_ = palette_;
  turned.parent_page_ = parent_page_;
  *this = std::move(turned);
  return true;
}

bool CImage::ConvertImageArea(const CImage& source, int bits_per_pixel, const tagRECT* area) {
  // An 8-bit palette image asked for at 8 bits does not take this way: its bytes are indexes, and
  // must be looked up to become greys.
  if (source.bits_per_pixel() == bits_per_pixel && !source.IsPalette()) return GetImageArea(source, area);
  const tagRECT rect = source.clipped(area);
  // convert_row only ever sets bits, so a bilevel target comes from the constructor, while at
  // other depths each pixel is written and may start unset.
  CImage converted = bits_per_pixel == 1 ? CImage(size_of(rect), source.resolution(), 1)
                                         : unset(size_of(rect), source.resolution(), bits_per_pixel);
  if (converted.empty()) return false;
  const Palette palette = source.bits_per_pixel() == 8 ? source.GetPalette() : grey_ramp();
  for (int y = rect.top; y < rect.bottom; ++y) convert_row(source, y, rect, palette, converted);
  converted.parent_page_ = source.parent_page_;
  *this = std::move(converted);
  return true;
}

bool CImage::Save(const std::string& path) const {
  if (empty()) return false;
  CImage colours;
  // Indexes are resolved to colours before writing. Without a palette `colours` stays empty and
  // this image is written directly.
  if (IsPalette()) colours.ConvertImageArea(*this, 24);
  return pixWrite(path.c_str(), to_pix(IsPalette() ? colours : *this).get(), IFF_PNG) == 0;
}

}  // namespace zelk
