/*
 * Checks operations on lists of rectangles: subtraction, merging, joining, and conversion to an
 * outline and back. Subtraction is compared with painting the same rectangles into a pixel mask,
 * the rest with results worked out by hand. A rectangle whose top is continuation_mark starts
 * where the one before it ends, so the order of a list matters and such a list must be resolved
 * before its rectangles are used singly.
 */
#include "engine/geometry/rects/rect_algebra.h"

#include <gmock/gmock.h>

#include <random>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/rects/rect_chains.h"
#include "engine/geometry/rects/union_outline.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;
using Rects = std::vector<tagRECT>;

constexpr SliverLimits limits{.min_width = 5, .min_height = 5, .width_divisor = 20, .height_divisor = 20};

Rects random_rects(std::mt19937& random) {
  Rects rects(random() % 8);
  for (tagRECT& rect : rects) {
    // Corners reach 24 and sizes 15, so nothing passes 39 and the 40 by 40 masks hold it all. The
    // list may be empty.
    const I2COORD corner(random() % 25, random() % 25);
    rect = to_rect(I2BOX(corner, corner + I2COORD(1 + random() % 15, 1 + random() % 15)));
  }
  return rects;
}

TEST(RectAlgebra, SubtractionAgreesWithAPixelMask) {
  std::mt19937 random(4);
  for (int round = 0; round < 300; ++round) {
    const Rects rects = random_rects(random);
    const Rects cutters = random_rects(random);
    PIXELS expected(40, 40, 1);
    PIXELS actual(40, 40, 1);
    for (const tagRECT& rect : rects) expected.fill(rect, 1);
    for (const tagRECT& rect : cutters) expected.fill(rect, 0);
    const RectDifference difference = subtract_rects_with_margin(rects, cutters, 0, 0);
    for (const tagRECT& rect : resolve_continuations(difference.rects)) actual.fill(rect, 1);

    ASSERT_EQ(art_of(actual), art_of(expected));
    ASSERT_EQ(difference.changed, IntersectRegions(rects, cutters) > 0);
  }
}

TEST(RectAlgebra, MarginsApplyOnlyWhereTheCutterItselfOverlaps) {
  const Rects rects{{0, 0, 100, 100}};
  // The cutter starts at 101. A margin of 5 would reach 96, but the cutter itself misses the
  // rectangle, so nothing changes.
  EXPECT_FALSE(subtract_rects_with_margin(rects, Rects{{101, 0, 120, 50}}, 5, 5).changed);
  EXPECT_THAT(subtract_rects_with_margin(rects, Rects{{60, 0, 120, 50}}, 5, 2).rects,
              ElementsAre(tagRECT{0, 0, 55, 52}, tagRECT{0, continuation_mark, 100, 100}));
}

TEST(RectAlgebra, SliversAreDroppedOrCutBackToTheirNeighbours) {
  const Rects rects{{0, 0, 40, 50}, {0, continuation_mark, 100, 52}, {200, 0, 203, 50}, {300, 0, 400, 2}};
  // The second piece is 2 high, so it is cut back to the 40 columns of its neighbour and merged.
  // The pieces 3 wide and 2 high stand alone and go.
  EXPECT_THAT(merge_rect_list(rects, limits), ElementsAre(tagRECT{0, 0, 40, 52}));
  EXPECT_THAT(prune_rect_chains(rects, limits), ElementsAre(tagRECT{0, 0, 40, 52}));

  // A thin piece between two wider ones stays as it is.
  const Rects waist{{0, 0, 100, 50}, {20, continuation_mark, 80, 52}, {0, continuation_mark, 100, 90}};
  EXPECT_EQ(merge_rect_list(waist, limits), waist);
}

TEST(RectChains, JoinAcrossSmallGapsAndWidenUpToObstacles) {
  const Rects rects{{0, 0, 200, 100}, {0, 110, 100, 200}, {500, 0, 540, 300}};
  EXPECT_THAT(join_rect_chains(rects, {}, 300, 300), ElementsAre(tagRECT{0, 0, 200, 200}));
  // The lower piece widens from 100 towards 200 but stops at 148, 2 short of the obstacle, and the
  // gap from 100 to 110 goes to the upper piece.
  EXPECT_THAT(join_rect_chains(rects, Rects{{150, 120, 190, 180}}, 300, 300),
              ElementsAre(tagRECT{0, 0, 200, 110}, tagRECT{0, continuation_mark, 148, 200}));
}

TEST(PolygonRects, OutlineOfAUComesBackAsThreeRectangles) {
  // The rectangles overlap, yet their union has just 8 edges, and the way back cuts it into bands
  // at y = 20 without overlaps.
  const RectilinearPath path = rects_to_outline(Rects{{0, 0, 10, 30}, {20, 0, 30, 30}, {5, 20, 25, 30}});
  POLY_VECT polygon;
  EXPECT_EQ(polygon.setup(path.start, path.edges), 8);
  EXPECT_THAT(Poly2Shape(polygon), ElementsAre(tagRECT{0, 0, 10, 20}, tagRECT{20, 0, 30, 20}, tagRECT{0, 20, 30, 30}));
}

}  // namespace
}  // namespace zelk::test
