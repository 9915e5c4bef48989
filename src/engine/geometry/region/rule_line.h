// A ruling line: a table border, a form line, an underline, a row of dots. Column cuts use the same record, in map
// cells rather than pixels while their block is being decomposed.
#pragma once

#include <memory>
#include <string>

#include "engine/geometry/outline/outline_flags.h"
#include "host/base/box.h"
#include "host/base/list.h"

namespace zelk {

class POLY_BASE;

enum class DashKind { solid = 0, dashed = 1, dotted = 2 };

// What the cut search knows about a column cut.
struct CutMeasures {
  int search_divisor = 0;      // 1 from the main search, 2 from the search at another cut's end.
  bool start_settled = false;  // The end was made by a split, or has been searched for a closing cut.
  bool end_settled = false;
  float density = 0;           // Text cells per cell on the side that gave `text_value`.
  float text_value = -1;       // Mean size of the text beside the cut; -1 until measured.
  float value_difference = 0;  // Between the text on its two sides.
  int band_count = -1;         // Text cells inside the cut; -1 until measured.
};

class RULE_LINE : public DLIST_PTR, public CutMeasures {
 public:
  RULE_LINE() = default;
  // A line along an axis, with its length taken from the ends. The box stays empty.
  RULE_LINE(POLY_SHAPE kind, F4COORD from, F4COORD to, float thickness);

  // A copy without members.
  std::unique_ptr<RULE_LINE> replicate() const;

  bool is_horizontal() const { return is_horizontal_rule_shape(shape); }
  bool is_vertical() const { return is_vertical_rule_shape(shape); }

  void move(F4COORD delta);
  // Quarter turns in a frame of the given size. The shape turns too, and `start` stays the left or upper end.
  void rotate_right(I2COORD frame);
  void rotate_left(I2COORD frame);

  // For tracing column cuts: both take the line to be in map cells, and the map's corner to be at `offset`.
  bool touches_interest(I2COORD offset) const;
  std::string debug_str(I2COORD offset) const;

  I2BOX box;      // Around the members.
  F4COORD start;  // The left or upper end of the centre line.
  F4COORD end;
  ISLIST<POLY_BASE> members;  // The outlines that it is made of.
  POLY_SHAPE shape = POLY_SHAPE::ragged;
  float width = 0;  // Across the line.
  float length = 0;
  float full_length = 0;  // Before it was cut.

  DashKind dash_kind = DashKind::solid;
  int dash_length = 0;  // Mean length of the pieces of a broken line.
  int dash_count = 0;
};

using RULE_LINE_LIST = DLIST<RULE_LINE>;
using RULE_LINE_IT = DLIST_ITERATOR<RULE_LINE>;

// The kind that a ruling line has after a quarter turn; other shapes stay.
POLY_SHAPE rotated_shape(POLY_SHAPE shape);

// Keep a list sorted by start point, x or y first. The new line goes in front of its equals.
RULE_LINE* insert_line_xsorted(std::unique_ptr<RULE_LINE> line, RULE_LINE_LIST& list);
RULE_LINE* insert_line_ysorted(std::unique_ptr<RULE_LINE> line, RULE_LINE_LIST& list);

}  // namespace zelk
