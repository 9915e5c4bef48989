// Deletes the text lines that have lost all their clumps.
#pragma once

#include "engine/layout/blocking/records/region_record.h"

namespace zelk {

// The region's record may name one of them, so it then forgets its first and last line.
inline void delete_empty_lines(POLY_REGN& region) {
  const TEXT_LINE_LIST empty_lines = region.textlines.extract_if(
      [](const TEXT_LINE& line) { return !bk_line(line) || bk_line(line)->clumps.empty(); });
  if (BK_REGN* record = bk_regn(region); record && !empty_lines.empty())
    record->first_line = record->last_line = nullptr;
}

}  // namespace zelk
