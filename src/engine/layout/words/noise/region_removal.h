// The two ways in which a region leaves the layout.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/records/region_relations.h"

namespace zelk {

inline void make_noise(POLY_REGN& region) {
  region.type = REGN_TYPE::NOIS;
  region.set_region_flag(REGN_FLAGS::vertical_text, false);
}

// Takes the regions that meet the condition out of the list and out of the tree that owns them.
template <class Predicate>
void delete_regions_if(POLY_BASE_ILIST& regions, Predicate unwanted) {
  for (POLY_BASE* region : extract_regions_if(regions, unwanted).pointers()) take_from_list(region);
}

}  // namespace zelk
