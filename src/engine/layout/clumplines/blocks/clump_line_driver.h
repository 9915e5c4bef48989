// Groups the text clumps of a block into characters, lines and blocks, for horizontal and for vertical text.
#pragma once

#include "engine/layout/decomp/maps/cell_map.h"
#include "engine/model/model_fwd.h"

namespace zelk {

struct ClumpLineRequest {
  I2COORD resolution;
  ValueMap* map = nullptr;  // becomes non-zero where the lines lie
  bool raw_clumps = false;
  bool box_levels = false;
};

// The text clumps come back merged into one for each character.
void make_clump_lines(CLUMP_LIST& clumps, const ClumpLineRequest& request);

}  // namespace zelk
