// Files, encoded bytes and bare pixels as sources of pages.
#include <algorithm>

#include "host/page/page_loader.h"
#include "host/page/preparation/image_file.h"
#include "reader/page_source.h"
#include "reader/pdf_pages.h"

namespace zelk::reader {
namespace {

class EncodedPages : public PageSource {
 public:
  // The try block also covers the making of file_, so a file that cannot be opened reaches the
  // library's caller as Error.
  template <class PathOrBytes>
  explicit EncodedPages(const PathOrBytes& input) try : file_(input) {
  } catch (const ImageFileError& error) {
    throw Error(error.what());
  }

  int page_count() const override { return file_.page_count(); }

  LoadedPage load(int index, const PreparationOptions& preparation) const override try {
    // In any case with its colours, which tell a stamp from the text below it.
    DecodedPage decoded = file_.decode_page(index, /*keep_colour=*/true);
    LoadedPage loaded = load_picture(std::move(decoded.image), preparation);
    // load_picture sees only the picture, so what the decoder said of damage is added afterwards.
    loaded.damage = std::move(decoded.damage);
    return loaded;
  } catch (const ImageFileError& error) {
    throw Error(error.what());
  }

 private:
  ImageFile file_;
};

int bits_per_pixel(Pixels::Format format) {
  if (format == Pixels::Format::bilevel) return 1;
  return format == Pixels::Format::grey ? 8 : 24;
}

// Checks the caller's description against the bytes given before any row is read, and throws Error
// if they do not fit.
CImage copy_of(const Pixels& pixels) {
  if (pixels.width <= 0 || pixels.height <= 0) throw Error("empty image");
  if (std::max(pixels.width, pixels.height) > max_image_side) throw Error("image too large");
  const int depth = bits_per_pixel(pixels.format);
  const int row_bits = pixels.width * depth;
  // Rounded up to whole bytes: a bilevel row of 10 pixels takes 2.
  const std::size_t row_bytes = (row_bits + 7) / 8;
  const std::size_t stride = pixels.bytes_per_row == 0 ? row_bytes : pixels.bytes_per_row;
  const std::size_t given = pixels.bytes.size();
  // The last row may lack its padding: 3 rows of 10 bytes, 12 apart, need 34 bytes, and (34 - 10)
  // / 12 gives the 2 further rows. Dividing avoids a product that a huge stride could overflow,
  // and the earlier tests keep the subtraction from wrapping and the divisor from being 0.
  if (stride < row_bytes || given < row_bytes || (given - row_bytes) / stride < pixels.height - 1u) {
    throw Error("too few bytes for the image's size");
  }

  constexpr Resolution unknown{0, 0};
  CImage picture({pixels.width, pixels.height}, unknown, depth);
  // Unused low bits in a row's last byte, cleared below lest they carry stray black pixels. For 10
  // bilevel pixels it is 6, and the mask keeps the top two bits; for grey and rgb it is 0, and the
  // byte stays whole.
  const int spare_bits = -row_bits & 7;
  for (int y = 0; y < pixels.height; ++y) {
    std::ranges::copy(pixels.bytes.subspan(y * stride, row_bytes), picture.row(y));
    picture.row(y)[row_bytes - 1] &= 0xFF << spare_bits;
  }
  return picture;
}

class SinglePicture : public PageSource {
 public:
  explicit SinglePicture(CImage picture) : picture_(std::move(picture)) {}

  int page_count() const override { return 1; }
  LoadedPage load(int, const PreparationOptions& preparation) const override {
    // Passes a copy, so picture_ remains for the next load.
    return load_picture(picture_, preparation);
  }

 private:
  CImage picture_;
};

}  // namespace

LoadedPage load_picture(CImage picture, const PreparationOptions& preparation) {
  PreparedPage prepared = prepare_page(std::move(picture), preparation);
  // This and `receipt` are read before `prepared` is moved from in the return.
  const int input_dpi = prepared.input_resolution.x;
  const bool receipt = prepared.receipt;
  return {make_page(std::move(prepared)), input_dpi, receipt};
}

// Copies of an Image share one source, which is const.
Image::Image(std::shared_ptr<const PageSource> source, std::string name)
    : source_(std::move(source)), name_(std::move(name)) {}

Image Image::from_file(const std::string& path) {
  if (is_pdf_file(path)) return {pdf_pages(open_pdf_file(path)), path};
  return {std::make_shared<EncodedPages>(path), path};
}

Image Image::from_bytes(std::span<const std::uint8_t> bytes, std::string name) {
  if (is_pdf_file(bytes)) return {pdf_pages(open_pdf_file(bytes)), std::move(name)};
  return {std::make_shared<EncodedPages>(bytes), std::move(name)};
}

// The pixels are copied before this returns, so the caller's buffer need not outlive the call.
Image Image::from_pixels(const Pixels& pixels) { return {std::make_shared<SinglePicture>(copy_of(pixels)), {}}; }

int Image::page_count() const { return source_->page_count(); }

}  // namespace zelk::reader
