// In scans of thin and small type, most commas lose their tails: "Vigo, Osaka, Jena" would become
// "Vigo. Osaka. Jena", and "p.n.e.," "p.n.e..".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads full stops as commas, and colons as semicolons, where PCC finds all marks of that size on the page nearly as
// much like them.
void restore_worn_commas(const POLY_BASE_ILIST& regions);

}  // namespace zelk
