// Clears the dark border that a scanner leaves round a sheet smaller than its glass.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// `page` is bilevel or flattened grey, `draft` the same thresholded, and `ink` its components. A picture that reaches
// further into the page stays, and so does a band with light text on it.
void wipe_borders(EditedPage page, const CImage& draft, const Components& ink, int text_height);

}  // namespace zelk
