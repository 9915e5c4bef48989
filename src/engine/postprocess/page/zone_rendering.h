// Draws the ink of a page's text and table zones, and nothing else.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/services/errors.h"

namespace zelk {

class CPage;
class PIXELS;

// These draw contours for fill_contour_image. The pieces of the region's rules go into `rule_image`, if there is one.
void put_region_clump_contours(const POLY_REGN& region, PIXELS& image, PIXELS* rule_image);
void put_zone_outline_contours(const POLY_BASE_LIST& outlines, PIXELS& image, const CPage& page);

// `image` must be a clear 1-bit image.
void render_zone_regions(const POLY_BASE_ILIST& text_regions, const POLY_BASE_LIST& tree, PIXELS& image,
                         const CPage& page);

// Leaves in the list one region for each zone, in the zones' order; a table is represented by its first cell. A zone
// whose region is not listed loses its link.
void sync_zone_region_list(CPage& page, POLY_BASE_ILIST& text_regions);

// Synchronises the list and then, unless `sync_only`, renders into the page's recognition image.
RECERR render_ocr_image(CPage& page, POLY_BASE_ILIST& text_regions, const POLY_BASE_LIST& tree, bool sync_only);

}  // namespace zelk
