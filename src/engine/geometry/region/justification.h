// Decides how a region is justified from how many of its line ends meet the margins.
#pragma once

#include "engine/geometry/region/region_types.h"
#include "host/base/threshold.h"

namespace zelk {

inline DOUBLE_THRESHOLD spacing_height_ratio{"spacing_height_ratio", 1.4};  // Lines within it are of one size.
// How far an aligned line end may miss, in x-heights.
inline DOUBLE_THRESHOLD spacing_justify_errorfaction{"spacing_justify_errorfaction", 0.5};

// Lines are judged in pairs: each with the next one of its size below it.
struct AlignmentTally {
  struct Side {
    int tested = 0;
    int aligned = 0;
  };

  int rows = 0;
  int skipped_lines = 0;  // Stepped over in search of a partner.
  int paired_lines = 0;
  Side left;
  Side right;
  int centred = 0;

  JUSTIFICATION verdict() const;
};

}  // namespace zelk
