// Rectangles against the zones of a page.
#include "engine/postprocess/zones/zone_placement.h"

#include <vector>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/postprocess/zones/zone_search.h"
#include "host/base/threshold.h"
#include "host/services/errors.h"

namespace zelk {
namespace {

// Answers questions about how a rectangle lies among the page's OCR zones or against another
// rectangle, without changing a zone. Two functions write to their arguments:
// find_ocr_zone_for_rect may widen the caller's rectangle, and next_text_zone_containing moves its
// index.
INT_THRESHOLD cpparse_frameequalrate{"cpparse_frameequalrate", 80};  // percent

// In parts of an inch.
constexpr int growth_divisor = 30;
// At 300 dpi this allows 15 pixels on a side, and the loose fit 100.
constexpr int tight_fit_divisor = 20;
constexpr int loose_fit_divisor = 3;

}  // namespace

ZoneLookup find_ocr_zone_for_rect(tagRECT& rect, bool grow, const CPage& page) {
  const CImage* image = ImgGetImg(page, IMAGEINDEX::recognition);
  if (!image) {
    kRecSetError(RECERR::no_image);
    // Reads as no_table, so only the recorded error tells that the image was lacking.
    return {};
  }
  const Resolution dpi = image->resolution();
  tagRECT widened = rect;
  for (const CZone& zone : page.ocr_zones()) {
    // One pass in page order. An earlier zone that is reached only after later widening is not
    // taken in; if it is cut, the loop below answers cuts_zone.
    if (grow && zone.intersects(widened)) widened |= zone.bounds();
  }
  if (!rect.grown(dpi.x / growth_divisor, dpi.x / growth_divisor).contains(widened)) return {ZoneFit::cuts_zone};

  std::vector<int> inside;
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    if (!page.OCRZone(index).intersects(widened)) continue;
    if (!widened.contains(page.OCRZone(index).bounds())) return {ZoneFit::cuts_zone};
    inside.push_back(index);
  }
  // Written only now, so that every cuts_zone answer leaves the caller's rectangle alone.
  rect = widened;
  if (inside.size() != 1 || page.OCRZone(inside[0]).type != ZONETYPE::table) return {};

  const tagRECT& table = page.OCRZone(inside[0]).bounds();
  // The tight test goes first, because a tight table would pass the loose one too.
  if (nearly_fills(table, rect, dpi, tight_fit_divisor)) return {ZoneFit::tight_table, inside[0]};
  if (nearly_fills(table, rect, dpi, loose_fit_divisor)) return {ZoneFit::loose_table, inside[0]};
  return {};
}

bool nearly_fills(const tagRECT& inner, const tagRECT& outer, Resolution dpi, int divisor) {
  // With 300 dpi and divisor 20 the core starts 15 pixels in. For an outer left of 100, an inner
  // left of 114 passes and 115 does not.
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
  // The bounds alone would also accept the empty notch of an L-shaped zone, so the covered area is
  // measured.
  return zone.bounds().contains(rect) && IntersectRegions(zone.rects(), {&rect, 1}) >= rect.area();
}

tagRECT inside_borders(const CELL_INFO& cell) {
  // A border 3 pixels wide takes 2 pixels off its side, and one of width 0 still takes 1.
  const auto inset = [](const Border& border) { return border.width / 2 + 1; };
  return {cell.rect.left + inset(cell.left), cell.rect.top + inset(cell.top), cell.rect.right - inset(cell.right),
          cell.rect.bottom - inset(cell.bottom)};
}

bool is_of_class(const CZone& zone, ZoneClass zone_class) {
  const bool table_or_graphic = zone.type == ZONETYPE::table || zone.type == ZONETYPE::graphic;
  return zone.type != ZONETYPE::form && table_or_graphic == (zone_class == ZoneClass::tables_and_graphics);
}

int count_crossing_zone_rects(const tagRECT& box, const CPage& page, ZoneClass zone_class) {
  int count = 0;
  for (const CZone& zone : page.ocr_zones()) {
    if (!is_of_class(zone, zone_class)) continue;
    // A zone rectangle that encloses the whole box counts as well, since it also reaches outside.
    for (const tagRECT& rect : zone.rects()) count += rect.overlaps(box) && !box.contains(rect);
  }
  return count;
}

bool next_text_zone_containing(const tagRECT& box, const CPage& page, int& index) {
  return find_text_zone(page, index, [&](const CZone& zone) { return zone.RectInZone(box); });
}

}  // namespace zelk
