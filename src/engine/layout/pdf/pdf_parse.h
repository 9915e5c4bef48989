// Lays out a palette page by its outlines and its text layer.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CLASSAPI;
class PIXELS;

// The ruling lines of the tree must have been separated. The classifier may be null.
void pdf_parse(POLY_BASE_LIST& tree, PIXELS& image, CLASSAPI* classifier, int background_colour);

}  // namespace zelk
