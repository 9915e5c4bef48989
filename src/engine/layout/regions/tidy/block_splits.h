// Splits text regions whose lines do not form one upright block.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// A wide region that overlaps other text: where the pitch jumps and the next line leaves the block sideways.
void split_by_line_pitch(const TidyPage& page);
// A large region: where all further lines lie beside the block above them.
void split_at_block_shift(const TidyPage& page);

}  // namespace zelk
