// Writes the characters of a page parse to a box file, for comparison with the ground truth.
#pragma once

#include <string>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// One box for each clump that has a candidate. False when the file cannot be written.
bool write_pparse_boxes(const std::string& path, const POLY_BASE_ILIST& regions);

}  // namespace zelk
