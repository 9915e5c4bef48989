// The selector of a page without zones, from the engine's own page parse.
#pragma once

#include "engine/face/mrc/state.h"

namespace zelk {

// Uses the parse that zone location left in the page for the layers, or makes one. The state gets its regions, and
// the engine object stays in the page.
RECERR selector_from_page_parse(MrcClass& state, CPage& page, const CImage& bilevel);

}  // namespace zelk
