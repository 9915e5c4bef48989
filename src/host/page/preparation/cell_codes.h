// Wipes stacked and square codes off a page.
#pragma once

#include "host/image/image.h"

namespace zelk {

// The cells of such a code, black or white, would be measured as letters. `page` is bilevel or has 8 bits. Returns
// whether there was one.
bool wipe_cell_codes(CImage& page);

}  // namespace zelk
