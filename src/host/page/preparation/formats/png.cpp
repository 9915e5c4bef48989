// PNG files, through libpng.
#include <png.h>

#include <algorithm>
#include <cmath>
#include <csetjmp>
#include <new>
#include <optional>
#include <vector>

#include "host/page/preparation/formats/decoders.h"
#include "host/page/preparation/formats/orientation.h"
#include "host/page/preparation/formats/unpacked_png.h"

namespace zelk {
namespace {

// The pixels that one pass over the file holds. An interlaced file has seven passes, the last of which
// brings every second row.
struct PngPass {
  int left = 0;
  int top = 0;
  int column_step = 1;
  int row_step = 1;
  bool is_last = true;
};

class PngReader {
 public:
  explicit PngReader(FileBytes bytes) : file_(bytes) {
    if (!info_) {
      png_destroy_read_struct(&png_, nullptr, nullptr);
      throw std::bad_alloc();
    }
    png_set_read_fn(png_, this, supply);
    png_set_option(png_, PNG_IGNORE_ADLER32, PNG_OPTION_ON);  // each chunk has a checksum of its own
    if (file_.is_unpacked()) {
      png_set_crc_action(png_, PNG_CRC_QUIET_USE, PNG_CRC_QUIET_USE);
    } else {
      png_set_compression_buffer_size(png_, piece_size);
    }
  }
  PngReader(const PngReader&) = delete;
  PngReader& operator=(const PngReader&) = delete;
  ~PngReader() { png_destroy_read_struct(&png_, &info_, nullptr); }

  DecodedPage read(bool keep_colour) {
    attempt([&] { png_read_info(png_, info_); });
    const ImageSize size = checked_size(png_get_image_width(png_, info_), png_get_image_height(png_, info_));
    const std::optional<bool> one_is_black = bilevel_polarity();
    CImage picture = one_is_black ? read_bits(size, *one_is_black) : read_shades(size, keep_colour);
    picture.set_resolution(
        {dpi(png_get_x_pixels_per_meter(png_, info_)), dpi(png_get_y_pixels_per_meter(png_, info_))});
    DecodedPage page{as_shown(std::move(picture), orientation()), {}};
    if (first_bad_row_) page.damage = damaged_from_row(*first_bad_row_);
    return page;
  }

 private:
  // Of a file that breaks off, the last piece is lost whole.
  static constexpr std::size_t piece_size = 256;

  static void supply(png_structp png, png_bytep out, std::size_t count) {
    if (!static_cast<PngReader*>(png_get_io_ptr(png))->file_.read(out, count)) png_error(png, "");
  }
  static void give_up(png_structp png, png_const_charp) { png_longjmp(png, 1); }
  static void keep_quiet(png_structp, png_const_charp) {}

  static int dpi(std::uint32_t per_metre) {
    constexpr double inches_per_metre = 39.37;
    return static_cast<int>(std::lround(per_metre / inches_per_metre));
  }

  // libpng leaves a failing call by a long jump, so `calls` must own nothing.
  template <typename Calls>
  void attempt(Calls calls) {
    if (setjmp(png_jmpbuf(png_))) throw ImageFileError(damaged_image);
    calls();
  }

  bool is_interlaced() const { return png_get_interlace_type(png_, info_) != PNG_INTERLACE_NONE; }

  bool try_row(std::uint8_t* out, std::uint8_t* filled) {
    if (setjmp(png_jmpbuf(png_))) return false;
    png_read_row(png_, out, filled);
    return true;
  }

  // False where the file breaks off. What has been read is worth keeping, unless it is an interlaced picture that is
  // still too coarse: its figures would be misread. `filled` is a row of the picture, which gets what such a file has
  // of it so far.
  bool read_row(int y, bool is_last_pass, std::uint8_t* out, std::uint8_t* filled = nullptr) {
    if (try_row(out, filled)) return true;
    if (y == 0 || !is_last_pass) throw ImageFileError(damaged_image);
    first_bad_row_ = y;
    return false;
  }

  std::span<const png_color> palette() const {
    png_colorp colours = nullptr;
    int count = 0;
    if (png_get_color_type(png_, info_) == PNG_COLOR_TYPE_PALETTE) png_get_PLTE(png_, info_, &colours, &count);
    return {colours, static_cast<std::size_t>(count)};
  }

  bool has_grey_palette() const {
    const auto is_grey = [](const png_color& colour) {
      return colour.red == colour.green && colour.red == colour.blue;
    };
    return !palette().empty() && std::ranges::all_of(palette(), is_grey);
  }

  // Whether a set bit is black; nothing unless the picture is of plain black and white.
  std::optional<bool> bilevel_polarity() const {
    if (png_get_bit_depth(png_, info_) != 1 || png_get_valid(png_, info_, PNG_INFO_tRNS)) return std::nullopt;
    if (palette().empty()) return false;
    if (!has_grey_palette() || std::abs(palette().front().red - palette().back().red) != 255) return std::nullopt;
    return palette().back().red == 0;
  }

  CImage read_bits(ImageSize size, bool one_is_black) {
    CImage picture(size, {}, 1);
    int passes = 1;
    attempt([&] {
      passes = png_set_interlace_handling(png_);
      png_read_update_info(png_, info_);
    });
    for (int i = 0; i < passes * size.height; ++i) {
      const int y = i % size.height;
      if (!read_row(y, i / size.height == passes - 1, nullptr, picture.row(y))) break;
    }
    const tagRECT sound{0, 0, size.width, is_interlaced() ? size.height : first_bad_row_.value_or(size.height)};
    if (!one_is_black) picture.InvertRect(&sound);
    return picture;
  }

  std::vector<PngPass> passes() const {
    if (!is_interlaced()) return {PngPass{}};
    std::vector<PngPass> all;
    for (int i = 0; i < PNG_INTERLACE_ADAM7_PASSES; ++i) {
      all.push_back({PNG_PASS_START_COL(i), PNG_PASS_START_ROW(i), PNG_PASS_COL_OFFSET(i), PNG_PASS_ROW_OFFSET(i),
                     i == PNG_INTERLACE_ADAM7_PASSES - 1});
    }
    return all;
  }

  CImage read_shades(ImageSize size, bool keep_colour) {
    const bool wants_colour = keep_colour && !has_grey_palette();
    attempt([&] {
      png_set_expand(png_);
      png_set_strip_16(png_);
      png_read_update_info(png_, info_);
    });
    const int type = png_get_color_type(png_, info_);
    const SampleLayout layout{type & PNG_COLOR_MASK_COLOR ? 3 : 1,
                              type & PNG_COLOR_MASK_ALPHA ? SampleLayout::Alpha::straight : SampleLayout::Alpha::none};
    PictureBuilder picture(size, layout, wants_colour);
    std::vector<std::uint8_t> row(png_get_rowbytes(png_, info_));
    for (const PngPass& pass : passes()) {
      const int count = (size.width - pass.left + pass.column_step - 1) / pass.column_step;
      for (int y = pass.top; y < size.height && count > 0; y += pass.row_step) {
        if (!read_row(y, pass.is_last, row.data())) return std::move(picture).finish();
        picture.put(y, row.data(), count, pass.left, pass.column_step);
        // Also stands for the row below, in case that is missing.
        if (!pass.is_last && y + 1 < size.height) picture.put(y + 1, row.data(), count, pass.left, pass.column_step);
      }
    }
    return std::move(picture).finish();
  }

  int orientation() const {
    png_bytep exif = nullptr;
    png_uint_32 length = 0;
    png_get_eXIf_1(png_, info_, &length, &exif);
    return exif_orientation({exif, length});
  }

  UnpackedPng file_;
  png_structp png_ = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, give_up, keep_quiet);
  png_infop info_ = png_create_info_struct(png_);
  std::optional<int> first_bad_row_;
};

}  // namespace

DecodedPage decode_png(FileBytes bytes, bool keep_colour) { return PngReader(bytes).read(keep_colour); }

}  // namespace zelk
