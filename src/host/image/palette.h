// Reduces colours to a palette, by median cut and without dithering. Colours that fit into the palette are kept
// exactly. The darkest entry comes first and the others follow by how many pixels they have; unused entries are black.
#pragma once

#include <cstdint>
#include <span>

#include "host/image/image.h"

namespace zelk {

// An 8-bit image with a palette. Empty for an empty source.
CImage ImgTransformPalette(const CImage& source);

// The same for the pixels inside `areas` of a 24-bit image, which alone choose the palette; the others get index 0.
// Empty for a source of another depth.
CImage ImgConvertRegionPalette(const CImage& source, std::span<const tagRECT> areas);

// The colour of one object on a page.
struct objcolor {
  std::int32_t red = 0;
  std::int32_t green = 0;
  std::int32_t blue = 0;
  std::uint32_t count = 0;  // pixels
  std::int32_t flag = 0;    // 1 for a coloured object, 0 for a black one
  std::int32_t index = 0;   // into a palette
};

// A palette of at most `max_colours` entries for the objects, each of which is given its index.
Palette ConvertPaletteFromColorObject(std::span<objcolor> objects, int max_colours = 256);

}  // namespace zelk
