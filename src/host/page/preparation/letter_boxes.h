#pragma once

#include <vector>

#include "host/page/letter_boxes.h"
#include "host/page/preparation/edited_page.h"

namespace zelk {

// Wipes the boxes for single letters off the page and leaves the letters. A frame or rule round each letter makes a
// region of its own, and a letter that stands alone is hard to read. The cells of a table stay: their rules run on.
// `page` is bilevel, straight and of the usual scale.
std::vector<LetterBoxes> wipe_letter_boxes(EditedPage page);

}  // namespace zelk
