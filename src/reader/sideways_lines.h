// Lines of a PDF page that its file turns sideways, such as the title of a chart's axis.
#pragma once

#include <optional>
#include <span>

#include "host/image/image.h"
#include "host/page/page.h"

namespace zelk::reader {

// A line that was wiped off its page's bilevel image.
struct SidewaysLine {
  tagRECT area;
  CImage ink;
};

// Nothing where there is no ink.
std::optional<SidewaysLine> wipe_off(CPage& page, const tagRECT& area);
void draw_again(CPage& page, std::span<const SidewaysLine> lines);

}  // namespace zelk::reader
