// Gathers a picture from the rows that a decoder hands over, so that it never exists in a larger form than is wanted.
#pragma once

#include <cstdint>
#include <span>

#include "host/image/image.h"

namespace zelk {

using FileBytes = std::span<const std::uint8_t>;

inline constexpr const char* damaged_image = "truncated or damaged image";

// Throws ImageFileError for a page without pixels or with too many.
ImageSize checked_size(std::int64_t width, std::int64_t height);

// A byte for each sample: grey, or red, green and blue; then perhaps the opacity.
struct SampleLayout {
  enum class Alpha { none, straight, premultiplied };

  int colours = 1;
  Alpha alpha = Alpha::none;

  int samples() const { return colours + (alpha != Alpha::none); }
};

class PictureBuilder {
 public:
  // The picture is grey unless it has colours and `keep_colour` holds. Pixels that are never put are white.
  PictureBuilder(ImageSize size, SampleLayout layout, bool keep_colour);

  // Puts `count` pixels into row y, from column `left` on and `step` columns apart. They must fit.
  void put(int y, const std::uint8_t* samples, int count, int left = 0, int step = 1);

  // Transparency lies on white, or on black if white would hide the most of what is drawn.
  CImage finish() &&;

 private:
  // Row by row, while they are still in the cache.
  void whiten_rows_above(int end);

  SampleLayout layout_;
  CImage picture_;  // as it looks on black
  int first_blank_row_ = 0;
  CImage opacity_;  // empty while all pixels are opaque
};

}  // namespace zelk
