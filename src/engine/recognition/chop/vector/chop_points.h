// The vector chopper finds the places on an outline where touching characters might be parted: it pairs the notches
// that face each other into cuts, chains cuts into seams, and keeps the best seam of each neighbourhood.
#pragma once

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/model_fwd.h"

namespace zelk {

class VECT_CHOP {
 public:
  // Leaves the seams on the outlines that have none yet, and answers the number of good ones.
  static int vchop_clump(CLUMP& clump);

  // Makes the points of an outline and its holes plain ones, the outline's own in order of falling value.
  static void compress_chops(POLY_STEP& outline);
};

}  // namespace zelk
