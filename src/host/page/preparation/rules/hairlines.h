// Mends the ink of worn print.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// Joins the halves of letters that a broken hairline has left one above the other, such as the bowl and the loop of a
// "g". The page is bilevel, and `ink` are the components of its set pixels.
void bridge_broken_hairlines(EditedPage page, const Components& ink, double text_height);

}  // namespace zelk
