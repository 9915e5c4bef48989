// Narrow columns often have their headings set sideways.
#pragma once

#include <span>

#include "host/image/image.h"
#include "host/page/cell.h"

namespace zelk {

// left_text or right_text when the ink in `area` is clearly that of sideways words, and text otherwise.
// Which of the two is judged by the ascenders, and can be wrong for a word or two.
ZONETYPE text_direction_in(const CImage& image, const tagRECT& area);
// The same for the boxes of its letters, without dots and commas.
ZONETYPE text_direction_of(std::span<const tagRECT> letters);

}  // namespace zelk
