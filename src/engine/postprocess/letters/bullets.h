// Finds the bullets of lists, gives them a bullet's character and marks them.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CPage;

// Without text regions only letters that were read as bullets are marked. Answers the number of bullets found.
int signbullets(const POLY_BASE_ILIST* text_regions, CPage& page);

}  // namespace zelk
