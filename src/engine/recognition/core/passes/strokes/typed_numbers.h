// Many typewriters have no key for the 1, and some none for the 0: their typists wrote "l942" and "lOO".
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Reads the figures that such letters stand for. What the typewriter lacks shows in the numbers of the page.
void read_typed_numbers(const CorePage& page);

}  // namespace zelk
