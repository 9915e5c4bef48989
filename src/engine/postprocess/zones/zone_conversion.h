// Turns the engine's regions into the page's OCR zones.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"
#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// Adds text and graphic zones, brings those that stand on the page up to date, and sorts them all by their order.
// The palette may be null. Fails only on a page without a bilevel image.
RECERR ZConv(POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, CPage& page, const Palette* palette,
             PageDescriptor descriptor, ParseFlags flags, bool table_text_apart);

}  // namespace zelk
