/*
 * Scans small polygons by row and column and checks the spans, profiles, boxes and areas that come
 * back. polygon() builds the shapes from their corners, and most tests share the L of letter_l, 10
 * wide above y 10 and 20 wide below it. Spans are half-open, so a polygon that ends at y 4 has
 * nothing on row 4.
 */
#include "engine/geometry/region/polygon_scan.h"

#include <gmock/gmock.h>

namespace zelk {
namespace {

using testing::ElementsAre;
using Corners = std::vector<I2COORD>;

const Corners letter_l{{0, 0}, {0, 20}, {20, 20}, {20, 10}, {10, 10}, {10, 0}};

std::unique_ptr<POLY_VECT> polygon(const Corners& corners) {
  auto result = std::make_unique<POLY_VECT>();
  result->setup_from_vertices(corners);
  return result;
}

TEST(PolygonScan, SlantedEdgesAreCrossedAtPixelCentres) {
  const auto triangle = polygon({{0, 0}, {0, 4}, {8, 4}});
  POLY_VECT_RUN_IT scanner(*triangle, false);
  // The slanted edge is x = 2y. Row 1 is sampled at y 1.5, which gives x 3. Column 4 is sampled at
  // x 4.5, which gives y 2.25, so pixel 2 is the first with its centre inside.
  EXPECT_THAT(scanner.scan_line(1), ElementsAre(I2COORD(0, 3)));
  EXPECT_THAT(scanner.scan_column(4), ElementsAre(I2COORD(2, 4)));
  EXPECT_TRUE(scanner.scan_line(4).empty());

  std::vector<int> rights(3, -1);
  // Unlike a span, the profile names the last pixel inside: the edge is at 3, 5 and 7 on rows 1 to
  // 3.
  triangle->right_edge_profile(1, 4, rights);
  EXPECT_THAT(rights, ElementsAre(2, 4, 6));
}

TEST(PolygonScan, BandsOfAnL) {
  EXPECT_THAT(poly_to_boxlist(*polygon(letter_l)), ElementsAre(I2BOX(0, 0, 10, 10), I2BOX(0, 10, 20, 20)));
}

TEST(PolygonScan, NotchesAreFilledUpToTheirLowerRim) {
  // In the third shape the notch has its floor at y 10 and its rims at 0 and 5. Filling stops at
  // 5, so 600 - 20 * 5 = 500 remains. The fourth is the same case upside down, filled down to 15.
  const std::pair<Corners, int> areas_after[] = {
      {letter_l, 300},
      {{{0, 0}, {0, 20}, {30, 20}, {30, 0}, {20, 0}, {20, 10}, {10, 10}, {10, 0}}, 600},
      {{{0, 0}, {0, 20}, {30, 20}, {30, 5}, {20, 5}, {20, 10}, {10, 10}, {10, 0}}, 500},
      {{{0, 0}, {0, 15}, {10, 15}, {10, 10}, {20, 10}, {20, 20}, {30, 20}, {30, 0}}, 500},
  };
  for (const auto& [corners, area] : areas_after) {
    const auto shape = polygon(corners);
    simplify_rect_polygon(*shape);
    EXPECT_EQ(shape->area, area);
    EXPECT_EQ(shape->check_shape(), PolygonCheck::one_run_per_row);
  }
}

TEST(PolygonScan, BoxProfilesAreClippedToTheWindow) {
  const auto shape = polygon(letter_l);
  std::vector<int> lows(2);
  std::vector<int> highs(2);
  shape->lr_profile_box({5, 9, 15, 11}, lows, highs);
  EXPECT_THAT(lows, ElementsAre(5, 5));
  EXPECT_THAT(highs, ElementsAre(10, 15));

  // Column 10 of the L starts at y 10, past the window's bottom 8. Such an empty entry is marked
  // by a low greater than its high.
  shape->tb_profile_box({9, 2, 11, 8}, lows, highs);
  EXPECT_EQ(std::pair(lows[0], highs[0]), std::pair(2, 8));
  EXPECT_GT(lows[1], highs[1]) << "the foot lies below the window";
}

TEST(PolygonScan, PartsBetweenRowsAndColumns) {
  const auto shape = polygon(letter_l);
  I2BOX part;
  shape->sub_box_tbchop(2, 10, part, -100, 100);
  EXPECT_EQ(part, I2BOX(0, 2, 10, 10));

  // No edge lies between the limits; only the fixed method sees that the polygon covers them.
  I2BOX old_part(5, 0, 5, 0);
  I2BOX fixed_part = old_part;
  shape->sub_box_tbchop_old(12, 18, old_part, 3, 8);
  shape->sub_box_tbchop_fix(12, 18, fixed_part, 3, 8);
  EXPECT_EQ(old_part, I2BOX(5, 12, 5, 18));
  EXPECT_EQ(fixed_part, I2BOX(3, 12, 8, 18));

  I2BOX foot(12, -5, 18, 50);
  shape->sub_box_lrchop(foot, BoxSide::top);
  shape->sub_box_lrchop(foot, BoxSide::bottom);
  EXPECT_EQ(foot, I2BOX(12, 10, 18, 20));

  int top = 0;
  int bottom = 50;
  // At x 15 the L runs from y 10 to 20, and both ends of the extent land one inside it.
  shape->split_extent({15, 14}, top, bottom);
  EXPECT_EQ(std::pair(top, bottom), std::pair(11, 19));
}

}  // namespace
}  // namespace zelk
