// The host's image: rows of pixels with a resolution, and the page they belong to.
//
//    1 bit   1 is ink; pixel x is bit 7 - x % 8 of byte x / 8
//    8 bits  grey with 0 black, or an index when the image has a palette
//   24 bits  red, green, blue
//
// Pixels are always in memory, so there is nothing to lock. Rectangles exclude their right and bottom edges and are
// clipped to the image; a null rectangle is the whole image.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "host/base/box.h"
#include "host/image/colour.h"

namespace zelk {

class CPage;

inline constexpr int max_image_side = max_coordinate;
inline constexpr int standard_dpi = 300;

struct ImageSize {
  int width = 0;
  int height = 0;
  friend constexpr bool operator==(const ImageSize&, const ImageSize&) = default;
};

// Dots per inch.
struct Resolution {
  int x = standard_dpi;
  int y = standard_dpi;
  friend constexpr bool operator==(const Resolution&, const Resolution&) = default;
};

// How pixels lie in memory; it owns nothing.
struct tagIMAGE {
  std::uint8_t* data = nullptr;
  ImageSize size;
  int bytes_per_line = 0;
  int bits_per_pixel = 0;
  Resolution resolution;
};

// `right` is a clockwise quarter turn, (x, y) -> (height - y, x); `left` maps (x, y) -> (y, width - x).
enum class IMG_ROTATE { none = 1, right = 2, down = 3, left = 4 };

// How an image is resized. A bilevel pixel that covers several source pixels becomes ink when any, all or (`smooth`)
// most of them are; deeper images are averaged by every mode but `nearest`.
enum class Stretch { nearest = 0, any_ink = 1, all_ink = 2, smooth = 3 };

class CImage {
 public:
  CImage() = default;
  CImage(ImageSize size, Resolution resolution, int bits_per_pixel) { Create(size, resolution, bits_per_pixel); }
  // Its pixels are unset, for those who give each of them a value.
  static CImage unset(ImageSize size, Resolution resolution, int bits_per_pixel);
  // A copy owns its pixels and keeps the palette and the parent page.
  CImage(const CImage& other);
  CImage& operator=(const CImage& other);
  CImage(CImage&& other) noexcept;
  CImage& operator=(CImage&& other) noexcept;
  ~CImage() = default;

  // All bytes 0, rows padded to 32 bits. False, leaving the image empty, for a negative size or an unknown depth.
  bool Create(ImageSize size, Resolution resolution, int bits_per_pixel);
  // Shows pixels that the caller keeps alive. Those of 32 bits (red, green, blue and a byte that is ignored) are copied
  // into an image of 24. False, leaving the image empty, for any other unknown depth or rows too short for the width.
  bool Attach(const tagIMAGE& pixels);
  void Free();

  bool empty() const { return width() == 0 || height() == 0; }
  int width() const { return layout_.size.width; }
  int height() const { return layout_.size.height; }
  ImageSize size() const { return layout_.size; }
  tagRECT bounds() const { return {0, 0, width(), height()}; }
  int bits_per_pixel() const { return layout_.bits_per_pixel; }
  int bytes_per_line() const { return layout_.bytes_per_line; }
  Resolution resolution() const { return layout_.resolution; }
  void set_resolution(Resolution resolution) { layout_.resolution = resolution; }
  const tagIMAGE& layout() const { return layout_; }

  std::uint8_t* row(int y) { return layout_.data + std::ptrdiff_t{y} * layout_.bytes_per_line; }
  const std::uint8_t* row(int y) const { return layout_.data + std::ptrdiff_t{y} * layout_.bytes_per_line; }

  bool contains(int x, int y) const { return x >= 0 && y >= 0 && x < width() && y < height(); }
  // The bit, the byte or the packed colour; -1 outside the image.
  int GetPixel(int x, int y) const;
  // Does nothing outside the image.
  void SetPixel(int x, int y, int value);

  bool IsPalette() const { return palette_ != nullptr; }
  const Palette* GetPaletteAddress() const { return palette_.get(); }
  // The grey ramp when the image has no palette.
  Palette GetPalette() const { return palette_ ? *palette_ : grey_ramp(); }
  void SetPalette(const Palette& palette) { palette_ = std::make_shared<const Palette>(palette); }

  CPage* GetParentPage() const { return parent_page_; }
  void SetParentPage(CPage* page) { parent_page_ = page; }

  // The part of `area` inside the image; all zero when there is none.
  tagRECT clipped(const tagRECT* area) const;
  // Whether `area` is not empty and lies wholly inside the image.
  bool RectValidate(const tagRECT& area) const;

  // Clear, set or flip every bit of the area.
  void ClearRect(const tagRECT* area = nullptr);
  void nsW32_SetRect(const tagRECT* area = nullptr);
  void InvertRect(const tagRECT* area = nullptr);
  // Gives every pixel of the area a value as GetPixel answers it.
  void FillRect(const tagRECT* area, int value);

  // Copies `from` of `source` so that its corner lands on (x, y), clipped to both images. Values are carried over, not
  // shades: between depths a set bit is 255 and a byte of 128 or more a set bit.
  void paste(int x, int y, const CImage& source, const tagRECT& from);
  // Copies `from` of `source` into `to`, resizing when they differ. False when the depths differ or `from` is empty.
  bool nsW32_CopyRect(const tagRECT* to, const CImage& source, const tagRECT* from, Stretch stretch = Stretch::nearest);

  // These replace the image by an area of `source`, which may be the image itself, and take over its parent page. They
  // answer false, changing nothing, when the area is empty.

  // Resized when a size is given; the resolution follows.
  bool GetImageArea(const CImage& source, const tagRECT* area = nullptr, const ImageSize* size = nullptr,
                    Stretch stretch = Stretch::nearest);
  bool RotateImageArea(const CImage& source, const tagRECT* area, IMG_ROTATE turn);
  // The same picture at another depth, without a palette: ink is black, and shades darker than mid grey are ink.
  bool ConvertImageArea(const CImage& source, int bits_per_pixel, const tagRECT* area = nullptr);

  // Writes a PNG file.
  bool Save(const std::string& path) const;

 private:
  // As Create, but for an empty image, and leaves the bytes unset.
  bool allocate(ImageSize size, Resolution resolution, int bits_per_pixel);
  std::size_t byte_count() const { return static_cast<std::size_t>(bytes_per_line()) * height(); }
  // An image with this one's depth, palette and parent page. Its pixels are cleared if it is bilevel, and else unset.
  CImage blank_like(ImageSize size, Resolution resolution) const;
  CImage resized(ImageSize size, Stretch stretch) const;

  tagIMAGE layout_;
  std::unique_ptr<std::uint8_t[]> storage_;  // none if the pixels are only attached
  std::shared_ptr<const Palette> palette_;
  CPage* parent_page_ = nullptr;
};

// Single pixels of a 1-bit row.
inline bool bit_at(const std::uint8_t* row, int x) { return (row[x >> 3] >> (7 - (x & 7)) & 1) != 0; }
inline void set_bit(std::uint8_t* row, int x) { row[x >> 3] |= static_cast<std::uint8_t>(0x80 >> (x & 7)); }
inline void clear_bit(std::uint8_t* row, int x) { row[x >> 3] &= static_cast<std::uint8_t>(~(0x80 >> (x & 7))); }
inline void flip_bit(std::uint8_t* row, int x) { row[x >> 3] ^= static_cast<std::uint8_t>(0x80 >> (x & 7)); }

// Sets or clears pixels [from, to) of a 1-bit row.
void fill_bits(std::uint8_t* row, int from, int to, bool value);

}  // namespace zelk
