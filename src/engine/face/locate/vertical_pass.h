// Blocks vertical text as if it were horizontal, on a page turned a quarter to the left.
#pragma once

#include <memory>

#include "engine/layout/blocking/pipeline.h"

namespace zelk {

class CPage;

// Afterwards all regions are upright again, and those of vertical text carry that flag.
void block_vertical_text(const BlockingPage& page, BlockingOptions options);

// A page with the turned image. Its engine object has word boxes and page regions of its own, and shares the other
// regions with that of the image's page.
std::unique_ptr<CPage> make_rotated_page(const PIXELS& image, ParseFlags flags);

}  // namespace zelk
