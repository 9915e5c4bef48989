// A place where a line of fixed-pitch text is cut into character cells.
#pragma once

#include <cstdint>

#include "host/base/list.h"

namespace zelk {

// The kind of column that a cut passes through.
enum FP_CHOP_TYPE : std::uint8_t {
  FPCHOP_INK = 0,            // The inside of a character; no cut is ever placed there.
  FPCHOP_BLANK = 1,          // Free of ink, or where two pieces only abut.
  FPCHOP_TOUCH = 2,          // Two clumps touch or overlap.
  FPCHOP_SEGMENT_START = 3,  // The first cut after a wide gap: the step from the cut before is no pitch step.
  FPCHOP_AT_CHOP_POINT = 4,  // Ink, where a cut was expected and the outline has a chop point.
  FPCHOP_INK_BORDER = 5,     // Ink beside a blank or touching column, or where a cut was expected without a chop point.
};

class FP_CHOP : public DLIST_PTR {
 public:
  FP_CHOP(int column, FP_CHOP_TYPE type) : x(column), type_(type) {}

  FP_CHOP_TYPE type() const { return type_; }

  int x;  // A page column.

 private:
  FP_CHOP_TYPE type_;
};

// From left to right.
using FP_CHOP_LIST = DLIST<FP_CHOP>;

}  // namespace zelk
