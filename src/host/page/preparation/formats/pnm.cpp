// PBM, PGM and PPM files, as text or raw, and PAM files. Leptonica refuses all but a few values for white.
#include <algorithm>
#include <charconv>
#include <optional>
#include <string_view>
#include <vector>

#include "host/page/preparation/formats/decoders.h"

namespace zelk {
namespace {

// Reads the header and then the rows in one pass, with `unread_` as the only position. Bytes are
// consumed through `take`, which throws when too few are left, so the other methods need no test
// of their own for the end of the file. The reader holds a view, so the bytes must outlive it.
class PnmReader {
 public:
  explicit PnmReader(FileBytes bytes) : unread_(reinterpret_cast<const char*>(bytes.data()), bytes.size()) {}

  DecodedPage read(bool keep_colour) {
    const std::string_view magic = take(2);
    const auto is_one_of = [&](std::string_view digits) { return digits.find(magic[1]) != digits.npos; };
    is_text_ = is_one_of("123");
    const bool is_bitmap = is_one_of("14");
    if (magic == "P7") {
      read_named_fields();
    } else {
      width_ = number();
      height_ = number();
      white_ = is_bitmap ? 1 : number();
      samples_ = is_one_of("36") ? 3 : 1;
    }
    // Exactly one byte parts the header from the pixels. Skipping all blanks here would swallow
    // raw samples that happen to equal a blank, such as 10 or 32.
    take(1);
    const ImageSize size = checked_size(width_, height_);
    // Fields missing from a PAM header are still 0 here and fail this test. It also keeps samples
    // within two bytes and `read_shades` from dividing by 0.
    if (white_ < 1 || white_ > 0xFFFF || samples_ < 1 || samples_ > 4) throw ImageFileError(damaged_image);
    DecodedPage page{is_bitmap ? read_bits(size) : read_shades(size, keep_colour), {}};
    if (first_bad_row_) page.damage = damaged_from_row(*first_bad_row_);
    return page;
  }

 private:
  static constexpr std::string_view blanks = " \t\n\v\f\r";

  std::string_view take(std::size_t count) {
    if (count > unread_.size()) throw ImageFileError(damaged_image);
    const std::string_view taken = unread_.substr(0, count);
    unread_.remove_prefix(count);
    return taken;
  }

  void skip_blanks_and_comments() {
    // With only blanks left the search yields npos, which is more than any remaining size, so
    // `take` throws. Once it returns, `front` has a character to look at.
    take(unread_.find_first_not_of(blanks));
    while (unread_.front() == '#') {
      take(unread_.find_first_of("\n\r"));
      take(unread_.find_first_not_of(blanks));
    }
  }

  int number() {
    skip_blanks_and_comments();
    int value = 0;
    const auto [end, error] = std::from_chars(unread_.data(), unread_.data() + unread_.size(), value);
    // from_chars accepts a minus sign, hence the second test. A number too large for an int is
    // reported as an error.
    if (error != std::errc() || value < 0) throw ImageFileError(damaged_image);
    take(end - unread_.data());
    return value;
  }

  void read_named_fields() {
    for (std::string_view name; name != "ENDHDR";) {
      skip_blanks_and_comments();
      // Unknown fields need no case of their own: "TUPLTYPE RGB" is taken as two names that match
      // nothing.
      name = take(unread_.find_first_of(blanks));
      if (name == "WIDTH") width_ = number();
      if (name == "HEIGHT") height_ = number();
      if (name == "DEPTH") samples_ = number();
      if (name == "MAXVAL") white_ = number();
    }
  }

  // Where the file breaks off, the rows above are worth reading.
  template <typename ReadRow>
  void read_rows(int height, ReadRow read_row) {
    for (int y = 0; y < height && !first_bad_row_; ++y) {
      try {
        read_row(y);
      } catch (const ImageFileError&) {
        // Without a first row there is nothing to show, so the error goes on to the caller. If row
        // 40 of 100 fails, rows 0 to 39 are kept and the loop ends.
        if (y == 0) throw;
        first_bad_row_ = y;
      }
    }
  }

  CImage read_bits(ImageSize size) {
    CImage picture(size, {0, 0}, 1);
    read_rows(size.height, [&](int y) {
      if (is_text_) {
        for (int x = 0; x < size.width; ++x) {
          // Digits of a text bitmap may stand without blanks between them: 0110 is four pixels,
          // which `number` would take for one.
          skip_blanks_and_comments();
          picture.SetPixel(x, y, take(1) == "1");
        }
      } else {
        std::ranges::copy(take((size.width + 7) / 8), picture.row(y));
        fill_bits(picture.row(y), size.width, 8 * picture.bytes_per_line(), false);
      }
    });
    return picture;
  }

  int sample() {
    if (is_text_) return number();
    int value = 0;
    // High byte first: 0x01 0x2C gives 300. The loop variable is unsigned, so that bytes above 127
    // do not turn negative.
    for (const std::uint8_t byte : take(white_ > 255 ? 2 : 1)) value = value << 8 | byte;
    return value;
  }

  CImage read_shades(ImageSize size, bool keep_colour) {
    const SampleLayout layout{samples_ >= 3 ? 3 : 1,
                              samples_ % 2 == 0 ? SampleLayout::Alpha::straight : SampleLayout::Alpha::none};
    PictureBuilder picture(size, layout, keep_colour);
    std::vector<std::uint8_t> row(size.width * samples_);
    read_rows(size.height, [&](int y) {
      if (white_ == 255 && !is_text_) {
        std::ranges::copy(take(row.size()), row.begin());
      } else {
        // Samples above white are cut to it, or the level would not fit a byte. Half of white is
        // added for rounding: 50 of 100 gives (12750 + 50) / 100 = 128.
        for (std::uint8_t& level : row) level = (std::min(sample(), white_) * 255 + white_ / 2) / white_;
      }
      picture.put(y, row.data(), size.width);
    });
    return std::move(picture).finish();
  }

  std::string_view unread_;
  bool is_text_ = false;
  int width_ = 0;
  int height_ = 0;
  int samples_ = 0;
  int white_ = 0;
  std::optional<int> first_bad_row_;
};

}  // namespace

DecodedPage decode_pnm(FileBytes bytes, bool keep_colour) { return PnmReader(bytes).read(keep_colour); }

}  // namespace zelk
