// Counts the levels from the leaves upwards.

#include "engine/layout/outlines/levels.h"

#include <algorithm>

namespace zelk {

int setup_levels(POLY_BASE& node) {
  int height = 0;
  for (POLY_BASE& child : node.children) height = std::max(height, setup_levels(child) + 1);
  node.set_levels(height);
  return height;
}

}  // namespace zelk
