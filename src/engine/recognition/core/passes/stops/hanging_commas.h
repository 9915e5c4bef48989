// Print of ten pixels is enlarged before it is read, and its marks become blots: "1,234.56 kg, net" would be read as
// "1.234.56 kg. net". But its commas still hang below the line.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads full stops that hang as low as the page's commas as commas. False if the page does not show which marks hang.
// Only for enlarged print: elsewhere worn stops and those of uneven lines hang, too.
bool restore_hanging_commas(const POLY_BASE_ILIST& regions);

}  // namespace zelk
