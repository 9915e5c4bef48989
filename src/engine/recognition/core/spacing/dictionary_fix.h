// Mends the spaces between the chosen words, with the help of the dictionaries.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class PFSM_FACTORY;

void fix_spacing(const PFSM_FACTORY& factory, POLY_BASE_ILIST& regions);

}  // namespace zelk
