// Groups the text clumps of a block into characters, lines and blocks, for horizontal and for vertical text.
#pragma once

#include <functional>
#include <span>

#include "engine/layout/records/cell_map.h"
#include "engine/model/model_fwd.h"

namespace zelk {

struct CLUMPBLOCK;

struct ClumpLineRequest {
  I2COORD resolution;
  ValueMap* map = nullptr;  // becomes non-zero where the lines lie, and everywhere when there are none
  bool raw_clumps = false;  // they come from the page's outlines: slivers are left out, and noise may be deleted
  bool box_levels = false;  // the levels of a line are the edges of its box
  // Sees the horizontal and then the vertical blocks, all in page coordinates. Not called for a mere few characters.
  std::function<void(std::span<CLUMPBLOCK* const>)> on_blocks = nullptr;
};

// The text clumps come back merged into one for each character.
void make_clump_lines(CLUMP_LIST& clumps, const ClumpLineRequest& request);

}  // namespace zelk
