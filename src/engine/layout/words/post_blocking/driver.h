// The last work on lines and words before the recognition core.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class BK_WORD;
class CLetterCont;

// `zpx_letters` is another reading of the page, or null. Stops early when the run is cancelled.
void post_blocking(POLY_BASE_ILIST& regions, DLIST<BK_WORD>& height_words, CLetterCont* zpx_letters);

}  // namespace zelk
