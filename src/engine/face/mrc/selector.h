// The selector is the bilevel mask of a page's text and line art.
#pragma once

#include "engine/face/mrc/state.h"

namespace zelk {

// Fills the state's images and regions. `page` is a working copy with a grey or colour picture: its images, zones and
// letters are changed to suit. `scale` is the page's resolution over the one that the selector is to have.
RECERR build_mrc_selector(MrcClass& state, CPage& page, bool fast_binarisation, double scale);

// Each pixel of a grey or colour image becomes the mean of itself and its neighbours to the right and below.
void filter_2x2(CImage& image);

}  // namespace zelk
