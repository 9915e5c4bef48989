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

class ImageFile {
 public:
  // Throws ImageFileError when the file is missing, unreadable, empty or no image.
  explicit ImageFile(const std::string& path);
  // The same for a file in memory.
  explicit ImageFile(std::span<const std::uint8_t> bytes);

  // At least 1; only TIFF files have more.
  int page_count() const;

  // Page `index`, from 0, as a bilevel, grey or colour image without a palette; transparency lies on white. Throws
  // ImageFileError when the page is truncated, damaged or too large; the file's other pages may still be sound.
  // The resolution is the file's tag, 0 when it has none.
  CImage read_page(int index) const;

 private:
  void find_pages();

  std::vector<std::uint8_t> bytes_;
  int format_ = 0;
  std::vector<std::size_t> tiff_directories_;
};

}  // namespace zelk
