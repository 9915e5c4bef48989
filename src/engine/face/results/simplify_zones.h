// Gives the page its final graphic zones.
#pragma once

namespace zelk {

class CPage;
class PIXELS;

// Replaces the ragged pieces of graphics by a few plain zones at the end of the zone list. Letters read inside them
// are deleted and rules are cut at them, unless text on graphics is to be kept.
void SimplifyZones(CPage& page, const PIXELS& page_image);

}  // namespace zelk
