// Checks on a zone and its rectangles, which may come from outside the engine.
#pragma once

#include <algorithm>
#include <span>

#include "host/page/page.h"

namespace zelk {

inline bool is_well_placed(const CZone& zone, const tagRECT& image) {
  return !zone.bounds().is_empty() && image.contains(zone.bounds());
}

// Up to the first that is inside out or leaves the zone's bounds.
inline std::span<const tagRECT> sound_rects(const CZone& zone) {
  const auto is_sound = [&](const tagRECT& rect) {
    return rect.width() >= 0 && rect.height() >= 0 && zone.bounds().contains(rect);
  };
  return {zone.rects().begin(), std::ranges::find_if_not(zone.rects(), is_sound)};
}

// The same, but none for a zone that does not lie on the image.
inline std::span<const tagRECT> usable_rects(const CZone& zone, const tagRECT& image) {
  return is_well_placed(zone, image) ? sound_rects(zone) : std::span<const tagRECT>{};
}

// Rather than prescribed by a user zone.
inline bool was_found_by_engine(const CZone& zone, const CPage& page) {
  if (zone.user_zone < 0 || zone.user_zone >= page.UserZoneCount()) return true;
  return page.UserZone(zone.user_zone).type == ZONETYPE::automatic;
}

}  // namespace zelk
