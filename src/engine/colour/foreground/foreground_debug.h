// Debug pictures of the text colour stage, each behind its own switch.
#pragma once

#include <span>
#include <string_view>

#include "engine/colour/foreground/colour_source.h"

namespace zelk {

// Each word in its colour, on a box of its background; and a window with their numbers.
void Display_run_colors(const CForeground& source, std::span<const ColourRun> runs, std::string_view title);

// A cell without a colour is magenta. A window gives the numbers and the colours in figures.
void Display_cell_colors(const CPage& page);

}  // namespace zelk
