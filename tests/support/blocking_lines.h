// Clumps and text lines made of bare boxes, for tests of blocking that need no outlines.
#pragma once

#include <memory>
#include <vector>

#include "engine/layout/records/region_record.h"

namespace zelk::test {

// Its band is its own rows. A character, if given, becomes its only choice.
std::unique_ptr<CLUMP> box_clump(const I2BOX& box, char16_t character = 0, int distance = 0);

// The boxes of letters that stand on y = baseline + slope * x, 12 wide and 4 apart, from `left` on.
std::vector<I2BOX> letter_boxes(int left, int baseline, int count, int height = 20, double slope = 0);

// Appends a line of such clumps to the region, with its straight fits, a straight baseline, and a height word whose
// x-height is the fitted height.
BK_LINE& add_line(POLY_REGN& region, const std::vector<I2BOX>& boxes);

}  // namespace zelk::test
