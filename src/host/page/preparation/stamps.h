// Frees text from a stamp that lies over it.
#pragma once

#include "host/image/components.h"

namespace zelk {

// `ink` is that of the same grey page, which has dark ink. Wipes off each stamp that is paler than the text that it
// joins. Answers whether there was one.
bool wipe_stamps(CImage& grey, const Components& ink, int text_height);

}  // namespace zelk
