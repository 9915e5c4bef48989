// Wipes bar codes off a page.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// The bars would pass for tall letters, set the size of the text and be read as "III". They may run any way and be
// white on black, and the figures printed below them stay. `page` is bilevel or grey. Returns whether there were any.
bool wipe_bar_codes(EditedPage page);

}  // namespace zelk
