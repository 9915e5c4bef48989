// Frees the letters that touch a frame or bar too thick for the layout to cut out as a ruling line.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// `page` is bilevel, straight and of the usual scale. The letters lose the pixels that touch the frame.
void free_letters_from_thick_frames(EditedPage page);

}  // namespace zelk
