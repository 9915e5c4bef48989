// Decides which colour outlines are boxes, and tidies their tree so that each box on the page is one node.
#pragma once

#include <optional>

#include "engine/geometry/outline/outline_node.h"
#include "host/base/threshold.h"
#include "host/image/image.h"

namespace zelk {

// How far from its side the border of a box may stray, as a share of its size.
inline DOUBLE_THRESHOLD cpparse_boxmargin{"cpparse_boxmargin", 0.035};

// Marks the boxes in a tree of polygons of positive area, straightens their notches and erases their borders from the
// edge image, which may be null.
void classify_color_regions(POLY_BASE& root, CImage* edges);

void tidy_color_regions(POLY_BASE& root, bool textual_pdf);

// The palette colour that covers the largest area among the node's children; boxes count only when asked for.
std::optional<int> prevailing_child_colour(const POLY_BASE& node, bool with_boxes);

}  // namespace zelk
