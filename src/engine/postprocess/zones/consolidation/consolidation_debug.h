// A picture of the verdicts on the zones, behind its switch.
#pragma once

namespace zelk {

class PconZoneList;

void show_zones_after_pcon(const PconZoneList& list);

}  // namespace zelk
