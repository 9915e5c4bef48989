// Keeps the tracer to the part of an image that belongs to one region, or that the page's zones allow.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/geometry/region/polygon_scan.h"
#include "host/image/pixels.h"

namespace zelk {

// Fill those of the pixels left..right - 1 of row y that lie outside the polygon. `row` addresses column 0 of a 1-bit
// row, or column `left` of an 8-bit one.
void make_marginsb(POLY_VECT_RUN_IT& polygon, std::uint8_t* row, bool fill, int left, int right, int y);
void make_margins(POLY_VECT_RUN_IT& polygon, std::uint8_t* row, std::uint8_t fill, int left, int right, int y);

// ORs an area of one 1-bit image into the same area of another; clipped to both.
void or_bitmap_rect(PIXELS& destination, const PIXELS& source, const tagRECT& area);

// Within the region's box, makes `mask` the bilevel image's ink that lies in the region and in none of its child
// regions. An empty mask is first allocated, all white; any other must come from an earlier call with the same image.
void make_region_mask(const PIXELS& image, const POLY_VECT& region, PIXELS& mask);

// A 1-bit image whose set pixels are those that the zones of the image's page allow; none when there is no page, or
// when it is parsed automatically and has no zones.
std::optional<PIXELS> make_zone_mask(const PIXELS& image);

}  // namespace zelk
