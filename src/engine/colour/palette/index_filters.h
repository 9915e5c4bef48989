// Cleans an 8-bit image of palette indexes before its areas are traced. Images too small for a filter stay as they are.
#pragma once

#include <cstdint>

#include "host/image/image.h"

namespace zelk {

// Closes stripes up to three pixels thick that cross an area of one index, such as a rule or a line of small print.
void fill_index_gaps(CImage& indexes);

// Twice gives each pixel the index that most of its 3 x 3 neighbourhood has.
void majority_filter_index(CImage& indexes);

inline constexpr std::uint8_t colour_edge_value = 125;

// An 8-bit image with `colour_edge_value` where the 3 x 3 neighbourhood has more than one index, and 0 elsewhere.
CImage make_index_edge_image(const CImage& indexes);

}  // namespace zelk
