// Settles shapes so broad that flattening would take them for tinted ground and leave only pieces of their edges.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// Makes grey or coloured headline letters black, and wipes off solid shapes that are no letters, such as the disc of a
// logo. `text_height` is a rough idea of the body text's, in pixels.
void settle_large_shapes(EditedPage page, int text_height);

}  // namespace zelk
