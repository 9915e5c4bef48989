// The steps of decomposition that concern the page as a whole.
#pragma once

#include "engine/layout/decomp/entry.h"

namespace zelk {

// The tree must have a root. After a cancel it holds the regions made so far, and the two lists are not filled.
DecompResult decomp_image(const DecompRequest& request);

}  // namespace zelk
