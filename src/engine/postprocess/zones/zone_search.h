// Finds the zones of many boxes in turn. Neighbouring boxes mostly share theirs, so each search starts at the last.
#pragma once

#include <algorithm>

#include "host/page/page.h"

namespace zelk {

inline bool holds_text(const CZone& zone) {
  return zone.type == ZONETYPE::text || zone.type == ZONETYPE::table || zone.type == ZONETYPE::form ||
         zone.type == ZONETYPE::vertical_text;
}

// By the zones' bounds.
inline bool lies_in_table_zone(const CPage& page, tagPOINT point) {
  return std::ranges::any_of(page.ocr_zones(), [&](const CZone& zone) {
    return zone.type == ZONETYPE::table && zone.bounds().contains_pixel(point.x, point.y);
  });
}

// Leaves `cursor` on the next zone with text that `fits`. True when there is one and it has its region.
template <class Fits>
bool find_text_zone(const CPage& page, int& cursor, Fits fits) {
  for (int tried = 0; tried < page.OCRZoneCount(); ++tried, cursor = (cursor + 1) % page.OCRZoneCount()) {
    const CZone& zone = page.OCRZone(cursor);
    if (holds_text(zone) && fits(zone)) return zone.region != nullptr;
  }
  return false;
}

}  // namespace zelk
