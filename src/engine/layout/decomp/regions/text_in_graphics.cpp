/*
 * Turns CGRR regions with enough text in them back into TEXT regions of a block. Around a graphic
 * of another type than NONB, such regions already hang below the block and just change their type.
 * Those below a NONB graphic must also be moved out of it.
 */
#include "engine/layout/decomp/regions/text_in_graphics.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/clump.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD container_text_share{"pparse_container_text_share", 0.05};  // a box with more text is a text box

bool is_convertable_to_text(POLY_REGN& region) {
  if (region.type != REGN_TYPE::CGRR || region.clumps.empty()) return false;
  if (std::ranges::any_of(region.children, [](POLY_BASE& child) { return region_of_type(&child, REGN_TYPE::TEXT); })) {
    return false;
  }
  int text_area = 0;
  for (const CLUMP& clump : region.clumps) {
    // The areas of the text clumps are summed, not their ink, so overlapping clumps count twice.
    if (clump.map_type() == MAP_TYPE::text) text_area += clump.box.area();
  }
  return text_area > dblmuldbl(region.box.width(), container_text_share) * region.box.height();
}

}  // namespace

void restore_text_in_graphics(POLY_REGN& block, POLY_REGN& graphic) {
  if (graphic.type != REGN_TYPE::NONB) {
    for (POLY_REGN& region : only<POLY_REGN>(block.children)) {
      if (graphic.box.contains(region.box) && is_convertable_to_text(region)) region.type = REGN_TYPE::TEXT;
    }
    return;
  }
  for (POLY_BASE* child : graphic.children.pointers()) {
    auto* region = child->as<POLY_REGN>();
    if (!region || !is_convertable_to_text(*region)) continue;
    region->type = REGN_TYPE::TEXT;
    region->set_parent(&block);
    // Moves the node from the graphic's list into the block's; set_parent above changes just the
    // link upwards.
    block.children.push_front(take_from_list(child));
  }
}

}  // namespace zelk
