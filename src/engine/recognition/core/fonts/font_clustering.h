// Sorts the words of the page into fonts.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CLASSIND;

void cluster_word_fonts(POLY_BASE_ILIST& regions, CLASSIND& classes);

}  // namespace zelk
