// On a textual PDF page, settles which text next to or inside a new graphics region belongs to it.
#pragma once

#include <optional>
#include <vector>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

struct AbsorbedCaptions {
  std::vector<POLY_REGN*> texts;
  std::optional<I2BOX> with_graphic;  // the rectangle around them and the graphic; none beside a sliver or a full page
};

// Small lone text regions of the block that lie close to the graphic become CGRR, so that they do not count as text
// while the graphic is decided.
AbsorbedCaptions absorb_caption_regions(POLY_REGN& block, const POLY_REGN& graphic, int y_resolution);

// Once the graphic is decided, its captions are text of the block again, and it becomes the rectangle around itself and
// them. Left in a graphic that stays, the heading above a photograph and the zeros in the shaded cells of a form would
// not be read in their place. As a rectangle from the start, it would take the words between its parts, such as the
// "Yes" between two check boxes.
void give_back_captions(POLY_REGN& block, POLY_REGN& graphic, const AbsorbedCaptions& captions);

// Turns swallowed text back into TEXT regions of the block: that below a NONB region, or else that within its box.
void restore_text_in_graphics(POLY_REGN& block, POLY_REGN& graphic);

}  // namespace zelk
