// Hatched and dotted grounds, as plans, maps and tables have them.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// Wipes such a ground off a page, bilevel or grey with white paper, before it is read as "NNN" and "III". Letters that
// are printed on a hatching paler than they are stay whole. `text_height` is a rough idea of the text's.
void wipe_hatching(EditedPage page, int text_height);

}  // namespace zelk
