// No classifier knows the sign "№".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads an N beside a small ring over a bar as "№". Each alone, they are "N2", "Ne" or "No".
void restore_numero_signs(const POLY_BASE_ILIST& regions);

}  // namespace zelk
