// A table takes the colour of the innermost coloured region that covers nearly all of it.
#include "engine/postprocess/zones/zone_colours.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/outline/vertex_polygon.h"
#include "engine/geometry/rects/polygon_rects.h"
#include "engine/postprocess/zones/zone_placement.h"

namespace zelk {
namespace {

// Fills in zone colours that are still missing and leaves those already set. For tables it walks
// the region outlines from the inside out; since a table that has a colour is skipped, the first
// region that covers enough of it settles the matter.
constexpr int min_covered_percent = 90;

void colour_tables_under(CPage& page, const POLY_VECT& region, const Palette* palette) {
  std::vector<tagRECT> cover;
  for (CZone& zone : page.ocr_zones()) {
    if (zone.type != ZONETYPE::table || is_colour(zone.colour)) continue;
    // The outline is converted once, and not before a table without a colour turns up.
    if (cover.empty()) cover = Poly2Shape(region);
    // Strictly more than the share: a table of 1000 pixels needs 901 of them covered, as 900 is
    // not enough.
    if (IntersectRegions(cover, {&zone.bounds(), 1}) > zone.bounds().area() * min_covered_percent / 100) {
      zone.colour = color_from_index(palette, region.color());
    }
  }
}

// Children first, so that the innermost region decides.
void colour_tables(CPage& page, const POLY_BASE_LIST& regions, const Palette* palette) {
  for (const POLY_BASE& node : regions) {
    colour_tables(page, node.children, palette);
    const POLY_VECT* region = node.as<POLY_VECT>();
    if (region && region->color() < no_outline_color) colour_tables_under(page, *region, palette);
  }
}

}  // namespace

void set_tablezone_colors(CPage& page, const POLY_BASE_LIST& regions, const Palette* palette) {
  if (std::ranges::count(page.ocr_zones(), ZONETYPE::table, &CZone::type) > 0) colour_tables(page, regions, palette);
}

Colour color_from_index(const Palette* palette, int index) {
  if (index >= no_outline_color) return no_colour;
  return palette ? (*palette)[index].packed() : grey_colour(static_cast<std::uint8_t>(index));
}

void color_zones_in_rect(const tagRECT& rect, CPage& page, bool white) {
  for (CZone& zone : page.ocr_zones()) {
    // The text class takes in whatever is not a table, graphic or form, so ignored zones are
    // coloured too.
    if (is_of_class(zone, ZoneClass::text) && zone.colour == no_colour && zone.intersects(rect)) {
      zone.colour = white ? white_colour : black_colour;
    }
  }
}

}  // namespace zelk
