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
  // Skips the two bytes of the start marker. They are there, as `decode_jpeg` comes here only once
  // the pixels have been decoded.
  FileBytes rest = bytes.subspan(2);
  while (rest.size() >= 4 && rest[0] == marker && rest[1] != pixels_kind) {
    const std::size_t length = rest[2] << 8 | rest[3];  // its own two bytes included
    // A length below 2 would make `length - 2` wrap around, and too long a one would run past the
    // file.
    if (length < 2 || length + 2 > rest.size()) break;
    const FileBytes content = rest.subspan(4, length - 2);
    if (rest[1] == exif_kind && content.size() > label.size() &&
        std::ranges::equal(content.first(label.size()), label)) {
      return content.subspan(label.size());
    }
    // The length leaves out the two bytes of the marker. With a length of 16, the content has 14
    // bytes and the next segment begins 18 bytes on.
    rest = rest.subspan(length + 2);
  }
  return {};
}

// The decoder makes the blocks that it lacks mid-grey. That would pass for a dark band with an edge.
void whiten_missing_end(CImage& picture) {
  constexpr std::uint8_t missing = 128;
  const int row_bytes = picture.width() * picture.bits_per_pixel() / 8;
  // Works backwards from the last byte, so a row that ends in 10, 128, 128 then ends in 10, 255,
  // 255. The first row from the bottom whose last byte is not 128 ends the search.
  for (int y = picture.height() - 1; y >= 0; --y) {
    std::uint8_t* const row = picture.row(y);
    int end = row_bytes;
    while (end > 0 && row[end - 1] == missing) row[--end] = 255;
    if (end == row_bytes) return;
  }
}

DecodedPage jpeg_pixels(FileBytes bytes) {
  silence_leptonica();
  const CaughtStandardError muted;
  l_int32 width = 0, height = 0;
  if (readHeaderMemJpeg(bytes.data(), bytes.size(), &width, &height, nullptr, nullptr, nullptr) != 0) {
    throw ImageFileError(damaged_image);
  }
  // Comes before the decoding, so that too large a page is refused before its pixels take up
  // memory.
  checked_size(width, height);
  l_int32 faults = 0;
  const PixPtr pix(pixReadMemJpeg(bytes.data(), bytes.size(), 0, 1, &faults, L_JPEG_CONTINUE_WITH_BAD_DATA));
  if (!pix) throw ImageFileError(damaged_image);
  CImage picture = from_pix(*pix, {pixGetXRes(pix.get()), pixGetYRes(pix.get())});
  if (faults == 0) return {std::move(picture), {}};
  whiten_missing_end(picture);
  return {std::move(picture), "damaged page; text may be missing"};
}

}  // namespace

DecodedPage decode_jpeg(FileBytes bytes, bool keep_colour) {
  DecodedPage page = jpeg_pixels(bytes);
  if (!keep_colour && page.image.bits_per_pixel() == 24) page.image.ConvertImageArea(page.image, 8);
  // Turning comes last, since `whiten_missing_end` looks for the missing blocks at the bottom of
  // the picture as stored.
  page.image = as_shown(std::move(page.image), exif_orientation(exif_segment(bytes)));
  return page;
}

}  // namespace zelk
