// Wipes the bars that a sorting machine reads off an envelope.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// They are no higher than letters and would be read as "IlIIl". `page` is bilevel or grey, with white paper, and `ink`
// holds its shapes.
void wipe_postal_codes(EditedPage page, const Components& ink);

}  // namespace zelk
