// Wipes the speck of dirt that makes a small letter as tall as a capital: "sides" would be read as "sideS".
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// `ink` are the components of `page`, which is upright, and bilevel or flattened grey.
void wipe_specks_over_letters(EditedPage page, const Components& ink, double text_height);

}  // namespace zelk
