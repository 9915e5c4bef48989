// A typewriter's full stop can be a heavy blot or a worn ring: "help." would be read as "helpo", and "3." as "30" or
// "3°".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Whether the full stops of the page are as heavy as those of a worn typewriter. Those of word processors never are.
bool has_heavy_stops(const POLY_BASE_ILIST& regions);

// Reads a mark on the baseline behind a character as a full stop, or a comma if it hangs lower, where it is too small
// for what it was read as and a classifier offers a dot. Only on pages whose other stops are heavy, too.
void restore_heavy_stops(const POLY_BASE_ILIST& regions);

}  // namespace zelk
