// Makes zones of the titles that were found.

#include "engine/postprocess/page/title_areas.h"

#include <algorithm>

namespace zelk {
namespace {

// A zone around the whole title claims it unless the zone is automatic. Any other zone claims it
// by overlapping, or, with zones_only, merely by not containing it; a title then survives only
// inside automatic zones.
bool has_claim(const CZone& zone, const tagRECT& title, bool zones_only) {
  return zone.RectInZone(title) ? zone.type != ZONETYPE::automatic : zones_only || zone.intersects(title);
}

}  // namespace

void check_title_rects_against_zones(CPage& page, PageDescriptor descriptor, const std::vector<tagRECT>& titles) {
  const bool zones_only = descriptor.columns == PageDescriptor::Expect::none;
  if (zones_only && page.UserZoneCount() == 0) return;
  std::vector<tagRECT> unclaimed = titles;
  std::erase_if(unclaimed, [&](const tagRECT& title) {
    const auto claims = [&](const CZone& zone) { return has_claim(zone, title, zones_only); };
    return std::ranges::any_of(page.user_zones(), claims) || std::ranges::any_of(page.ocr_zones(), claims);
  });
  for (const tagRECT& title : unclaimed) {
    // One pixel wider on each side, but never below zero at the left and top.
    const tagRECT rect{std::max(title.left - 1, 0), std::max(title.top - 1, 0), title.right + 1, title.bottom + 1};
    page.InsertOCRZone(page.OCRZoneCount(), CZone(ZONETYPE::text, rect));
  }
}

}  // namespace zelk
