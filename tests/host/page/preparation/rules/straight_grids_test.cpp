#include "host/page/preparation/rules/straight_grids.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <initializer_list>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

constexpr double text_height = 28;
constexpr int cells = 5 * 4;
constexpr int marks_per_cell = 5;

// Of every 15 pixels of its rules `inked` are left, and of each rule whose number is in `faint` only two. `bend` is how
// far its rules sink towards their middle.
CImage empty_table(int inked, std::initializer_list<int> faint = {}, int bend = 0) {
  CImage page({900, 700}, {}, 1);
  const auto fill = [&](const tagRECT& area) { page.FillRect(&area, 1); };
  for (int rule = 0; rule < 5; ++rule) {
    const int length = std::ranges::count(faint, rule) > 0 ? 2 : inked;
    for (int x = 100; x < 700; ++x) {
      const int y = 100 + 80 * rule + bend * std::min(x - 100, 700 - x) / 300;
      if (x % 15 < length) fill({x, y, x + 1, y + 2});
    }
  }
  for (int x = 100; x <= 700; x += 120) {
    for (int y = 100; y < 420; ++y) {
      if (y % 15 < inked) fill({x, y, x + 2, y + 1});
    }
  }
  return page;
}

// The points of the sums stand in line.
CImage table_of_sums(int inked, std::initializer_list<int> faint = {}, int bend = 0) {
  CImage page = empty_table(inked, faint, bend);
  const auto fill = [&](const tagRECT& area) { page.FillRect(&area, 1); };
  for (int y = 125; y < 420; y += 80) {
    for (int x = 120; x < 700; x += 120) {
      for (const int digit : {0, 20, 48, 68}) fill({x + digit, y, x + digit + 15, y + 28});
      fill({x + 39, y + 24, x + 43, y + 28});
    }
  }
  return page;
}

TEST(StraightGrids, AreDrawnWholeOrWipedOffWhole) {
  CImage dashed = table_of_sums(7);
  EXPECT_EQ(mend_straight_grids(dashed, Components(dashed), text_height), true);
  EXPECT_EQ(Components(dashed).size(), 1 + cells * marks_per_cell);

  CImage half_gone = table_of_sums(7, {1, 3});
  EXPECT_EQ(mend_straight_grids(half_gone, Components(half_gone), text_height), true);
  EXPECT_EQ(Components(half_gone).size(), cells * marks_per_cell);
}

// A worn rule may be gone right beside the rules that it crosses.
TEST(StraightGrids, NeedNotHangTogetherAtTheirCrossings) {
  CImage torn = table_of_sums(11);
  for (int y = 100; y < 500; y += 80) {
    for (const int row : {y - 3, y + 5}) {
      const tagRECT gap{0, row, 900, row + 1};
      torn.FillRect(&gap, 0);
    }
  }
  EXPECT_EQ(mend_straight_grids(torn, Components(torn), text_height), true);
  EXPECT_EQ(Components(torn).size(), 1 + cells * marks_per_cell);
}

// Without its hairlines, print in a face such as Bodoni falls into stems of all heights and loose feet, which stand in
// line.
TEST(StraightGrids, KeepTheFeetOfBrokenLetters) {
  CImage page = empty_table(7, {1, 3});
  CImage feet(page.size(), {}, 1);
  for (int y = 125; y < 420; y += 80) {
    for (int x = 110; x < 690; x += 24) {
      if ((x + 20) % 120 < 20 || (x + 20) % 120 > 85) continue;  // beside an upright rule
      const tagRECT stem{x, y + 6 * (x / 24 % 3), x + 7, y + 28 - 6 * (x / 24 % 2)};
      const tagRECT foot{x + 9, y + 25, x + 19, y + 28};
      page.FillRect(&stem, 1);
      feet.FillRect(&foot, 1);
    }
  }
  OrImgs(page, feet);
  EXPECT_EQ(mend_straight_grids(page, Components(page), text_height), true);
  AndImgs(page, feet);
  EXPECT_EQ(Components(page).size(), Components(feet).size());
}

// It stands in line, too, and most of the rules are gone. In the second table the rows are as low as they can be.
TEST(StraightGrids, KeepAColumnOfTheNumeralI) {
  for (const auto& [top, height] : {std::pair(125, 28), std::pair(107, 68)}) {
    CImage page = empty_table(7, {1, 3});
    for (int y = top; y < 420; y += 80) {
      const tagRECT numeral{160, y, 164, y + height};
      page.FillRect(&numeral, 1);
    }
    EXPECT_EQ(mend_straight_grids(page, Components(page), text_height), true);
    EXPECT_EQ(Components(page).size(), 4);
  }
}

TEST(StraightGrids, AreLeftAloneWhereTheyAreWholeOrBent) {
  CImage whole = table_of_sums(15);
  EXPECT_EQ(mend_straight_grids(whole, Components(whole), text_height), false);
  CImage bent = table_of_sums(7, {}, 6);
  EXPECT_EQ(mend_straight_grids(bent, Components(bent), text_height), std::nullopt);
}

TEST(StraightGrids, HaveTheirTornCellsClosedAndJoinedOnesLeftOpen) {
  const auto closed_cells = [](const CImage& page) { return Components(page, false).size() - 1; };
  CImage torn = empty_table(13);
  EXPECT_TRUE(close_straight_grids(torn, Components(torn), text_height));
  EXPECT_EQ(closed_cells(torn), cells);

  // Two cells in one, with a letter where the rule would be.
  CImage joined = empty_table(13);
  const tagRECT side{218, 184, 224, 258};
  const tagRECT letter{210, 210, 230, 230};
  joined.FillRect(&side, 0);
  joined.FillRect(&letter, 1);
  EXPECT_TRUE(close_straight_grids(joined, Components(joined), text_height));
  EXPECT_EQ(closed_cells(joined), cells - 1);

  // A label in the upper side of a cell, which stays open there.
  CImage labelled = empty_table(13);
  const tagRECT room{250, 178, 282, 184};
  labelled.FillRect(&room, 0);
  for (const int x : {252, 268}) {
    const tagRECT capital{x, 167, x + 12, 195};
    labelled.FillRect(&capital, 1);
  }
  EXPECT_TRUE(close_straight_grids(labelled, Components(labelled), text_height));
  EXPECT_EQ(closed_cells(labelled), cells - 1);
  EXPECT_EQ(labelled.GetPixel(266, 181), 0);

  // The numeral I above the left border, in the legend of the table.
  CImage topped = empty_table(13);
  const tagRECT numeral{100, 62, 104, 90};
  topped.FillRect(&numeral, 1);
  EXPECT_TRUE(close_straight_grids(topped, Components(topped), text_height));
  EXPECT_EQ(topped.GetPixel(101, 95), 0);

  // Each cell has a box of its own.
  CImage boxes({900, 700}, {}, 1);
  for (int y = 100; y < 420; y += 80) {
    for (int x = 100; x < 700; x += 120) {
      const tagRECT box{x, y, x + 112, y + 72};
      const tagRECT inside = box.grown(-2, -2);
      boxes.FillRect(&box, 1);
      boxes.FillRect(&inside, 0);
    }
  }
  EXPECT_FALSE(close_straight_grids(boxes, Components(boxes), text_height));
}

}  // namespace
}  // namespace zelk
