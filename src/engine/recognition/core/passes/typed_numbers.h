// Many typewriters have no key for the 1, and some have none for the 0. Their typists wrote "l942" and "lOO".
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Reads an l, an i and an O of typewritten numbers as the figures that they stand for, unless the page shows that its
// typewriter has a 1.
void read_typed_numbers(const CorePage& page);

}  // namespace zelk
