/*
 * Turns stored TIFF samples into bytes of grey or colour, with or without opacity. The constructor
 * settles from the tags what a sample means and what the result looks like, and refuses what it
 * cannot interpret. After that `value` fetches single samples as numbers, whatever their depth,
 * and `to_bytes` scales them by `white_` or looks them up in the palette. If `needs_white` holds,
 * `find_white` must have seen all rows before the first call of `to_bytes`.
 */
#include "host/page/preparation/formats/tiff_samples.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <string>

#include "host/page/preparation/image_file.h"

namespace zelk {
namespace {

// Fax software often leaves the tag out.
int photometric_of(const TiffHandle& tiff) {
  const bool is_bilevel = tiff.field<std::uint16_t>(TIFFTAG_BITSPERSAMPLE) == 1;
  const bool has_colours = tiff.field<std::uint16_t>(TIFFTAG_SAMPLESPERPIXEL) >= 3;
  const std::uint16_t shades = is_bilevel ? PHOTOMETRIC_MINISWHITE : PHOTOMETRIC_MINISBLACK;
  // The second argument stands only where the tag is missing. Three samples of one bit are then
  // taken for RGB, as colours go before depth.
  return tiff.field<std::uint16_t>(TIFFTAG_PHOTOMETRIC, has_colours ? PHOTOMETRIC_RGB : shades);
}

// Like libtiff, this takes an unexplained fourth sample beside three colours for their opacity.
SampleLayout::Alpha alpha_of(const TiffHandle& tiff, int colours) {
  std::uint16_t count = 0;
  const std::uint16_t* kinds = nullptr;
  TIFFGetFieldDefaulted(tiff.get(), TIFFTAG_EXTRASAMPLES, &count, &kinds);
  // Only the first extra sample is looked at, and a missing list counts as unspecified. For a grey
  // page that means no opacity, and `to_bytes` passes over the sample.
  const int kind = count > 0 ? kinds[0] : EXTRASAMPLE_UNSPECIFIED;
  if (kind == EXTRASAMPLE_UNASSALPHA) return SampleLayout::Alpha::straight;
  return kind == EXTRASAMPLE_ASSOCALPHA || colours == 3 ? SampleLayout::Alpha::premultiplied
                                                        : SampleLayout::Alpha::none;
}

// libtiff has put whole bytes into the processor's order. Other depths are packed from the high bit down.
std::uint64_t stored_bits(const std::uint8_t* row, std::size_t index, int bits) {
  std::uint64_t value = 0;
  if (bits % 8 == 0) {
    const int bytes = bits / 8;
    for (int i = 0; i < bytes; ++i) {
      // Builds the number from its highest byte down. On a little-endian processor the bytes 0x34
      // 0x12 are read backwards and give 0x1234.
      value = value << 8 | row[index * bytes + (std::endian::native == std::endian::big ? i : bytes - 1 - i)];
    }
    return value;
  }
  const std::size_t end = (index + 1) * bits;
  for (std::size_t byte = index * bits / 8; 8 * byte < end; ++byte) value = value << 8 | row[byte];
  // Drops the bits behind the sample, then those before it. For 12-bit samples in AB CD EF, index
  // 0 ends at bit 12: ABCD is shifted by 4 to ABC. Index 1 ends at bit 24: CDEF needs no shift and
  // is masked to DEF. Depths here are below 32, so the collected bytes fit 64 bits.
  return value >> (-end & 7) & ((std::uint64_t{1} << bits) - 1);
}

// Of a positive number.
double float_value(std::uint64_t stored, int bits) {
  if (bits == 64) return std::bit_cast<double>(stored);
  if (bits == 32) return std::bit_cast<float>(static_cast<std::uint32_t>(stored));
  constexpr int fraction_bits = 10;
  constexpr int exponent_bias = 15;
  // Half precision, which is taken apart by hand: 0x3E00 has exponent 15 and fraction 512, which
  // gives 1.5. A set sign bit would be taken for part of the exponent, so `value` sorts those
  // samples out first.
  const auto fraction = static_cast<double>(stored % (1 << fraction_bits));
  return std::ldexp(1 + fraction / (1 << fraction_bits), static_cast<int>(stored >> fraction_bits) - exponent_bias);
}

std::uint8_t level_of(double value, double full) {
  // Cuts the range into 256 equal steps, with `full` itself held at 255. 8-bit levels stay as they
  // are, and 0x1234 of 0xFFFF gives 18, its high byte.
  return static_cast<std::uint8_t>(std::min(256 * (value / full), 255.0));
}

}  // namespace

bool TiffSamples::can_read(const TiffHandle& tiff) {
  // The kinds up to the palette are numbered 0 to 3: the two sorts of grey, RGB and palette.
  // Old-style JPEG is left to libtiff's own conversion whatever its kind.
  return photometric_of(tiff) <= PHOTOMETRIC_PALETTE &&
         tiff.field<std::uint16_t>(TIFFTAG_COMPRESSION) != COMPRESSION_OJPEG;
}

TiffSamples::TiffSamples(const TiffHandle& tiff)
    : bits_(tiff.field<std::uint16_t>(TIFFTAG_BITSPERSAMPLE)),
      stored_samples_(tiff.field<std::uint16_t>(TIFFTAG_SAMPLESPERPIXEL)),
      format_(tiff.field<std::uint16_t>(TIFFTAG_SAMPLEFORMAT)),
      is_planar_(stored_samples_ > 1 && tiff.field<std::uint16_t>(TIFFTAG_PLANARCONFIG) == PLANARCONFIG_SEPARATE),
      is_negative_(photometric_of(tiff) == PHOTOMETRIC_MINISWHITE) {
  const bool is_complex = format_ == SAMPLEFORMAT_COMPLEXINT || format_ == SAMPLEFORMAT_COMPLEXIEEEFP;
  const bool is_known_depth = bits_ == 64 || (is_float() ? bits_ == 16 || bits_ == 32 : bits_ >= 1 && bits_ <= 32);
  if (is_complex || !is_known_depth) {
    throw ImageFileError("unsupported kind of " + std::to_string(bits_) + "-bit TIFF samples");
  }
  // 255 for 8 bits. For floating point it stays 1, so opacity runs from 0 to 1.
  if (!is_float()) opaque_ = std::ldexp(1, bits_) - 1;
  // Otherwise `white_` starts at 1 and `find_white` can only raise it. A floating-point page whose
  // largest sample is 0.6 is therefore not brightened, and `level_of` never divides by 0.
  if (!needs_white()) white_ = opaque_;

  if (photometric_of(tiff) == PHOTOMETRIC_PALETTE) {
    read_palette(tiff);
    return;
  }
  layout_.colours = photometric_of(tiff) == PHOTOMETRIC_RGB ? 3 : 1;
  // With fewer samples than colours, `value` would read into the next pixel or past the row.
  if (stored_samples_ < layout_.colours) throw ImageFileError(damaged_image);
  if (stored_samples_ > layout_.colours) layout_.alpha = alpha_of(tiff, layout_.colours);
}

void TiffSamples::read_palette(const TiffHandle& tiff) {
  const std::uint16_t *reds = nullptr, *greens = nullptr, *blues = nullptr;
  if (bits_ > 16 || is_float() || is_planar_) throw ImageFileError("unsupported kind of TIFF palette");
  if (!TIFFGetField(tiff.get(), TIFFTAG_COLORMAP, &reds, &greens, &blues)) throw ImageFileError(damaged_image);
  const int count = 1 << bits_;
  // Some writers fill in bytes where 16-bit levels belong.
  int shift = 0;
  for (int i = 0; i < count; ++i) {
    // A single level above 255 shows that the map has 16 bits, so the whole map is looked through
    // before any entry is converted. 0xFFFF then becomes 255, while in a map of bytes 200 stays
    // 200.
    if ((reds[i] | greens[i] | blues[i]) > 255) shift = 8;
  }
  for (int i = 0; i < count; ++i) {
    palette_.push_back(RGB8::from_packed(reds[i] >> shift | greens[i] >> shift << 8 | blues[i] >> shift << 16));
    // One entry that is not grey makes it a colour page.
    if (palette_[i].red != palette_[i].green || palette_[i].red != palette_[i].blue) layout_.colours = 3;
  }
}

bool TiffSamples::is_bilevel() const {
  if (bits_ != 1 || stored_samples_ != 1) return false;
  // A palette of two greys qualifies only if they are full black and full white. Others go through
  // `to_bytes`, which keeps their shades.
  return palette_.empty() || (layout_.colours == 1 && std::abs(palette_[0].red - palette_[1].red) == 255);
}

// Floating-point samples that are negative or not finite count as 0. Integers are taken for unsigned whatever the file
// says: no page is darker than black, and some writers mislabel them.
double TiffSamples::value(Row row, int x, int sample) const {
  // With separate planes the sample number picks the plane. Otherwise samples lie side by side:
  // sample 2 of pixel 10, with 4 to a pixel, has index 42.
  const std::uint64_t stored = is_planar_ ? stored_bits(row[sample], x, bits_)
                                          : stored_bits(row[0], std::size_t{1} * x * stored_samples_ + sample, bits_);
  if (is_float() && stored >> (bits_ - 1) != 0) return 0;
  const double number = is_float() ? float_value(stored, bits_) : static_cast<double>(stored);
  return std::isfinite(number) ? number : 0;
}

void TiffSamples::find_white(Row row, int count) {
  for (int x = 0; x < count; ++x) {
    // Opacity is left out, as it has a scale of its own in `opaque_`.
    for (int colour = 0; colour < layout_.colours; ++colour) white_ = std::max(white_, value(row, x, colour));
  }
}

void TiffSamples::to_bytes(Row row, int count, std::uint8_t* out) const {
  const bool is_plain = bits_ == 8 && !is_planar_ && !is_negative_ && palette_.empty();
  // The stored bytes already have the wanted form only if no extra samples have to be dropped.
  if (is_plain && stored_samples_ == layout_.samples()) return void(std::memcpy(out, row[0], count * stored_samples_));

  for (int x = 0; x < count; ++x) {
    if (!palette_.empty()) {
      // The index cannot leave the palette, which has an entry for each value of `bits_` bits.
      const RGB8 colour = palette_[static_cast<std::size_t>(value(row, x, 0))];
      const std::uint8_t levels[] = {colour.red, colour.green, colour.blue};
      out = std::copy_n(levels, layout_.colours, out);
      continue;
    }
    for (int colour = 0; colour < layout_.colours; ++colour) {
      const std::uint8_t level = level_of(value(row, x, colour), white_);
      *out++ = is_negative_ ? 255 - level : level;
    }
    // Opacity is not inverted with the colours, even where 0 means white. Any samples after it are
    // ignored.
    if (layout_.alpha != SampleLayout::Alpha::none) *out++ = level_of(value(row, x, layout_.colours), opaque_);
  }
}

}  // namespace zelk
