// Neighbourhood filters. The bilevel ones work in place, and take what lies outside the image for clear pixels.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "host/image/image.h"

namespace zelk {

// Grow or shrink the set pixels by their 4 edge neighbours or by all 8.
void ImgDilatation4(CImage& image);
void ImgDilatation8(CImage& image);
void ImgErosion4(CImage& image);
void ImgErosion8(CImage& image);

// Gives each pixel the value that most of its 3 x 3 neighbourhood has.
void Median(CImage& image);

// Keeps only the set pixels that a square of side `size` can cover.
void open_by_square(CImage& image, int size);

// The level or the upright runs of at least `length` set pixels.
CImage long_runs(const CImage& image, int length);
CImage long_upright_runs(const CImage& image, int length);
// Both.
CImage long_strokes(const CImage& image, int length);

// A pixel's new value by its 3 x 3 neighbourhood: bit 0 is the top left pixel, bit 4 the centre, bit 8 bottom right.
using NeighbourhoodTable = std::array<std::uint8_t, 512>;

// Filters each pixel through the table whose index the 8-bit `selector` holds at that place; the selector is stretched
// over the image. A null or missing table leaves its pixels alone.
void CustomFilt9(CImage& image, const CImage& selector, std::span<const NeighbourhoodTable* const> tables);

// Removes black and white specks, whichever value is black. Larger ones go as `strength` rises from 1 to 3, but never
// the stops and dots of body text.
void despeckle(CImage& image, int strength);

// The greatest or least level of an 8-bit image within `radius` pixels along both axes. An image that is given away is
// filtered in its own memory.
CImage local_maximum(const CImage& grey, int radius);
CImage local_minimum(const CImage& grey, int radius);
CImage local_maximum(CImage&& grey, int radius);
CImage local_minimum(CImage&& grey, int radius);

// Moves each level of an 8-bit image away from the weighted mean of its 3 x 3 neighbourhood by `amount` times their
// difference. -1 gives that mean, and so blurs.
CImage sharpened(const CImage& grey, double amount);

}  // namespace zelk
