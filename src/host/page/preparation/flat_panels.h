// White words on coloured bars, slices and buttons, whose grounds are of one shade each.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// Turns such words to black on white. `white` is the page's own.
void lighten_flat_panels(EditedPage grey, int white, int text_height, bool is_enlarged = false);

}  // namespace zelk
