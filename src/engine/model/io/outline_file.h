// The outline tree with its clumps and candidates as a file, for debugging.
#pragma once

#include <string>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/clump/candidate.h"

namespace zelk {

// False when the file could not be written whole.
bool write_cg_file(const std::string& path, POLY_BASE_LIST& tree, Flags<CLUMPGRP_FLAGS> filter);

}  // namespace zelk
