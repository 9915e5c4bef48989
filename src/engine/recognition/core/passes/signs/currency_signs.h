#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// To the word search a faint "$" is an S or a 5, and only the latter makes a number: "$8.20" would be read as "58.20",
// which looks right. On a page with dollars the sign is put back where PCC still thinks of it. Nor is "50,75₺" a
// "50,756", "Ø 45" a "0 45" or "⅓" a "½" where PCC clearly sees the sign.
void restore_currency_signs(const POLY_BASE_ILIST& regions);

}  // namespace zelk
