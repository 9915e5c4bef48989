/*
 * Cuts a solid bar along a vertical line: at column 4 this clears one column and leaves two
 * outlines, at column 9 it misses the ink and changes nothing, and the iterator stays at the first
 * outline.
 */
#include <gtest/gtest.h>

#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

TEST(GapCut, OpensAGapOnlyWhereTheLineCrossesInk) {
  const struct {
    int x;
    int outlines;
    const char* row;
  } cases[] = {{4, 2, ".###.###.."}, {9, 1, ".#######.."}};
  for (const auto& each : cases) {
    ClumpLine line({"..........", ".#######..", ".#######..", ".........."});
    CLUMP& clump = line.clump(0);
    auto it = clump.outlines.begin();
    clump.chop_outline_with_gap(line.region(), it, {each.x, 0}, {0, 5});
    EXPECT_EQ(art_of(render_tree(line.region(), 10, 4)), (Art{"..........", each.row, each.row, ".........."}));
    EXPECT_EQ(clump.outlines.size(), each.outlines);
    EXPECT_TRUE(it.at_first());
  }
}

}  // namespace
}  // namespace zelk::test
