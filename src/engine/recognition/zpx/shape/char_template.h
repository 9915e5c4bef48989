// A character reduced to at most 144 pixels, and the distance between two such templates.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/recognition/zpx/shape/bitmap.h"

namespace zelk {

struct ZpxTemplateSize {
  static constexpr int max_pixels = 144;

  int width = 12;
  int height = 12;

  int pixel_count() const { return width * height; }
  int byte_count() const { return (pixel_count() + 7) / 8; }
  bool operator==(const ZpxTemplateSize&) const = default;
};

// At 12 by 12 each word is a block of 4 by 4 pixels, a nibble for each row; other sizes are packed row by row.
// The highest bit of a byte is its first pixel.
struct ZpxTemplateBits {
  static constexpr int word_count = 9;

  std::array<std::uint8_t, 2 * word_count> bytes{};

  std::uint16_t word(int index) const { return bytes[2 * index] << 8 | bytes[2 * index + 1]; }
  bool operator==(const ZpxTemplateBits&) const = default;
};

// The bitmap has the template's size.
ZpxTemplateBits zpx_pack_template(const ZPX_BITMAP& bitmap);
ZPX_BITMAP zpx_unpack_template(const ZpxTemplateBits& bits, ZpxTemplateSize size = {});

// The pixels that differ, plus the pairs of them that are neighbours in a block: a blot counts more than a ragged edge.
int zpx_template_distance(const ZpxTemplateBits& a, const ZpxTemplateBits& b);

// The distances from one template to many, which are stored word by word to suit the vector unit.
class ZpxTemplateBank {
 public:
  void add(const ZpxTemplateBits& bits);
  // In the order of adding. The answer is valid until the next call.
  std::span<const std::uint16_t> distances_from(const ZpxTemplateBits& bits);

 private:
  std::array<std::vector<std::uint16_t>, ZpxTemplateBits::word_count> words_;
  std::vector<std::uint16_t> distances_;
};

struct ZPX_TEMPLATE {
  ZPX_BITMAP pixels;
  ZpxTemplateBits bits;
  int aspect_code = 0;  // 128 for a square character, at most 255
  int slant = 0;
  bool is_small = false;

  int aspect_class() const { return aspect_code / 16; }
};

struct ZpxResolution {
  int x = 0;
  int y = 0;

  // A height as it would be with square pixels.
  int scaled_height(int height) const { return x == y ? height : (height * x + y / 2) / y; }
  bool operator==(const ZpxResolution&) const = default;
};

struct ZpxTemplateSetup {
  ZpxTemplateSize size{};
  ZpxResolution resolution{};
  bool unslant_narrow = false;
};

// Nothing for a shape that is too thin or too flat to be a character.
std::optional<int> zpx_template_aspect(int width, int scaled_height);
std::optional<ZPX_TEMPLATE> zpx_build_template(const ZPX_BITMAP& bitmap, const ZpxTemplateSetup& setup = {});
// Nothing unless the character is heavy enough to be thinned.
std::optional<ZPX_TEMPLATE> zpx_build_eroded_template(const ZPX_BITMAP& bitmap, const ZpxTemplateSetup& setup = {});
std::optional<ZPX_BITMAP> zpx_erode_heavy_char(const ZPX_BITMAP& bitmap);

// Width + height - 2 for an upright shape, and more when it leans to the right.
int zpx_template_slant(const ZPX_BITMAP& bitmap);

}  // namespace zelk
