// Deletes the text lines that have lost all their clumps.
#pragma once

#include "engine/layout/records/region_record.h"

namespace zelk {

inline void delete_empty_lines(POLY_REGN& region) {
  if (!region.textlines.extract_if(has_no_clumps).empty()) forget_end_lines(region);
}

}  // namespace zelk
