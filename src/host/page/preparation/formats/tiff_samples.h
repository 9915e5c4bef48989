// What the samples of a TIFF page mean, for pages of greys, of red, green and blue, or with a palette.
#pragma once

#include <span>
#include <vector>

#include "host/page/preparation/formats/tiff_handle.h"

namespace zelk {

class TiffSamples {
 public:
  // One row of pixels as stored: a pointer for each plane.
  using Row = std::span<const std::uint8_t* const>;

  static bool can_read(const TiffHandle& tiff);
  // Throws ImageFileError for a depth or number format that is not supported.
  explicit TiffSamples(const TiffHandle& tiff);

  SampleLayout layout() const { return layout_; }
  int planes() const { return is_planar_ ? layout_.samples() : 1; }
  bool is_bilevel() const;
  bool zero_is_black() const { return palette_.empty() ? !is_negative_ : palette_.front() == RGB8{}; }

  // Writers of floating-point and 32-bit samples agree on no value for white. So all rows are first shown to
  // `find_white`, and the largest sample is taken for it.
  bool needs_white() const { return is_float() || bits_ >= 32; }
  void find_white(Row row, int count);

  // Writes `count` pixels in the form of layout().
  void to_bytes(Row row, int count, std::uint8_t* out) const;

 private:
  bool is_float() const { return format_ == SAMPLEFORMAT_IEEEFP; }
  void read_palette(const TiffHandle& tiff);
  double value(Row row, int x, int sample) const;

  int bits_;
  int stored_samples_;
  int format_;
  bool is_planar_;
  bool is_negative_;
  SampleLayout layout_;
  std::vector<RGB8> palette_;
  double opaque_ = 1;
  double white_ = 1;
};

}  // namespace zelk
