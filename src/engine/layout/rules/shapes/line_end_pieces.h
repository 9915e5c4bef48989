// A cut leaves stubs at the ends of lines, which must not be taken for punctuation.
#pragma once

#include <memory>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/geometry/region/rule_line.h"

namespace zelk {

struct EndPiece {
  std::unique_ptr<POLY_BASE> outline;
  RULE_LINE* line = nullptr;
  bool at_start = false;
};

// Takes out the hairline pieces that continue one of the lines. The lines are unchanged, as the cut may yet be undone.
std::vector<EndPiece> take_end_pieces(POLY_BASE_LIST& pieces, RULE_LINE_LIST& rules);
// Lengthens each line by its pieces, which go into the tree beside the line's other members.
void attach_end_pieces_to_rule_lines(std::vector<EndPiece> pieces);

// Deletes the small pieces that sit on an end of one of the lines or lie within its thickness.
void delete_line_end_debris(POLY_BASE_LIST& pieces, const RULE_LINE_LIST& rules);

// Deletes the round corners of a frame whose sides are among the lines. They would be read as "(" or "9" before the
// text beside them.
void delete_round_corners(POLY_BASE_LIST& pieces, const RULE_LINE_LIST& rules);

}  // namespace zelk
