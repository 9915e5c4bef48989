/*
 * Turns noise regions with text, table and graphics all switched off into ignore zones, and later
 * back into noise. The first function walks the whole tree from its root; the second goes through
 * a single list and spares zones flagged as set aside.
 */
#include "engine/layout/words/noise/ignore_zones.h"

#include "engine/layout/records/region_relations.h"

namespace zelk {
namespace {

bool is_unread_zone(const POLY_REGN& region) {
  return region.type == REGN_TYPE::NOIS && region.textcol_flag() == PARSE_CONTROL::off &&
         region.table_flag() == PARSE_CONTROL::off && region.graphics_flag() == PARSE_CONTROL::off &&
         !region.region_flag(REGN_FLAGS::color_container);
}

void collect_ignore_zones(POLY_BASE_LIST& nodes, POLY_BASE_ILIST& other_regions, POLY_BASE_ILIST& ignore_zones) {
  for (POLY_REGN& region : only<POLY_REGN>(nodes)) {
    if (is_unread_zone(region)) {
      region.set_graphics_flag(PARSE_CONTROL::forced);
      region.type = REGN_TYPE::IGN;
      other_regions.push_back(&region);
    } else if (region.type == REGN_TYPE::IGN) {
      ignore_zones.push_back(&region);
    } else {
      // Only regions of other kinds are searched further; the children of a zone are not visited.
      collect_ignore_zones(region.children, other_regions, ignore_zones);
    }
  }
}

}  // namespace

void move_ignore_zones_to_list(const POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions,
                               POLY_BASE_ILIST& ignore_zones) {
  // Any one member will do, as it only serves to reach the root.
  POLY_BASE* member = text_regions.empty() ? other_regions.front() : text_regions.front();
  if (member) collect_ignore_zones(root_of(*member).children, other_regions, ignore_zones);
}

void remove_ignore_zones_from_list(POLY_BASE_ILIST& regions) {
  for (auto it = regions.begin(); it;) {
    POLY_REGN& region = region_at(it);
    if (region.type == REGN_TYPE::IGN && !region.region_flag(REGN_FLAGS::set_aside)) {
      region.type = REGN_TYPE::NOIS;
      // With noise and this flag both restored, is_unread_zone can recognise the region again.
      region.set_graphics_flag(PARSE_CONTROL::off);
      // Erasing moves the iterator on, so only the other branch advances it.
      it.erase();
    } else {
      if (region.region_flag(REGN_FLAGS::color_container)) region.set_graphics_flag(PARSE_CONTROL::decide);
      ++it;
    }
  }
}

}  // namespace zelk
