// Finds the photographs of a palette page, where nearly every pixel is a patch of its own, and paints them in one
// colour so that they are traced as one shape.
#pragma once

#include <optional>

#include "host/page/page.h"

namespace zelk {

// Paints index 255 over them, but only within the images that the PDF file places on the page.
void mark_mixed_colour_areas(const CPage& page, CImage& image);

// One bit for each block of 8 x 8 pixels, set where three pixels or more border on two other colours.
CImage find_mixed_colour_blocks(const CImage& image);

// What lies inside a border of one colour, of which 8 lines at the most count; nothing when there is no such border.
std::optional<tagRECT> find_uniform_frame(const CImage& image);

}  // namespace zelk
