// The shapes of the selector, each of which is to get one flat colour.
#pragma once

#include <vector>

#include "engine/colour/mrc/tree_rendering.h"
#include "engine/geometry/outline/chain_outline.h"
#include "host/image/image.h"

namespace zelk {

struct FgObject {
  enum class Verdict {
    dropped,   // it belongs to the background
    coloured,  // it has `color`
    black,     // there was no background round it to compare it with
  };

  bool is_rule() const { return outline->flag(kept_out_mark); }

  POLY_STEP* outline = nullptr;
  tagRECT box;            // in pixels of the selector
  int netArea = 0;        // without its holes
  bool isolated = false;  // its box holds no other ink
  Verdict verdict = Verdict::dropped;
  RGB8 color = {};
  int palette_index = 0;
};

// One for each outermost outline that is text or a ruling line; `selector` is the drawing of those.
std::vector<FgObject> collect_fg_objects(POLY_BASE_LIST& tree, const CImage& selector);

}  // namespace zelk
