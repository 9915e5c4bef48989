// Looks for handwriting just above the long rules of a form.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

class PIXELS;

// Appends a SIGN region with copies of its outlines to `signatures` for each one found, and makes graphics of its
// clumps. The rules are the block's own and those of the image's page.
void find_signature_regions(const PIXELS& image, POLY_REGN& block, const CellMap& map, POLY_BASE_LIST& signatures);

}  // namespace zelk
