// What is left in a paragraph of the frames and rules that run through it and beyond.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CPage;

// Deletes from the tagged paragraphs the outlines that reach an edge and belong to no letter of the text layer. The
// sides of a frame round a word would be read as I and l. The page's tags must have been made into regions.
void drop_cut_frames(POLY_BASE& root, const CPage& page);

}  // namespace zelk
