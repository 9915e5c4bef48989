// Slashes and bars that were taken for an I, an l or a 1, and the other way round.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

struct GRPNCH;

// Whether the stroke, whatever it was read as, goes on below the line and does not lean like a slash.
bool is_bar(const GRPNCH& stroke, bool is_italic);

// A slash leans more than its word, and only a bar goes on below the line.
void restore_slashes_and_bars(const CorePage& page);

}  // namespace zelk
