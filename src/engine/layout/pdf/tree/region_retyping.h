// Decides what the grids and boxes of a palette page are, now that its text is in the tree, and which of the host's
// zones outlast the parse.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"

namespace zelk {

// A grid that the host did not take for a table falls apart into boxes; one of about nine cells is a graphic.
void retype_cells(POLY_BASE_LIST& nodes, PageDescriptor descriptor);
// A box in a grid becomes a cell, and one that holds little text a graphic or a picture.
void retype_box_regions_by_content(const CPage& page, POLY_BASE_LIST& nodes);
// Four thin boxes or more in a stack or a row are the bars of a chart.
void group_small_boxes_into_graphics(const CPage& page, POLY_BASE_LIST& tree);

// Deletes the OCR zones that will be made anew from the regions.
void purge_ocr_zones(CPage& page);
// Gives OCR zones to the user's form and checkmark zones, which no region stands for.
void restore_user_ocr_zones(CPage& page);

inline bool is_checkmark_zone(const CZone& zone) {
  return zone.type == ZONETYPE::text && zone.filling_method == FILLINGMETHOD::checkmark;
}

}  // namespace zelk
