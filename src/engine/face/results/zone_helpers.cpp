// Colours of table zones, and how rectangles lie among the zones of a page.
#include "engine/face/results/zone_helpers.h"

#include <algorithm>

#include "engine/geometry/outline/vertex_polygon.h"
#include "engine/geometry/rects/polygon_rects.h"
#include "engine/postprocess/zones/zone_search.h"
#include "host/services/errors.h"

namespace zelk {
namespace {

// Colours tables from the regions under them, and answers how a rectangle lies among the zones:
// whether it cuts one, fills or covers one, or crosses its rectangles. The colouring walks the
// region tree from the leaves up and leaves alone what already has a colour. The other functions
// keep no state between calls, and measure closeness in fractions of an inch through the image's
// resolution, or as a share of the area.
INT_THRESHOLD cpparse_frameequalrate{"cpparse_frameequalrate", 80};  // percent

// In parts of an inch.
constexpr int growth_divisor = 30;
// At 300 dpi the tight margin is 15 pixels and the loose one 100.
constexpr int tight_fit_divisor = 20;
constexpr int loose_fit_divisor = 3;

void colour_tables_under(CPage& page, const POLY_VECT& region, const Palette* palette) {
  std::vector<tagRECT> cover;
  for (CZone& zone : page.ocr_zones()) {
    if (zone.type != ZONETYPE::table || is_colour(zone.colour)) continue;
    // Worked out only once a table without a colour turns up, then shared by the other tables. A
    // table of 1000 pixels needs more than 900 of them covered.
    if (cover.empty()) cover = Poly2Shape(region);
    if (IntersectRegions(cover, {&zone.bounds(), 1}) > zone.bounds().area() * 9 / 10) {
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
  // Without a palette the index is itself the grey level.
  return palette ? (*palette)[index].packed() : grey_colour(static_cast<std::uint8_t>(index));
}

ZoneLookup find_ocr_zone_for_rect(tagRECT& rect, bool grow, const CPage& page) {
  const CImage* image = ImgGetImg(page, IMAGEINDEX::recognition);
  if (!image) {
    kRecSetError(RECERR::no_image);
    return {};
  }
  const Resolution dpi = image->resolution();
  tagRECT widened = rect;
  for (const CZone& zone : page.ocr_zones()) {
    // The rectangle grows as the loop goes, so a zone passed early may come to be cut by a later
    // widening. The second loop looks at all zones again with the final rectangle and catches
    // that.
    if (grow && zone.intersects(widened)) widened |= zone.bounds();
  }
  if (!rect.grown(dpi.x / growth_divisor, dpi.x / growth_divisor).contains(widened)) return {ZoneFit::cuts_zone};

  std::vector<int> inside;
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    if (!page.OCRZone(index).intersects(widened)) continue;
    if (!widened.contains(page.OCRZone(index).bounds())) return {ZoneFit::cuts_zone};
    inside.push_back(index);
  }
  // The caller's rectangle changes only here, so an answer of cuts_zone leaves it as it was.
  rect = widened;
  if (inside.size() != 1 || page.OCRZone(inside[0]).type != ZONETYPE::table) return {};

  const tagRECT& table = page.OCRZone(inside[0]).bounds();
  // Asked first, since a table that fits tightly fits loosely too.
  if (nearly_fills(table, rect, dpi, tight_fit_divisor)) return {ZoneFit::tight_table, inside[0]};
  if (nearly_fills(table, rect, dpi, loose_fit_divisor)) return {ZoneFit::loose_table, inside[0]};
  return {};
}

bool nearly_fills(const tagRECT& inner, const tagRECT& outer, Resolution dpi, int divisor) {
  // At 300 dpi and a divisor of 20 the core of an outer 0 to 1000 is 15 to 985, so the inner must
  // begin at 14 or before and end at 986 or after. All four sides have to pass.
  const tagRECT core = outer.grown(-dpi.x / divisor, -dpi.y / divisor);
  return inner.left < core.left && inner.top < core.top && inner.right > core.right && inner.bottom > core.bottom;
}

bool rects_overlap_partly(const tagRECT& a, const tagRECT& b) {
  return a.overlaps(b) && !a.contains(b) && !b.contains(a);
}

bool rect_nearly_equal(const tagRECT& inner, const tagRECT& outer) {
  return outer.contains(inner) && inner.area() > outer.area() * cpparse_frameequalrate / 100;
}

bool rect_covered_by_zone(const CZone& zone, const tagRECT& rect) {
  // The bounds are only a quick test. A zone of several rectangles may have gaps inside them, so
  // the common area must also reach that of the whole rectangle.
  return zone.bounds().contains(rect) && IntersectRegions(zone.rects(), {&rect, 1}) >= rect.area();
}

std::vector<tagRECT> subtract_rect(const tagRECT& rect, const tagRECT& hole) {
  if (!rect.overlaps(hole)) return {rect};
  const tagRECT cut = rect & hole;
  // The strips above and below take the full width and those beside the hole only its height, so
  // none overlap. From 0, 0, 100, 100 a hole of 20, 30, 50, 200 leaves 0, 0, 100, 30 and 0, 30,
  // 20, 100 and 50, 30, 100, 100; the strip below is empty and goes.
  std::vector<tagRECT> pieces{{rect.left, rect.top, rect.right, cut.top},
                              {rect.left, cut.top, cut.left, cut.bottom},
                              {cut.right, cut.top, rect.right, cut.bottom},
                              {rect.left, cut.bottom, rect.right, rect.bottom}};
  std::erase_if(pieces, [](const tagRECT& piece) { return piece.is_empty(); });
  return pieces;
}

bool is_of_class(const CZone& zone, ZoneClass zone_class) {
  const bool table_or_graphic = zone.type == ZONETYPE::table || zone.type == ZONETYPE::graphic;
  // Forms belong to neither class.
  return zone.type != ZONETYPE::form && table_or_graphic == (zone_class == ZoneClass::tables_and_graphics);
}

int count_crossing_zone_rects(const tagRECT& box, const CPage& page, ZoneClass zone_class) {
  int count = 0;
  for (const CZone& zone : page.ocr_zones()) {
    if (!is_of_class(zone, zone_class)) continue;
    // Counts rectangles, not zones, so one zone can add several. A rectangle larger than the box
    // counts as well.
    for (const tagRECT& rect : zone.rects()) count += rect.overlaps(box) && !box.contains(rect);
  }
  return count;
}

void color_zones_in_rect(const tagRECT& rect, CPage& page, bool white) {
  for (CZone& zone : page.ocr_zones()) {
    if (is_of_class(zone, ZoneClass::text) && zone.colour == no_colour && zone.intersects(rect)) {
      zone.colour = white ? white_colour : black_colour;
    }
  }
}

bool next_text_zone_containing(const tagRECT& box, const CPage& page, int& index) {
  return find_text_zone(page, index, [&](const CZone& zone) { return zone.RectInZone(box); });
}

}  // namespace zelk
