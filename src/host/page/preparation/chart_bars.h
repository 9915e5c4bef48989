// Wipes the upright bars of a chart off a page.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// Narrow bars would pass for tall letters, set the size of the text and be read as "III". `page` is bilevel or grey,
// with white paper, `ink` is bilevel, and `shapes` are its components. `text_height` is a rough idea of the text's.
// Returns whether there were any.
bool wipe_chart_bars(EditedPage page, const CImage& ink, const Components& shapes, int text_height);

}  // namespace zelk
