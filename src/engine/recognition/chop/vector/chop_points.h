// Finds the places on an outline where touching characters might be parted.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class VECT_CHOP {
 public:
  // Answers the number of good places.
  static int vchop_clump(CLUMP& clump);
};

}  // namespace zelk
