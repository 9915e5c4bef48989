// Cuts fixed-pitch lines into their character cells.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CLASSAPI;
class PIXELS;

// The classifier may be null.
void eggslice_fixed_pitch(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions);
void eggslice_dot_matrix(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions);

}  // namespace zelk
