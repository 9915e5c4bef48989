// Gives every region its final box and polygon.
#pragma once

#include "engine/layout/records/blocking_page.h"

namespace zelk {

// After a cancelled pass, text regions may still lack their BK_REGN.
void boxize_regions(const BlockingPage& page, const BlockingOptions& options);

}  // namespace zelk
