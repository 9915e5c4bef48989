// TIFF pages. libtiff unpacks them block by block; a block that fails stays white, and the page is marked as damaged.
#include <algorithm>
#include <cmath>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "host/page/preparation/formats/decoders.h"
#include "host/page/preparation/formats/orientation.h"
#include "host/page/preparation/formats/tiff_handle.h"
#include "host/page/preparation/formats/tiff_samples.h"

namespace zelk {
namespace {

constexpr std::uint64_t max_block_bytes = std::uint64_t{1} << 30;

// Decodes one page. Greys, RGB and palettes go through `TiffSamples`, other colours through
// libtiff's RGBA conversion. On both ways each piece is unpacked inside `attempt`, which gathers
// in `has_pixels_` and `first_bad_row_` what `read` needs afterwards to refuse the page or mark it
// as damaged.
class TiffPageReader {
 public:
  TiffPageReader(FileBytes bytes, int index) : tiff_(bytes) {
    if (!TIFFSetDirectory(tiff_.get(), static_cast<tdir_t>(index))) throw ImageFileError(damaged_image);
    size_ =
        checked_size(tiff_.field<std::uint32_t>(TIFFTAG_IMAGEWIDTH), tiff_.field<std::uint32_t>(TIFFTAG_IMAGELENGTH));
    const auto compression = tiff_.field<std::uint16_t>(TIFFTAG_COMPRESSION);
    // Tested up front so that the message can name the compression. Otherwise every block would
    // fail and the page would merely count as damaged.
    if (!TIFFIsCODECConfigured(compression)) {
      throw ImageFileError("unsupported TIFF compression (" + std::to_string(compression) + ")");
    }
  }

  DecodedPage read(bool keep_colour) {
    CImage picture = TiffSamples::can_read(tiff_) ? read_samples(keep_colour) : read_converted(keep_colour);
    if (!has_pixels_) throw ImageFileError(damaged_image);
    // The tags speak of the stored width and length, so the resolution is set before the picture
    // is turned.
    picture.set_resolution(resolution());
    DecodedPage page{as_shown(std::move(picture), tiff_.field<std::uint16_t>(TIFFTAG_ORIENTATION)), {}};
    if (first_bad_row_) page.damage = damaged_from_row(*first_bad_row_);
    return page;
  }

 private:
  bool is_tiled() const { return TIFFIsTiled(tiff_.get()); }

  // Of a tile or a strip.
  ImageSize block_size() const {
    const auto side = [&](std::uint32_t tag, std::uint32_t most) {
      // The lower limit keeps the loops over blocks from stepping by 0. The upper one tames a
      // missing ROWSPERSTRIP, for which libtiff answers 0xFFFFFFFF, meaning a single strip: it
      // becomes the height of the page.
      return static_cast<int>(std::clamp(tiff_.field<std::uint32_t>(tag), 1u, most));
    };
    if (is_tiled()) return {side(TIFFTAG_TILEWIDTH, size_.width), side(TIFFTAG_TILELENGTH, size_.height)};
    return {size_.width, side(TIFFTAG_ROWSPERSTRIP, size_.height)};
  }

  static void check_block(std::uint64_t bytes, int planes) {
    // libtiff answers 0 when it cannot work out a size, for example because it overflows.
    if (bytes == 0) throw ImageFileError(damaged_image);
    // The limit is for all planes together, and dividing it avoids an overflow that multiplying
    // could bring. With 3 planes a block may have 357913941 bytes.
    if (bytes > max_block_bytes / planes) throw ImageFileError("TIFF strip or tile too large");
  }

  // Answers whether `unpack` gave pixels. These may be wrong all the same: the fax decoder makes do with what it finds.
  template <typename Unpack>
  bool attempt(int y, Unpack unpack) {
    const std::int64_t faults_before = tiff_.faults();
    const bool unpacked = unpack();
    has_pixels_ |= unpacked;
    // A rise in faults counts even if `unpack` reports success. The callers go from top to bottom,
    // so the first row noted is the highest one, and a second pass over the page does not change
    // it.
    if (!first_bad_row_ && (!unpacked || tiff_.faults() > faults_before)) first_bad_row_ = y;
    return unpacked;
  }

  // Calls `visit(x, y, pixel count, row)` for each row of each sound tile or strip.
  template <typename Visit>
  void for_each_row(int planes, Visit visit) {
    TIFF* const tiff = tiff_.get();
    if (!is_tiled() && planes == 1) return for_each_scanline(visit);
    const ImageSize block = block_size();
    const std::uint64_t block_bytes = is_tiled() ? TIFFTileSize64(tiff) : TIFFStripSize64(tiff);
    const std::uint64_t row_bytes = is_tiled() ? TIFFTileRowSize64(tiff) : TIFFScanlineSize64(tiff);
    check_block(block_bytes, planes);
    std::vector<std::uint8_t> buffer(planes * block_bytes);
    // Planes lie one after the other in the buffer, plane 2 starting at 2 * block_bytes. If one
    // plane fails the whole block is dropped, as its pixels would lack a colour.
    const auto unpack = [&](int x, int y) {
      for (std::uint16_t plane = 0; plane < planes; ++plane) {
        std::uint8_t* const out = buffer.data() + plane * block_bytes;
        const tmsize_t got = is_tiled() ? TIFFReadTile(tiff, out, x, y, 0, plane)
                                        : TIFFReadEncodedStrip(tiff, TIFFComputeStrip(tiff, y, plane), out, -1);
        if (got < 0) return false;
      }
      return true;
    };
    std::vector<const std::uint8_t*> row(planes);
    for (int top = 0; top < size_.height; top += block.height) {
      for (int left = 0; left < size_.width; left += block.width) {
        if (!attempt(top, [&] { return unpack(left, top); })) continue;
        // Tiles at the right and lower edges reach beyond the page. With tiles of 256 on a page
        // 1000 wide, the last starts at 768 and only 232 of its pixels are visited. Rows are still
        // `row_bytes` apart, whatever `block_size` has clamped.
        for (int y = top; y < std::min(top + block.height, size_.height); ++y) {
          for (int plane = 0; plane < planes; ++plane)
            row[plane] = &buffer[plane * block_bytes + (y - top) * row_bytes];
          visit(left, y, std::min(block.width, size_.width - left), row);
        }
      }
    }
  }

  // A page is often a single strip. Taken row by row it needs no room, and is kept as far as it is sound.
  template <typename Visit>
  void for_each_scanline(Visit visit) {
    const std::uint64_t row_bytes = TIFFScanlineSize64(tiff_.get());
    check_block(row_bytes, 1);
    std::vector<std::uint8_t> buffer(row_bytes);
    const std::uint8_t* const row[] = {buffer.data()};
    const int strip_height = block_size().height;
    for (int top = 0; top < size_.height; top += strip_height) {
      for (int y = top; y < std::min(top + strip_height, size_.height); ++y) {
        // Strips are compressed independently, so a failure costs only the rest of its strip. With
        // 100 rows to a strip, a failure at row 130 loses rows 130 to 199, and reading resumes at
        // 200.
        if (!attempt(y, [&] { return TIFFReadScanline(tiff_.get(), buffer.data(), y, 0) >= 0; })) break;
        visit(0, y, size_.width, row);
      }
    }
  }

  CImage read_bits(bool zero_is_black) {
    CImage picture(size_, {}, 1);
    for_each_row(1, [&](int x, int y, int count, TiffSamples::Row row) {
      CImage bits;
      // Wraps the row as a picture one pixel high without copying it. The const_cast is needed for
      // `Attach`; the row itself is only read, as the inversion below works on `picture`.
      bits.Attach({const_cast<std::uint8_t*>(row[0]), {count, 1}, (count + 7) / 8, 1, {}});
      picture.paste(x, y, bits, bits.bounds());
      const tagRECT place = bits.bounds().moved(x, y);
      // One-bit pictures hold 1 for black, so samples with 0 for black are inverted. Doing this
      // row by row leaves blocks that failed at 0, which is white; inverting the finished picture
      // would turn them black.
      if (zero_is_black) picture.InvertRect(&place);
    });
    return picture;
  }

  CImage read_samples(bool keep_colour) {
    TiffSamples samples(tiff_);
    if (samples.is_bilevel()) return read_bits(samples.zero_is_black());
    // White depends on the whole page, so the page is unpacked twice: no row can be scaled before
    // the last one has been seen.
    if (samples.needs_white()) {
      for_each_row(samples.planes(),
                   [&](int, int, int count, TiffSamples::Row row) { samples.find_white(row, count); });
    }
    PictureBuilder picture(size_, samples.layout(), keep_colour);
    std::vector<std::uint8_t> bytes(size_.width * samples.layout().samples());
    for_each_row(samples.planes(), [&](int x, int y, int count, TiffSamples::Row row) {
      samples.to_bytes(row, count, bytes.data());
      picture.put(y, bytes.data(), count, x);
    });
    return std::move(picture).finish();
  }

  // YCbCr, CMYK, Lab and the like, which libtiff converts itself.
  CImage read_converted(bool keep_colour) {
    char reason[1024] = {};
    TIFFRGBAImage converter;
    // With `stop` set, the conversion gives up at the first error instead of carrying on, so that
    // `attempt` hears of it.
    if (!TIFFRGBAImageOK(tiff_.get(), reason) || !TIFFRGBAImageBegin(&converter, tiff_.get(), /*stop=*/1, reason)) {
      throw ImageFileError("unsupported kind of TIFF colours");
    }
    const std::unique_ptr<TIFFRGBAImage, void (*)(TIFFRGBAImage*)> closer(&converter, TIFFRGBAImageEnd);
    // Asks for the rows as they are stored. `read` applies the orientation tag itself, and libtiff
    // must not do so as well.
    converter.req_orientation = converter.orientation;

    PictureBuilder picture(size_, {3, SampleLayout::Alpha::premultiplied}, keep_colour);
    const int band_height = block_size().height;
    std::vector<std::uint32_t> band(std::size_t{1} * size_.width * band_height);
    std::vector<std::uint8_t> bytes(4 * size_.width);
    for (int top = 0; top < size_.height; top += band_height) {
      const int rows = std::min(band_height, size_.height - top);
      converter.row_offset = top;
      // Each call converts one band as high as a strip or tile, so a failure leaves only that band
      // white.
      if (!attempt(top, [&] { return TIFFRGBAImageGet(&converter, band.data(), size_.width, rows) != 0; })) continue;
      for (int y = 0; y < rows; ++y) {
        const std::uint32_t* const pixels = &band[std::size_t{1} * y * size_.width];
        // libtiff packs red into the lowest byte and opacity into the highest: 0xFF332211 becomes
        // 0x11, 0x22, 0x33, 0xFF on any processor.
        for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<std::uint8_t>(pixels[i / 4] >> i % 4 * 8);
        picture.put(top + y, bytes.data(), size_.width);
      }
    }
    return std::move(picture).finish();
  }

  Resolution resolution() const {
    constexpr double centimetres_per_inch = 2.54;
    constexpr double absurd_dpi = 1e6;
    const bool is_metric = tiff_.field<std::uint16_t>(TIFFTAG_RESOLUTIONUNIT) == RESUNIT_CENTIMETER;
    const auto dpi = [&](std::uint32_t tag) {
      const double value = tiff_.field<float>(tag) * (is_metric ? centimetres_per_inch : 1);
      // Not-a-number fails both comparisons and gives 0, and the upper limit keeps the result
      // within an int. 118.11 dots per centimetre become 300 dpi.
      return value > 0 && value < absurd_dpi ? static_cast<int>(std::lround(value)) : 0;
    };
    const Resolution tagged{dpi(TIFFTAG_XRESOLUTION), dpi(TIFFTAG_YRESOLUTION)};
    // An axis without a usable value borrows that of the other. Both stay 0 if neither has one.
    return {tagged.x ? tagged.x : tagged.y, tagged.y ? tagged.y : tagged.x};
  }

  TiffHandle tiff_;
  ImageSize size_;
  bool has_pixels_ = false;
  std::optional<int> first_bad_row_;
};

}  // namespace

int count_tiff_pages(FileBytes bytes) {
  const TiffHandle tiff(bytes);
  // libtiff walks the chain of directories here and stops where it is broken.
  const int linked = static_cast<int>(TIFFNumberOfDirectories(tiff.get()));
  // Pages behind a break cannot be counted, so a fault adds one page for them: 3 linked pages and
  // a fault give 4. If libtiff cannot reach that last index, `decode_tiff` throws for it, and the
  // loss does not pass unnoticed.
  return linked + (tiff.faults() > 0);
}

DecodedPage decode_tiff(FileBytes bytes, int index, bool keep_colour) {
  return TiffPageReader(bytes, index).read(keep_colour);
}

}  // namespace zelk
