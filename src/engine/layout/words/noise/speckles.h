// Takes the specks out of the clumps of text regions, into the regions' noise_clumps.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CLASS_MGR;

// The clumps must stand classified in the regions' lists. One that changes is classified again; clumps and regions
// that are left empty are deleted. What counts as a speck goes by area in the first, and by extent in the second.
void speckle_noise_removal(POLY_BASE_ILIST& text_regions, CLASS_MGR& classifiers);
void speckle_noise_removal_old(POLY_BASE_ILIST& text_regions, CLASS_MGR& classifiers);

}  // namespace zelk
