// A long word is told by most of its letters. Where the ink of one is like no letter, the dictionaries know what is
// missing: "Recelved" is no word, and "Received" is the only one that agrees with the rest.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class PFSM_FACTORY;

// Gives the worn letters of the words finally chosen as the only listed word has them.
void mend_by_dictionaries(const POLY_BASE_ILIST& regions, const PFSM_FACTORY& factory);

}  // namespace zelk
