// Makes a few plain zones of the many ragged rectangles in which the parse finds graphics.
#pragma once

#include <span>
#include <vector>

#include "host/image/image.h"

namespace zelk {

class PIXELS;

// The rectangles of each zone to be made, from top to bottom. `graphics` may carry continuation marks; they grow
// together, but not into the obstacles.
std::vector<std::vector<tagRECT>> simplify_graphic_zones(const PIXELS& image, std::span<const tagRECT> graphics,
                                                         std::span<const tagRECT> obstacles, Resolution dpi);

// Replaces graphic zones that overlap by the connected parts of their union, at the end of the zone list.
void resolve_graphic_zone_overlaps(CPage& page);
// Drops a graphic zone's first and last rectangle when they are only a few pixels high.
void trim_thin_zone_rects(CPage& page);

}  // namespace zelk
