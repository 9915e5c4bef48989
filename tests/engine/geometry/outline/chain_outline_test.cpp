/*
 * Checks step-chain outlines from setup to editing. An outline is built from direction digits or
 * traced from a picture, then measured, smoothed, turned, simplified or copied, and compared with
 * values worked out by hand or with a picture changed in the same way. Random pictures with fixed
 * seeds cover properties that must hold for any shape, such as closed chains and areas that add up
 * to the ink. The last tests cover the chop points attached to outlines, whose partner links must
 * stay within one copy of the tree.
 */
#include "engine/geometry/outline/chain_outline.h"

#include <gmock/gmock.h>

#include <tuple>

#include "engine/geometry/outline/vertex_polygon.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

TEST(ChainOutline, SetupCancelsReversalsAndMeasures) {
  const struct {
    const char* given;
    const char* kept;
    I2BOX box;
    int area;
  } cases[] = {{"3012", "3012", {0, 0, 1, 1}, 1},       {"0321", "0321", {0, 0, 1, 1}, -1},
               {"30020122", "300122", {0, 0, 2, 1}, 2}, {"030122", "3012", {1, 0, 2, 1}, 1},
               {"7456", "3012", {0, 0, 1, 1}, 1},       {"02", "", {0, 0, 0, 0}, 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.given);
    const auto outline = chain_outline({0, 0}, c.given);
    EXPECT_EQ(chain_codes(*outline), c.kept);
    EXPECT_EQ(outline->box, c.box);
    EXPECT_EQ(outline->area, c.area);
    EXPECT_EQ(outline->is_hole(), c.area < 0);
    EXPECT_EQ(outline->flag(POLY_FLAGS::invalid), c.area == 0);
  }
  // Running twice round the same square closes, yet is not a valid outline.
  EXPECT_TRUE(chain_outline({0, 0}, "30123012")->flag(POLY_FLAGS::invalid));
}

TEST(ChainOutline, ShapeFollowsTheShareOfStraightSteps) {
  const auto small = rectangle_outline({0, 0, 10, 10});
  // Of 40 steps 32 count as straight: each side of 10 loses 2 at its corners.
  EXPECT_EQ(small->line_perimeter(), 32);
  EXPECT_EQ(small->shape_metric(), POLY_SHAPE::smooth);
  EXPECT_EQ(rectangle_outline({0, 0, 30, 30})->shape_metric(), POLY_SHAPE::straight);
  EXPECT_EQ(rectangle_outline({0, 0, 1, 1})->shape_metric(), POLY_SHAPE::ragged);
}

TEST(ChainOutline, TracedNoiseIsValidAndAddsUpToTheInk) {
  for (unsigned seed = 0; seed < 20; ++seed) {
    const InkRows picture = random_rows(30, 20, 30 + 3 * seed, seed);
    int ink = 0;
    for (const std::string& row : picture) ink += std::ranges::count(row, '#');
    for (const POLY_BASE& root : trace_rows(picture)) {
      // Holes have negative area and islands inside them positive area, so the totals of all roots
      // must use up the ink exactly.
      ink -= root.full_area();
      for_each_in_tree(root, [](const POLY_BASE& node) {
        // Feeding the steps back through setup must change nothing, which shows that a traced
        // chain holds no reversals to cancel.
        const auto again = chain_outline(node.start, chain_codes(*node.as<POLY_STEP>()));
        EXPECT_FALSE(node.flag(POLY_FLAGS::invalid));
        EXPECT_EQ(std::tuple(again->area, again->box), std::tuple(node.area, node.box));
      });
    }
    EXPECT_EQ(ink, 0);
  }
}

TEST(ChainOutline, CleanupSmoothsBumpsAndDropsSpecks) {
  const auto outline =
      trace_shape({"...#....", "########", "#.######", "####..##", "####..##", "########", "##.#####"});
  outline->set_flag(POLY_FLAGS::in_clump);
  outline->cleanup();
  // The bump in row 0 is gone and the notch in the last row is filled, leaving 8 by 6 = 48. The
  // one-pixel hole is dropped while the 2 by 2 hole stays, hence 44.
  EXPECT_EQ(outline->box, I2BOX(0, 1, 8, 7));
  EXPECT_EQ(outline->area, 48);
  EXPECT_EQ(outline->two_level_area(), 44);
  EXPECT_TRUE(outline->flag(POLY_FLAGS::in_clump));
}

TEST(ChainOutline, CleanupLeavesEveryOutlineClosed) {
  for (unsigned seed = 0; seed < 100; ++seed) {
    POLY_BASE_LIST outlines = trace_rows(random_rows(16, 16, 55, seed));
    for (POLY_STEP& outline : only<POLY_STEP>(outlines)) {
      outline.cleanup();
      // The last point plus the last step must lead back to the start; an edit that drops an
      // unbalanced step would break this.
      ASSERT_EQ(outline.points().back() + outline.step(outline.count - 1), outline.start) << seed;
    }
  }
}

TEST(ChainOutline, TurningMatchesTheTurnedPicture) {
  const InkRows picture = random_rows(9, 6, 70, 1);
  InkRows turned(9, std::string(6, '.'));
  for (int y = 0; y < 6; ++y) {
    // The right edge becomes the top: pixel (8, 0) goes to (0, 0), a quarter turn anticlockwise.
    // The rotation calls take the size before the turn, so it is 9 by 6 going and 6 by 9 coming
    // back.
    for (int x = 0; x < 9; ++x) turned[8 - x][y] = picture[y][x];
  }
  POLY_BASE_LIST outlines = trace_rows(picture);
  for (POLY_BASE& outline : outlines) outline.rotate_left({9, 6}, true);
  EXPECT_EQ(draw_outlines(outlines, 6, 9), turned);
  for (POLY_BASE& outline : outlines) outline.rotate_right({6, 9}, true);
  EXPECT_EQ(draw_outlines(outlines, 9, 6), picture);
}

TEST(ChainOutline, SimplifyKeepsStraightEdgesExact) {
  const auto square = rectangle_outline({0, 0, 10, 10});
  EXPECT_THAT(square->simplify(2),
              ElementsAre(I2COORD(0, 10), I2COORD(10, 0), I2COORD(0, -10), I2COORD(-9, 0), I2COORD(-1, 0)));
  EXPECT_THAT(rectangle_outline({0, 0, 1, 1})->simplify(2), ElementsAre(I2COORD()));
  POLY_VECT scaled;
  // A side of 41 comes out as 11, a quarter of it rounded up.
  scaled.setup({0, 0}, rectangle_outline({0, 0, 41, 41})->simplify(4, 2));
  EXPECT_EQ(scaled.box, I2BOX(0, 0, 11, 11));
}

TEST(ChainOutline, ALargeFrameWithCutCornersIsARoundedBox) {
  InkRows picture(300, std::string(300, '#'));
  EXPECT_FALSE(trace_shape(picture)->check_rbox_shape());
  for (int y = 0; y < 300; ++y) {
    for (int x = 0; x < 300; ++x) {
      // Cuts a triangle with legs of 40 pixels off each corner.
      if (std::min(x, 299 - x) + std::min(y, 299 - y) < 40) picture[y][x] = '.';
    }
  }
  EXPECT_TRUE(trace_shape(picture)->check_rbox_shape());
}

TEST(ChainOutline, ACopyHasItsOwnSeamsThroughItsOwnHoles) {
  const auto source = trace_shape({"###", "#.#", "###"});
  POLY_STEP& hole = *source->children.front()->as<POLY_STEP>();
  // Index -1 counts back from the start of the 12-step outline, so it is stored as 11, the point
  // (1, 0).
  CHOP_DETAIL::save_minormax({1, 0}, 1, false, *source, -1, source->chop_pts())
      ->set_partner(CHOP_DETAIL::save_minormax({1, 1}, -1, false, hole, 0, hole.chop_pts()), 3);
  POLY_STEP copy;
  copy = *source;
  source->demap_chops();

  const CHOP_PT& point = *copy.chop_pts().front();
  EXPECT_EQ(point.index, 11);
  EXPECT_TRUE(point.is_mutual() && source->chop_pts().front()->is_mutual());
  // The partner must lie on the copy's own hole; a link to the source's hole would tie the two
  // trees together.
  EXPECT_EQ(point.partner->outline, copy.children.front());
  EXPECT_FALSE(point.flag(CHOP_FLAGS::detailed));
  copy.markup_bad_chops(false);
  EXPECT_FALSE(point.is_dead());

  // Breaking the link on one side leaves the pair no longer mutual, and both points are then
  // removed, from the outline and from its hole.
  point.partner->partner = nullptr;
  copy.markup_bad_chops(false);
  copy.remove_bad_chops();
  EXPECT_TRUE(copy.chop_pts().empty() && copy.children.front()->as<POLY_STEP>()->chop_pts().empty());
}

// As a white letter on a black panel does, or a letter in a ring.
TEST(ChainOutline, ACopyHasItsOwnSeamsAtAnyDepth) {
  const auto ring = trace_shape({"#####", "#...#", "#.#.#", "#...#", "#####"});
  POLY_STEP& hole = *ring->children.front()->as<POLY_STEP>();
  POLY_STEP& dot = *hole.children.front()->as<POLY_STEP>();
  CHOP_DETAIL::save_minormax({2, 2}, 1, false, dot, 3, dot.chop_pts())
      ->set_partner(CHOP_DETAIL::save_minormax({2, 3}, -1, false, dot, 0, dot.chop_pts()), 1);

  // The same pair is copied with zero, one and two outlines around it, and the source's links must
  // survive each copy for the next round.
  for (POLY_STEP* source : {&dot, &hole, ring.get()}) {
    POLY_STEP copy;
    copy = *source;
    source->demap_chops();
    POLY_BASE* innermost = &copy;
    while (!innermost->children.empty()) innermost = innermost->children.front();
    const CHOP_PT& point = *innermost->as<POLY_STEP>()->chop_pts().front();
    EXPECT_TRUE(point.is_mutual() && dot.chop_pts().front()->is_mutual());
    EXPECT_EQ(point.partner->outline, innermost);
  }
}

TEST(ChopPoint, APartnerSwitchesOnlyForACheaperCut) {
  CHOP_DETAIL a, b, c;
  b.set_partner(&c, 5);
  a.set_partner(&b, 7);
  EXPECT_EQ(b.partner, &c);
  a.set_partner(&b, 4);
  EXPECT_EQ(b.partner, &a);

  b.set_vpartner(&c, 5);
  a.set_vpartner(&b, 4);
  // b now points to a, while a and c both still point to b; nothing points to c any more.
  EXPECT_THAT((std::array{a.vrefs, b.vrefs, c.vrefs}), ElementsAre(1, 2, 0));
}

}  // namespace
}  // namespace zelk::test
