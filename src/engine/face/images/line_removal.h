// Line removal as a service to the engine's own steps.
#pragma once

#include <vector>

#include "host/image/image.h"
#include "host/page/rule_line.h"

namespace zelk {

// Erases the ruling lines of a bilevel image, sparing the letters that touch them, and answers the lines.
std::vector<RLINE> remove_lines_worker(CImage& image);

}  // namespace zelk
