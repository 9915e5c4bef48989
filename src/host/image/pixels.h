// The engine's handle on an image: pixels of its own or a view of a CImage, together with which value means black.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "host/image/image.h"

namespace zelk {

// Copying a view gives another view of the same image; copying anything else copies the pixels.
class PIXELS {
 public:
  PIXELS() = default;
  explicit PIXELS(CImage* image) { assign(image); }
  PIXELS(int width, int height, int bits_per_pixel, int x_resolution = standard_dpi, int y_resolution = standard_dpi,
         bool zero_is_black = false) {
    allocate(width, height, bits_per_pixel, x_resolution, y_resolution, zero_is_black);
  }

  // New pixels, all white: every bit is 0, or 1 when zero is black. Rows are padded to 32 bits.
  void allocate(int width, int height, int bits_per_pixel, int x_resolution = standard_dpi,
                int y_resolution = standard_dpi, bool zero_is_black = false);

  // Becomes a view of `image`, which must outlive it (null: becomes empty). Black is 1 in a bilevel image, else 0.
  void assign(CImage* image);
  // Takes `image` over, with the same polarity.
  void assign(CImage&& image);
  // Shows a buffer that the caller keeps alive.
  void assign(int width, int height, int bytes_per_line, int bits_per_pixel, std::uint8_t* data,
              int x_resolution = standard_dpi, int y_resolution = standard_dpi, bool zero_is_black = false);
  // Copies a buffer.
  void assign(int width, int height, int bytes_per_line, int bits_per_pixel, std::vector<std::uint8_t> data,
              int x_resolution = standard_dpi, int y_resolution = standard_dpi, bool zero_is_black = false);

  bool empty() const { return image().empty(); }
  int x_size() const { return image().width(); }
  int y_size() const { return image().height(); }
  int bits_per_pixel() const { return image().bits_per_pixel(); }
  int bytes_per_line() const { return image().bytes_per_line(); }
  int x_resolution() const { return image().resolution().x; }
  int y_resolution() const { return image().resolution().y; }

  std::uint8_t* row(int y) { return image().row(y); }
  const std::uint8_t* row(int y) const { return image().row(y); }
  // The byte that holds pixel (x, y); unchecked.
  std::uint8_t* image_data(int x = 0, int y = 0) { return row(y) + x * bits_per_pixel() / 8; }
  const std::uint8_t* image_data(int x = 0, int y = 0) const { return row(y) + x * bits_per_pixel() / 8; }

  // The stored value; -1 outside the image.
  int pixel(int x, int y) const { return image().GetPixel(x, y); }
  void set_pixel(int x, int y, int value) { image().SetPixel(x, y, value); }
  bool is_black(int x, int y) const { return pixel(x, y) == black_pixel_value(); }

  int black_pixel_value() const { return zero_is_black_ ? 0 : full_value(); }
  int white_pixel_value() const { return zero_is_black_ ? full_value() : 0; }
  // Changes what the values mean, not the values.
  void set_zero_black(bool zero_is_black) { zero_is_black_ = zero_is_black; }
  // Flips every bit and the black value with it, so the picture stays the same. A viewed image changes too.
  void invert();

  void fill(int value) { image().FillRect(nullptr, value); }
  // Clipped to the image.
  void fill(const tagRECT& area, int value) { image().FillRect(&area, value); }

  // Copies a part of `source` to (x, y), clipped to both images. Polarity is ignored; between depths a set bit is 255
  // and a byte of 128 or more is a set bit.
  void paste_in(int x, int y, const PIXELS& source, int source_x, int source_y, int width, int height);
  void paste_in(int x, int y, const PIXELS& source) { paste_in(x, y, source, 0, 0, source.x_size(), source.y_size()); }

  // Afterwards the pixels are its own; a viewed image stays as it was.
  void rotate(IMG_ROTATE turn);

  // Null for an image without a palette.
  const Palette* get_palette() const { return image().GetPaletteAddress(); }
  void set_palette(const Palette& palette) { image().SetPalette(palette); }

  // The image behind the pixels, viewed or owned; never null.
  CImage* get_cimage() { return &image(); }
  const CImage* get_cimage() const { return &image(); }
  // The page that the image belongs to, or null.
  CPage* get_cpage() const { return image().GetParentPage(); }

  // Writes a PNG file in which black is black.
  bool write_file(const std::string& path) const;

 private:
  CImage& image() { return viewed_ ? *viewed_ : own_; }
  const CImage& image() const { return viewed_ ? *viewed_ : own_; }
  int full_value() const { return (1 << bits_per_pixel()) - 1; }

  CImage own_;
  CImage* viewed_ = nullptr;
  bool zero_is_black_ = false;
};

}  // namespace zelk
