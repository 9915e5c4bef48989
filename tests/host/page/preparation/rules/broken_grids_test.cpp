#include "host/page/preparation/rules/broken_grids.h"

#include <gtest/gtest.h>

#include "host/image/components.h"

namespace zelk {
namespace {

// Letters stand in its cells, and in the margin a row of leaders and a column of strokes, which are no grid.
TEST(BrokenGrids, TheirRulesAreClosedAndNothingElse) {
  constexpr double text_height = 28;
  CImage page({900, 700}, {}, 1);
  const auto fill = [&](const tagRECT& area) { page.FillRect(&area, 1); };
  for (int dash = 0; dash < 610; dash += 12) {
    for (int y = 100; y <= 500; y += 80) fill({100 + dash, y, 108 + dash, y + 2});
    for (int x = 100; x <= 700; x += 150) {
      if (dash < 400) fill({x, 100 + dash, x + 2, 108 + dash});
    }
    fill({100 + dash, 600, 106 + dash, 604});
  }
  for (int y = 125; y < 500; y += 80) {
    for (int x = 130; x < 700; x += 150) {
      for (const int letter : {0, 25, 50}) fill({x + letter, y, x + letter + 15, y + 28});
    }
    fill({800, y, 804, y + 28});
  }
  EXPECT_TRUE(mend_broken_grids(page, Components(page), text_height));
  constexpr int grid = 1;
  constexpr int letters = 5 * 4 * 3;
  constexpr int leaders = 51;
  constexpr int strokes = 5;
  EXPECT_EQ(Components(page).size(), grid + letters + leaders + strokes);
}

TEST(BrokenGrids, AreWipedOffWhereOnlySpecksAreLeft) {
  CImage page({900, 700}, {}, 1);
  const auto fill = [&](const tagRECT& area) { page.FillRect(&area, 1); };
  for (int step = 0; step < 610; step += 15) {
    for (int y = 100; y <= 500; y += 80) fill({100 + step, y, 102 + step, y + 2});
    for (int x = 100; x <= 700 && step <= 400; x += 150) fill({x, 100 + step, x + 2, 102 + step});
  }
  for (int y = 125; y < 500; y += 80) {
    for (int x = 130; x < 700; x += 150) {
      fill({x, y, x + 15, y + 28});
      fill({x + 25, y + 23, x + 30, y + 28});  // a full stop
    }
  }
  EXPECT_TRUE(mend_broken_grids(page, Components(page), 28));
  EXPECT_EQ(Components(page).size(), 5 * 4 * 2);
}

// As the cane seat of a chair in a picture.
TEST(BrokenGrids, AWovenSurfaceIsNone) {
  CImage page({900, 700}, {}, 1);
  const auto fill = [&](const tagRECT& area) { page.FillRect(&area, 1); };
  for (int y = 100; y < 660; y += 28) {
    for (int x = 100; x < 660; x += 28) fill({x + 7, y + 7, x + 21, y + 21});
  }
  for (int strand = 100; strand < 660; strand += 56) {
    for (int dash = 100; dash < 660; dash += 14) {
      fill({dash, strand, dash + 10, strand + 2});
      fill({strand, dash, strand + 2, dash + 10});
    }
  }
  EXPECT_FALSE(mend_broken_grids(page, Components(page), 28));
}

}  // namespace
}  // namespace zelk
