// Many Asian characters look like frames. Those that stand in line with other characters are taken back as such.
#pragma once

#include <span>

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

// `frames` are members of `outlines`. A character among them is marked in_clump; so is a small container that is
// nothing but such a character, along with its main outline.
void adopt_boxed_characters(const POLY_BASE_LIST& outlines, int dpi, std::span<POLY_BASE* const> frames,
                            ParseFlags flags);

// Its only outline, or the largest if that fills it; null when it has none or holds anything but outlines.
POLY_BASE* region_main_outline(POLY_REGN& region);

}  // namespace zelk
