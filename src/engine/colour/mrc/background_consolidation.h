// Flattens the paper of a background layer to one colour: its grain is most of what the layer costs to store.
#pragma once

#include "host/base/threshold.h"
#include "host/image/image.h"

namespace zelk {

// The most merges in one pass over the colours of a layer.
inline INT_THRESHOLD cpparse_colorconsmax1step{"cpparse_colorconsmax1step", 20};

// The values of sts_nMRCEnableBgConsolidation. Any other counts as `dominant`.
enum class BgConsolidation {
  off = 0,
  dominant = 1,   // a colour that fills nearly all of the picture, or a near white that fills most of it
  large = 2,      // the two commonest colours and the near white, if they are large
  any_white = 3,  // as `dominant`, and any near white outside the blocks of ink
};

// `picture` is grey or colour, and the result has its size and depth.
CImage consolidate_bg(BgConsolidation mode, const CImage& picture, int merge_limit);

}  // namespace zelk
