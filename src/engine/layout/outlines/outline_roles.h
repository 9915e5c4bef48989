// Judges a single outline by its size, its shape and what lies inside it.
#pragma once

#include "engine/geometry/outline/chain_outline.h"
#include "engine/run/parse_flags.h"

namespace zelk {

enum class OutlineRole {
  none,         // a line, a box or a speck that belongs to no text
  frame,        // its inside is to be examined
  character,    // one or more
  holed_word,   // the same with holes, so a stroke through it may be what joins them
  thin_stripe,  // as high as a line of text, but too thin for it unless a rule runs through or under it
};

OutlineRole judge_outline(const POLY_STEP& outline, int dpi, ParseFlags flags);

// Whether the outline is small and runs along an edge or a corner of the container's box.
bool is_frame_debris(const POLY_STEP& outline, const I2BOX& container, int dpi);

}  // namespace zelk
