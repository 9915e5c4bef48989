#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// Receipts print the total in letters of double width, where the room beside a thin letter is as wide as a space
// elsewhere: "Total" would become "Tota 1". Gives such lines a pitch of their own, whatever that of their region is.
void find_letters_of_double_width(POLY_BASE_ILIST& regions);

}  // namespace zelk
