// JPEG files, through Leptonica.
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <mutex>
#include <string_view>

#include "host/image/leptonica.h"
#include "host/page/preparation/formats/decoders.h"
#include "host/page/preparation/formats/orientation.h"

namespace zelk {
namespace {

// The JPEG library complains straight to standard error, and Leptonica offers no way to stop it.
class MutedStandardError {
 public:
  MutedStandardError() {
    const int sink = open("/dev/null", O_WRONLY);
    if (sink < 0) return;
    if (saved_ >= 0) dup2(sink, STDERR_FILENO);
    close(sink);
  }
  ~MutedStandardError() {
    if (saved_ < 0) return;
    dup2(saved_, STDERR_FILENO);
    close(saved_);
  }

 private:
  static inline std::mutex mutex_;
  std::lock_guard<std::mutex> lock_{mutex_};
  int saved_ = dup(STDERR_FILENO);
};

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
  const MutedStandardError muted;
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
