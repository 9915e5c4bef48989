// A column of text, as the column finder builds it up from pieces.

#pragma once

#include "host/base/box.h"
#include "host/base/list.h"

namespace zelk {

struct COLUMN : DLIST_PTR {
  COLUMN() = default;
  explicit COLUMN(const I2BOX& box) : box(box), summed_height(std::max(0, box.height())) {}
  COLUMN(int left, int top, int right, int bottom) : COLUMN(I2BOX(left, top, right, bottom)) {}

  I2BOX box;
  int summed_height = 0;  // of the pieces merged into the column
  int area = 0;
  int line_num = 0;
  int line_height = 0;
  int line_gap = 0;
  bool part_of_table = false;
  bool fixed_pitch = false;
};

using COLUMN_LIST = DLIST<COLUMN>;

}  // namespace zelk
