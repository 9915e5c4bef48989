// Wipes off the thin slanting and curved strokes that somebody drew through text: rings round words, arrows, scribbles.
#pragma once

#include "host/page/preparation/edited_page.h"

namespace zelk {

// `page` is bilevel, straight and of the usual scale. Level and upright strokes are left to the search for ruling
// lines.
void wipe_pen_strokes_in_text(EditedPage page);

}  // namespace zelk
