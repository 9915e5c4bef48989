// JPEG files, through Leptonica.
#include <algorithm>
#include <string_view>

#include "host/image/leptonica.h"
#include "host/page/preparation/formats/decoders.h"
#include "host/page/preparation/formats/orientation.h"
#include "host/services/caught_output.h"

namespace zelk {
namespace {

// Empty when none of the segments before the pixels holds EXIF data.
FileBytes exif_segment(FileBytes bytes) {
  constexpr std::uint8_t marker = 0xFF;
  constexpr std::uint8_t exif_kind = 0xE1;
  constexpr std::uint8_t pixels_kind = 0xDA;
  constexpr std::string_view label("Exif\0\0", 6);
  FileBytes rest = bytes.subspan(2);
  while (rest.size() >= 4 && rest[0] == marker && rest[1] != pixels_kind) {
    const std::size_t length = rest[2] << 8 | rest[3];  // its own two bytes included
    if (length < 2 || length + 2 > rest.size()) break;
    const FileBytes content = rest.subspan(4, length - 2);
    if (rest[1] == exif_kind && content.size() > label.size() &&
        std::ranges::equal(content.first(label.size()), label)) {
      return content.subspan(label.size());
    }
    rest = rest.subspan(length + 2);
  }
  return {};
}

CImage jpeg_pixels(FileBytes bytes) {
  silence_leptonica();
  const CaughtStandardError muted;
  l_int32 width = 0, height = 0;
  if (readHeaderMemJpeg(bytes.data(), bytes.size(), &width, &height, nullptr, nullptr, nullptr) != 0) {
    throw ImageFileError(damaged_image);
  }
  checked_size(width, height);
  const PixPtr pix(pixReadMem(bytes.data(), bytes.size()));
  if (!pix) throw ImageFileError(damaged_image);
  return from_pix(*pix, {pixGetXRes(pix.get()), pixGetYRes(pix.get())});
}

}  // namespace

CImage decode_jpeg(FileBytes bytes, bool keep_colour) {
  CImage picture = jpeg_pixels(bytes);
  if (!keep_colour && picture.bits_per_pixel() == 24) picture.ConvertImageArea(picture, 8);
  return as_shown(std::move(picture), exif_orientation(exif_segment(bytes)));
}

}  // namespace zelk
