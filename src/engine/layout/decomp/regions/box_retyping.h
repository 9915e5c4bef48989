// Measures what a frame, table or graphics container holds, and makes it a graphic where text is the lesser part.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

// Areas are absolute and in pixels.
struct RegionContent {
  int tally = 0;          // The text tallies of the text regions, but for those that look like no text.
  double height_sum = 0;  // Their mean outline heights, each weighted by its tally.
  int shaped_area = 0;    // Ruling lines.
  int text_area = 0;
  int graphics_area = 0;
  int picture_area = 0;  // Also every outline that is nothing else.
  int rule_length = 0;
  I2BOX text_box;
  I2BOX graphics_box;

  // In inches; one pixel when there is no text.
  double text_height(int y_resolution) const;
};

// Adds the node and its subtree.
void gather_region_content_stats(const POLY_BASE& node, RegionContent& content);
RegionContent region_content(const POLY_BASE& node);

// A frame inside a table becomes a cell, and one with little text a graphic or picture. Unless `no_relax`, more text is
// let go when it is narrow or lies beside a graphic, as labels do.
void retype_box_region(POLY_REGN& box, bool pdf, bool no_relax);

// The frames and tables of a textual PDF block that hold hardly any text become graphics containers.
void retype_box_region_PDF(POLY_REGN& block, CellMap& map);

// Makes the region PICT, GRPH or NONB. The first two swallow the regions inside them, except substantial text.
void type_graphics_container(POLY_REGN& region, const RegionContent& content, int y_resolution, bool vertical);

// All regions in and below the list become CGRR, except text beyond either limit, text that reads as the label of a
// drawing, and what the user's zones prescribe.
void demote_inner_regions(POLY_BASE_LIST& list, int max_tally, int max_clumps);

}  // namespace zelk
