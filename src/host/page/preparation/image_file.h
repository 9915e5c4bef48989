// Reads the pages of a PNG, JPEG, TIFF or PNM file.
#pragma once

#include <cstdint>
#include <span>
#include <stdexcept>
#include <string>
#include <vector>

#include "host/image/image.h"

namespace zelk {

// `what()` is the reason in a few words, without the file's name.
class ImageFileError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

struct DecodedPage {
  CImage image;
  std::string damage;  // in a few words, when some of the pixels are lost or wrong; otherwise empty
};

class ImageFile {
 public:
  // Throws ImageFileError when the file is missing, unreadable, empty or no image.
  explicit ImageFile(const std::string& path);
  // The same for a file in memory.
  explicit ImageFile(std::span<const std::uint8_t> bytes);

  // At least 1; only TIFF files have more.
  int page_count() const { return page_count_; }

  // Page `index`, from 0, as a bilevel, grey or colour image without a palette, turned as its orientation tag says.
  // Transparency lies on white, or on black when what is drawn on it is light. The resolution is the file's tag, 0 when
  // it has none. Without `keep_colour` a colour page comes as grey, which is quicker and takes less room.
  // Throws ImageFileError when nothing of the page can be had, or it is too large; other pages may still be sound.
  DecodedPage decode_page(int index, bool keep_colour) const;

  // The same, in colour, for callers that have no use for a partly damaged page: that is an error too.
  CImage read_page(int index) const;

 private:
  std::vector<std::uint8_t> bytes_;
  int page_count_;
};

}  // namespace zelk
