// Wipes the holes of a sheet from a file, which a dark scanner lid turns into black discs.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// `page` is bilevel or flattened grey, and `ink` its components. No hole is smaller than a letter.
void wipe_punch_holes(EditedPage page, const Components& ink, int text_height);

}  // namespace zelk
