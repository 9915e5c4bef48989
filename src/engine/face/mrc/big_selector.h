// A selector at two or three times the resolution, whose letters have smoother edges than the scan's.
#pragma once

#include "engine/face/mrc/state.h"

namespace zelk {

// The state has its selector, of which `selector` is a copy. `big` is set only on success.
RECERR build_big_selector(const MrcClass& state, const CPage& page, const CImage& selector, CImage& big);

}  // namespace zelk
