// Parts small print from the lines that underline it or strike it out.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// Moves each underline that letters reach down to below them, and wipes each line off that runs through the middle of
// words. `page` is grey with dark text, and has the size at which it was drawn: that of a screen, not of a scan.
// Answers whether there were such lines.
bool part_text_from_lines(EditedPage page, int text_height);

}  // namespace zelk
