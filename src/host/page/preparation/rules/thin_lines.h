// Frees letters from the lines of ruled paper and of tables.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// Wipes thin level and upright lines off a page where they run through many letters, as they do on graph paper. The
// rules of a table stay, but letters that stand on them are parted from them if they are many. The page is bilevel, or
// grey with white paper, and `ink` are the components of its ink.
void free_letters_from_thin_lines(EditedPage page, const Components& ink, int text_height);

}  // namespace zelk
