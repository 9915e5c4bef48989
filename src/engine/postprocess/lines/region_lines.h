// The lines that the engine's regions hold or imply, as page lines.
#pragma once

#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"

namespace zelk {

// The rules of all regions in the tree, parents first. Without a palette, that of the preprocessed image is used.
std::vector<RLINE> collect_region_rule_lines(const CPage& page, const POLY_BASE_LIST& tree, const Palette* palette);
// Appends them to the page's lines. A border within a table zone counts as a plain line.
void insert_region_rule_lines(CPage& page, const POLY_BASE_LIST& tree, const Palette* palette);

// Appends four edges for each box or coloured container whose frame does not consist of rules.
void add_region_frame_lines(CPage& page, const POLY_BASE_ILIST& regions);

}  // namespace zelk
