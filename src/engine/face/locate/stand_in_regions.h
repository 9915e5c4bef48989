// Holds the text of one direction aside during a blocking pass. Plain rectangles take its place in the tree, so that
// the regions being blocked keep clear of it.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

enum class TextFlow { horizontal, vertical };

struct RegionLists {
  POLY_BASE_LIST& tree;
  POLY_BASE_ILIST& text;
  POLY_BASE_ILIST& non_text;  // lists the stand-ins too
};

// Moves the text regions of that flow to `held`; true when there were any. With horizontal text held aside, the
// vertical regions lose their flag: they are about to be turned.
bool replace_text_regions_by_rectangles(const RegionLists& lists, POLY_BASE_LIST& held, TextFlow flow);
// Puts each held region where its first stand-in is, and destroys the stand-ins.
void restore_replaced_text_regions(const RegionLists& lists, POLY_BASE_LIST& held, TextFlow flow);
// Makes the stand-ins text regions of one line each.
void rect_regions_to_text_regions(const RegionLists& lists);

// Also drops what decomposition and blocking had attached to the regions.
void delete_region_textlines(POLY_BASE_ILIST& regions);
// Takes the colours off all outlines, but not the mark of being light on dark.
void reset_outline_colours(POLY_BASE_LIST& tree);

}  // namespace zelk
