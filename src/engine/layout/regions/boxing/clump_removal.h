// Takes clumps out of a text line for good.
#pragma once

#include "engine/layout/records/line_record.h"

namespace zelk {

// Deletes the unwanted members of one of the line's lists, with their baseboxes. True when there was one.
template <class Test>
bool delete_line_clumps(BK_LINE& line, CLUMP_LIST& clumps, Test unwanted) {
  const CLUMP_LIST deleted = clumps.extract_if(unwanted);
  line.baseboxes.erase_if([&](const BASEBOX& box) { return deleted.contains(box.clump); });
  return !deleted.empty();
}

}  // namespace zelk
