// A TIFF file in memory, opened with libtiff. Its complaints are counted instead of printed.
#pragma once

#include <tiffio.h>

#include <cstdarg>

#include "host/page/preparation/formats/picture_builder.h"

namespace zelk {

class TiffHandle {
 public:
  // Reads the header but no page yet. Throws ImageFileError.
  explicit TiffHandle(FileBytes bytes);
  TiffHandle(const TiffHandle&) = delete;
  TiffHandle& operator=(const TiffHandle&) = delete;
  ~TiffHandle() { TIFFClose(tiff_); }

  TIFF* get() const { return tiff_; }

  // Errors, and the warnings which mean that pixels are wrong.
  std::int64_t faults() const { return faults_; }

  // Of the current page. `Value` must be the type that libtiff has for the tag.
  template <typename Value>
  Value field(std::uint32_t tag, Value otherwise = {}) const {
    TIFFGetFieldDefaulted(tiff_, tag, &otherwise);
    return otherwise;
  }

 private:
  static tmsize_t read(thandle_t self, void* out, tmsize_t count);
  static toff_t seek(thandle_t self, toff_t offset, int origin);
  static int map(thandle_t self, void** start, toff_t* size);
  static int on_error(TIFF*, void* self, const char* module, const char*, std::va_list);
  static int on_warning(TIFF*, void* self, const char* module, const char*, std::va_list);

  FileBytes bytes_;
  toff_t position_ = 0;
  std::int64_t faults_ = 0;
  TIFF* tiff_ = nullptr;
};

}  // namespace zelk
