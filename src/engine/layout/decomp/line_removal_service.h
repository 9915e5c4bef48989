// Finds the ruling lines of an image area by themselves, without decomposing it.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/geometry/region/rule_line.h"

namespace zelk {

class CImage;
class PIXELS;

// The bit numbers cross the exported interface.
enum class LineRemovalFlag {
  forced = 0,      // even the shortest, stoutest strokes
  long_only = 1,   // from a fifth of an inch, and never a character
  horizontal = 2,  // with both directions, or neither, all lines are sought
  vertical = 3,
  detect_only = 4,  // the caller leaves the lines in the image
  black_only = 5,
  white_only = 6,
};
using LineRemovalFlags = Flags<LineRemovalFlag>;

// Fills the regions of the tree with the image's outlines and separates the lines from them. A `min_length` other than
// 0 overrides the one that the mode implies. With `given_lines`, only lines that lie on one of those are accepted.
void run_line_removal(PIXELS& image, POLY_BASE_LIST& tree, LineRemovalFlags mode, int min_length,
                      RULE_LINE_LIST* given_lines);

// A page that is all one block of text.
POLY_BASE_LIST make_block_tree(const PIXELS& image);

// Erases the ruling lines of a bilevel image, sparing the letters that touch them. Answers whether there were any.
bool remove_lines_worker(CImage& image);

}  // namespace zelk
