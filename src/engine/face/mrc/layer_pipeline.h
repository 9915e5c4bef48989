// The MRC separation of one page.
#pragma once

#include "engine/face/mrc/state.h"

namespace zelk {

// Leaves the layers in the new `state`. `page` is a working copy and is changed. A null area is the whole page; any
// other is separated as a page of its own.
RECERR create_mrc_layers(MrcClass& state, CPage& page, MrcRequests requests, const tagRECT* area);

}  // namespace zelk
