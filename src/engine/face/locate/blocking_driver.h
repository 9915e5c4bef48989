// Turns the text regions of a decomposed page into text lines, and cleans the edges of the page.
#pragma once

#include "engine/layout/blocking/pipeline.h"

namespace zelk {

// Blocks the horizontal text and, on an Asian page, the vertical text on a turned copy. It fills in the options that
// come from the settings and the page. Answers as block_text_regions does for the horizontal text.
bool real_blocking(const BlockingPage& page, BlockingOptions options);

// Zone location calls blocking through this, so a host may put its own in.
extern "C" decltype(&real_blocking) blocking;

}  // namespace zelk
