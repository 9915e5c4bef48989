// Outlines for tests: from pictures drawn in text, from chain codes, and back into pictures.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "host/image/pixels.h"

namespace zelk::test {

// One string per row; '#' is ink.
using InkRows = std::vector<std::string>;

PIXELS pixels_from_rows(const InkRows& rows);
InkRows rows_from_pixels(const PIXELS& image);
InkRows random_rows(int width, int height, int ink_percent, unsigned seed);

// The outermost outlines, with everything inside them, moved by `origin`.
POLY_BASE_LIST trace_rows(const InkRows& rows, I2COORD origin = {});
// Of a picture that holds one shape.
std::unique_ptr<POLY_STEP> trace_shape(const InkRows& rows, I2COORD origin = {});
// Every outline of the list at its place, in a picture of the given size.
InkRows draw_outlines(const POLY_BASE_LIST& outlines, int width, int height);

// From a text of the digits 0 to 3.
std::unique_ptr<POLY_STEP> chain_outline(I2COORD start, std::string_view codes);
std::string chain_codes(const POLY_STEP& outline);
// Starts at the top-left corner.
std::unique_ptr<POLY_STEP> rectangle_outline(const I2BOX& box);

}  // namespace zelk::test
