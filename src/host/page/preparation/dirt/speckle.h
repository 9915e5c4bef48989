// Clears a page that is strewn with specks, as poor copies and faxes are.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// `ink` are the components of `page`, which is bilevel or flattened grey. A page with clean margins is left alone, as
// its specks are more likely bits of broken letters.
void wipe_speckle(EditedPage page, const Components& ink, int text_height);

}  // namespace zelk
