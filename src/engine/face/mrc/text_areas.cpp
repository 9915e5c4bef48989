// Zones and regions as plain rectangles.
#include "engine/face/mrc/text_areas.h"

#include "engine/colour/mrc/mask_ops.h"
#include "engine/colour/mrc/page_layer.h"
#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/region.h"

namespace zelk {

// A zone of several rectangles yields one area for each, all with the zone's own inversion flag.
std::vector<TextArea> text_areas_of_zones(const CPage& page) {
  std::vector<TextArea> areas;
  for (const CZone& zone : page.ocr_zones()) {
    if (zone.type == ZONETYPE::graphic || zone.type == ZONETYPE::ignore) continue;
    for (const tagRECT& rect : zone.rects()) areas.push_back({rect, zone.flags.has(ZoneFlag::inverted)});
  }
  return areas;
}

std::vector<TextArea> text_areas_of_regions(const POLY_BASE_ILIST& text_regions) {
  std::vector<TextArea> areas;
  for (const POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    for (const tagRECT& rect : PolyToRectArray(region))
      areas.push_back({rect, region.region_flag(REGN_FLAGS::inverse)});
  }
  return areas;
}

// The result has the size of `bilevel`, and each rectangle lands where it came from. With a factor
// of 0.5, a left edge at 200 is read and written at 100.
CImage copy_text_regions_to_selector(const CImage& bilevel, std::span<const TextArea> areas, double factor) {
  CImage selector = blank_mask_like(bilevel);
  for (const TextArea& area : areas) {
    const tagRECT rect = scaled_rect(area.rect, factor);
    selector.paste(rect.left, rect.top, bilevel, rect);
    // The paste brings light lettering in as paper on ink; inverting the same rectangle of the
    // copy makes the letters ink and leaves `bilevel` as it was.
    if (area.inverse) selector.InvertRect(&rect);
  }
  return selector;
}

}  // namespace zelk
