// Clears the dashed rules of a receipt.
#pragma once

#include "host/image/components.h"

namespace zelk {

// `ink` are the components of `page`, which is bilevel or flattened grey. Answers whether anything was wiped.
bool wipe_worn_rules(CImage& page, const Components& ink, int text_height);

}  // namespace zelk
