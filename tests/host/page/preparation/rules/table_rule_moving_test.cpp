#include "host/page/preparation/rules/table_rule_moving.h"

#include <gtest/gtest.h>

namespace zelk {
namespace {

// A seam through the tails of "Jäger" would leave "Jäaer".
TEST(TableRuleMoving, PartsLettersThatStandOnARuleButCutsNoneThatCrossesIt) {
  constexpr int text_height = 20;
  CImage page({400, 300}, {}, 1);
  const auto draw = [&](const tagRECT& box) { page.FillRect(&box, 1); };
  for (const int y : {20, 100, 180, 260}) draw({20, y, 382, y + 2});
  for (const int x : {20, 200, 380}) draw({x, 20, x + 2, 262});
  draw({100, 80, 104, 100});
  draw({120, 88, 124, 114});
  draw({188, 140, 214, 144});
  const CImage wiped = move_table_rules(ThinLines(page, text_height)).wiped;
  EXPECT_EQ(wiped.GetPixel(102, 100), 1);
  EXPECT_EQ(wiped.GetPixel(122, 100), 0);
  EXPECT_EQ(wiped.GetPixel(201, 142), 0);
}

}  // namespace
}  // namespace zelk
