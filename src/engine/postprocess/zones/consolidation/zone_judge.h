// Judges one text zone: by what was read in it and, where that leaves doubt, by what lies around it.
#pragma once

#include "engine/postprocess/zones/consolidation/zone_list.h"

namespace zelk {

// Text, graphics or noise.
ZoneKind judge_zone(const PconZoneRec& zone, const PconZoneList& list);

}  // namespace zelk
