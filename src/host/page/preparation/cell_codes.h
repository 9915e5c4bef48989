// Wipes stacked and square codes off a page.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// The cells of such a code, black or white, would be measured as letters. `page` is bilevel or has 8 bits. Returns
// whether there was one.
bool wipe_cell_codes(EditedPage page);

}  // namespace zelk
