// Clears the dashed rules of a receipt.
#pragma once

#include "host/image/components.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// `ink` are the components of `page`, which is bilevel or flattened grey. Answers whether anything was wiped.
bool wipe_worn_rules(EditedPage page, const Components& ink, int text_height);

}  // namespace zelk
