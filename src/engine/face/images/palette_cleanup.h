// Makes the palette of an 8-bit image short and clean. Its unused entries repeat the last one.
#pragma once

#include "host/image/image.h"
#include "host/image/image_ops.h"

namespace zelk {

// Keeps the entries that the histogram counts, in their order. A pixel of another value takes the nearest of them.
void compact_palette_by_histogram(CImage& image, const PixelCounts& histogram);

// Merges the closest colours until the indices 254 and 255 are free. Nothing without a palette.
void reduce_full_palette(CImage& image);

// Merges entries that are all but equal; if there are any, what is nearly black or white becomes so. Nothing without a
// palette, or with a full one.
void merge_duplicate_entries(CImage& image);

}  // namespace zelk
