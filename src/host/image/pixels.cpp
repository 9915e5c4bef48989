/*
 * Decides for each source of pixels whether they are reached through `own_` or `viewed_`. The
 * polarity is set last, because the simpler `assign` calls underneath reset it by depth.
 */
#include "host/image/pixels.h"

#include <utility>

namespace zelk {

void PIXELS::allocate(int width, int height, int bits_per_pixel, int x_resolution, int y_resolution,
                      bool zero_is_black) {
  assign(CImage({width, height}, {x_resolution, y_resolution}, bits_per_pixel));
  zero_is_black_ = zero_is_black;
  if (zero_is_black) own_.nsW32_SetRect();
}

void PIXELS::assign(CImage* image) {
  // Going on would empty the very image that was asked for.
  if (image == &own_) return;
  own_ = {};
  viewed_ = image;
  // The depth is that of the new image, so this has to follow the switch.
  zero_is_black_ = bits_per_pixel() > 1;
}

void PIXELS::assign(CImage&& image) {
  own_ = std::move(image);
  viewed_ = nullptr;
  zero_is_black_ = bits_per_pixel() > 1;
}

void PIXELS::assign(int width, int height, int bytes_per_line, int bits_per_pixel, std::uint8_t* data, int x_resolution,
                    int y_resolution, bool zero_is_black) {
  assign(nullptr);
  own_.Attach({data, {width, height}, bytes_per_line, bits_per_pixel, {x_resolution, y_resolution}});
  zero_is_black_ = zero_is_black;
}

void PIXELS::assign(int width, int height, int bytes_per_line, int bits_per_pixel, std::vector<std::uint8_t> data,
                    int x_resolution, int y_resolution, bool zero_is_black) {
  assign(nullptr);
  CImage view;
  view.Attach({data.data(), {width, height}, bytes_per_line, bits_per_pixel, {x_resolution, y_resolution}});
  // Copied rather than kept as a view, because `data` is destroyed on return.
  own_ = view;
  zero_is_black_ = zero_is_black;
}

void PIXELS::invert() {
  image().InvertRect();
  zero_is_black_ = !zero_is_black_;
}

void PIXELS::paste_in(int x, int y, const PIXELS& source, int source_x, int source_y, int width, int height) {
  image().paste(x, y, source.image(), {source_x, source_y, source_x + width, source_y + height});
}

void PIXELS::rotate(IMG_ROTATE turn) {
  // The view is dropped only after success; a failed turn leaves it in place.
  if (own_.RotateImageArea(image(), nullptr, turn)) viewed_ = nullptr;
}

bool PIXELS::write_file(const std::string& path) const {
  // Black has to be 1 in one-bit pixels and 0 in deeper ones. An 8-bit image whose zero is white
  // is therefore inverted, in a copy.
  const bool has_host_polarity = get_palette() || zero_is_black_ == (bits_per_pixel() > 1);
  if (has_host_polarity) return image().Save(path);
  CImage positive = image();
  positive.InvertRect();
  return positive.Save(path);
}

}  // namespace zelk
