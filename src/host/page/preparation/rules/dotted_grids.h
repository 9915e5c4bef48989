// Draws the dotted and dashed borders of cells whole.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// `page` is grey with dark text, and as sharp as a screen. Answers whether it has such borders.
bool close_dotted_grids(EditedPage page, int text_height);

}  // namespace zelk
