// Mends the fonts and the spaces of a page whose words have been read.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// False when it was cancelled.
bool postcore_stage(const CorePage& page);

// Checks the font of each chosen word against those of its two neighbours.
void assign3_fonts(const POLY_BASE_ILIST& regions);
// Reads the words marked as changed again, and renews the paths and their noise marks.
void rewatch_changed_words(const CorePage& page);

}  // namespace zelk
