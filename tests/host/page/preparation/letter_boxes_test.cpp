#include "host/page/preparation/letter_boxes.h"

#include <gtest/gtest.h>

namespace zelk {
namespace {

// Two rows of boxes, of which the lower one may continue the upper one, as in a table.
CImage boxes(int columns, int row_distance) {
  constexpr int side = 50;
  constexpr int line = 2;
  CImage page({800, 400}, {}, 1);
  for (const int top : {100, 100 + row_distance}) {
    for (int column = 0; column < columns; ++column) {
      const tagRECT outer = tagRECT{0, 0, side + line, side + line}.moved(100 + column * side, top);
      const tagRECT inner = outer.grown(-line, -line);
      page.FillRect(&outer, 1);
      page.FillRect(&inner, 0);
    }
  }
  return page;
}

// The figures in a table's cells are numbers of their own.
TEST(LetterBoxes, AreFoundInAFormButNotInATable) {
  CImage form = boxes(8, 120);
  EXPECT_EQ(wipe_letter_boxes(form).size(), 2);
  CImage table = boxes(8, 50);
  EXPECT_TRUE(wipe_letter_boxes(table).empty());
}

}  // namespace
}  // namespace zelk
