// Zone location on a page that was rendered in flat colours.
#pragma once

#include "engine/face/page_engine.h"

namespace zelk {

// The request's parse flags are not used.
RECERR palette_page_parse(CPage& page, const ParseRequest& request);

}  // namespace zelk
