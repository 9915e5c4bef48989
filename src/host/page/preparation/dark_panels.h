// Finds light text on dark ground, be it a table's heading or a whole slide, and redraws it dark on white.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// `image` is bilevel or grey; `text_height` is a rough idea of the body text's, in pixels.
void lighten_dark_panels(EditedPage image, int text_height);

// A white cell or label on a dark ground keeps its own dark text.
bool is_light_box(const Component& hole, int text_height);

}  // namespace zelk
