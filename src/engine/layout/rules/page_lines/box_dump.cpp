// Collects the first candidate of each clump of the page's regions.

#include "engine/layout/rules/page_lines/box_dump.h"

#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/model/io/box_export.h"

namespace zelk {

bool write_pparse_boxes(const std::string& path, const POLY_BASE_ILIST& regions) {
  std::vector<boxstruct> boxes;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const CLUMP& clump : region.clumps) {
      if (clump.groups.empty()) continue;
      int character = 0;
      boxes.push_back(group_to_box(*clump.groups.front(), BoxBreak::space, clump.first_choice(), character));
    }
  }
  return write_xybox_file(path, boxes);
}

}  // namespace zelk
