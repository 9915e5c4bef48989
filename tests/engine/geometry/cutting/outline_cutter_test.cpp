/*
 * Cuts outlines in two, along a straight line or along a stored seam, and joins loose outline
 * stretches back into closed shapes. Small shapes are traced from rows of characters and the
 * pieces drawn back into rows, so that each ink pixel can be accounted for. The two output lists
 * keep a fixed side: the piece in the first has a positive cross product with the cut's vector,
 * which is the right for a downward cut and the left for an upward one.
 */
#include "engine/geometry/cutting/outline_cutter.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "engine/geometry/cutting/segment_joiner.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

// Holes count against the area: a 20 by 20 square with a 10 by 10 hole gives 300.
int area_of(const POLY_BASE_LIST& outlines) {
  int area = 0;
  for (const POLY_BASE& outline : outlines) area += outline.full_area();
  return area;
}

// The point has to be one of the outline's own points; otherwise the index would be one past the
// last.
CutPoint point_on(const POLY_STEP& outline, I2COORD point) {
  const std::vector<I2COORD> points = outline.points();
  return {static_cast<int>(std::ranges::find(points, point) - points.begin()), point, static_cast<float>(point.x)};
}

// A vertical cut from `top` down to `bottom`, whose points go to the list.
void add_cut(CHOP_PT_LIST& list, POLY_STEP& upper, I2COORD top, POLY_STEP& lower, I2COORD bottom) {
  CHOP_DETAIL* end = CHOP_DETAIL::save_minormax(bottom, -1, false, lower, point_on(lower, bottom).index, list);
  end->set_partner(CHOP_DETAIL::save_minormax(top, 1, false, upper, point_on(upper, top).index, list), 0);
}

void add_cut(CHOP_PT_LIST& list, POLY_STEP& outline, I2COORD top, I2COORD bottom) {
  add_cut(list, outline, top, outline, bottom);
}

// Twenty-seven squares less two one-pixel holes, so 25 of ink. The holes are in columns 1 and 7,
// and a cut between them leaves one in each piece.
const InkRows two_rings = {"#########", "#.#####.#", "#########"};

TEST(OutlineCutter, VerticalCutsDivideRandomShapesExactly) {
  for (unsigned seed = 0; seed < 60; ++seed) {
    const InkRows picture = random_rows(14, 10, 85, seed);
    // Tracing can give several outlines, and all of them have to go through the cut before the
    // halves are compared. The cut runs from -1 to 11 and so clears the ten rows at both ends.
    POLY_BASE_LIST outlines = trace_rows(picture), right, left;
    while (auto outline = outlines.pop_front())
      chop_outline(std::move(outline), {7, -1}, {0, 12}, {0, 12}, right, left);

    InkRows left_half = picture, right_half = picture;
    // Blanks columns 7 to 13 for the left half; the next loop blanks 0 to 6 for the right half.
    for (std::string& row : left_half) row.replace(7, 7, 7, '.');
    for (std::string& row : right_half) row.replace(0, 7, 7, '.');
    EXPECT_EQ(draw_outlines(left, 14, 10), left_half) << seed;
    EXPECT_EQ(draw_outlines(right, 14, 10), right_half) << seed;
  }
}

TEST(OutlineCutter, SlantedCutsOfARingKeepItsInk) {
  for (const I2COORD vector : {I2COORD(7, 30), I2COORD(-9, 30), I2COORD(30, 11), I2COORD(-20, -28), I2COORD(30, 30)}) {
    auto ring = rectangle_outline({20, 20, 40, 40});
    // The chain runs right, down, left and up, ten steps each, and makes a hole from 25 to 35 in
    // the square from 20 to 40.
    ring->add_child(chain_outline({25, 25}, "0000000000333333333322222222221111111111"));
    POLY_BASE_LIST first, second;
    // Starting half a vector before the centre makes each cut pass through the middle, whatever
    // its slant. The ring of 300 therefore falls into halves of about 150, with a margin for the
    // stepped edge.
    chop_outline(std::move(ring), I2COORD(30, 30) - vector / 2, vector, vector, first, second);
    ASSERT_TRUE(first.has_one_member() && second.has_one_member());
    EXPECT_NEAR(area_of(first), 150, 20);
    EXPECT_NEAR(area_of(second), 150, 20);
    EXPECT_GT((first.front()->box.centre() - second.front()->box.centre()).cross(vector), 0);
  }
}

TEST(OutlineCutter, AnOutlineThatIsNotDividedIsFiledWhole) {
  // Ending inside, running along an edge, and missing it.
  for (const auto& [start, vector] :
       {std::pair<I2COORD, I2COORD>{{3, -1}, {0, 2}}, {{0, -1}, {0, 5}}, {{-4, 0}, {0, 3}}}) {
    POLY_BASE_LIST first, second;
    chop_outline(trace_shape(two_rings), start, vector, vector, first, second);
    // An undivided shape goes to the first list with both holes, whichever side of the line it is
    // on.
    EXPECT_TRUE(second.empty());
    EXPECT_EQ(draw_outlines(first, 9, 3), two_rings);
  }
}

TEST(OutlineCutter, AnUndoneCutKeepsTheHolesAndEarlierMembers) {
  POLY_BASE_LIST first, second;
  second.push_back(rectangle_outline({20, 0, 21, 1}));
  // Only the corner (0, 0) lies beyond this cut, which is too little for a piece.
  chop_outline(trace_shape(two_rings), {2, -1}, {-5, 4}, {-5, 4}, first, second);
  // The 25 of the shape and the 1 of the square that was already in the list. Two members in total
  // mean that the corner did not become a piece; which list gets the shape is left open.
  EXPECT_EQ(area_of(first) + area_of(second), 26);
  EXPECT_EQ(first.size() + second.size(), 2);
}

TEST(OutlineCutter, ASeamCutKeepsHolesAndOtherSeamsWithTheirPieces) {
  auto outline = trace_shape(two_rings);
  CHOP_PT_LIST seam;
  // This is the seam to cut along. The two added to the outline's own list are bystanders, whose
  // points must be sorted out between the pieces.
  add_cut(seam, *outline, {4, 0}, {4, 3});
  add_cut(outline->chop_pts(), *outline, {6, 0}, {6, 3});
  add_cut(outline->chop_pts(), *outline, {3, 0}, {5, 3});  // Its ends land on different pieces.
  POLY_BASE_LIST first, second;
  ASSERT_TRUE(chop_pt_outline(std::move(outline), seam, {0, -3}, first, second));

  EXPECT_THAT(draw_outlines(first, 9, 3), ElementsAre("####.....", "#.##.....", "####....."));
  EXPECT_THAT(draw_outlines(second, 9, 3), ElementsAre("....#####", "....###.#", "....#####"));
  // The seam at 6 belongs wholly to the right piece. The slanted one would have its ends on
  // different pieces, so it is dropped from both.
  EXPECT_TRUE(first.front()->as<POLY_STEP>()->chop_pts().empty());
  const POLY_STEP& right = *second.front()->as<POLY_STEP>();
  EXPECT_EQ(right.levels, 1);
  ASSERT_EQ(right.chop_pts().size(), 2);
  for (const CHOP_PT& point : right.chop_pts()) {
    EXPECT_TRUE(point.is_mutual() && point.outline == &right);
    // The right piece has a new sequence of points, so stored indices have to be worked out again
    // to match their positions.
    EXPECT_EQ(right.points()[point.index], point.pos);
  }
}

TEST(OutlineCutter, ASeamCutKeepsTheInkInsideARing) {
  auto ring = trace_shape({"#########", "#.......#", "#.....#.#", "#.......#", "#########"});
  POLY_STEP& hole = *ring->children.front()->as<POLY_STEP>();
  CHOP_PT_LIST seam;
  // Because of the hole, the seam needs two cuts: one through the lower wall from 4 to 5 and one
  // through the upper wall from 0 to 1. The dot touches neither and must follow the right-hand
  // piece that surrounds it.
  add_cut(seam, hole, {4, 4}, *ring, {4, 5});
  add_cut(seam, *ring, {4, 0}, hole, {4, 1});
  POLY_BASE_LIST first, second;
  ASSERT_TRUE(chop_pt_outline(std::move(ring), seam, {0, -5}, first, second));
  EXPECT_THAT(draw_outlines(first, 9, 5), ElementsAre("####.....", "#........", "#........", "#........", "####....."));
  EXPECT_THAT(draw_outlines(second, 9, 5),
              ElementsAre("....#####", "........#", "......#.#", "........#", "....#####"));
}

TEST(OutlineCutter, RepeatedCutsLeaveOnlySoundSeams) {
  for (unsigned seed = 0; seed < 150; ++seed) {
    POLY_BASE_LIST outlines = trace_rows(random_rows(20, 12, 75, seed));
    for (POLY_STEP& outline : only<POLY_STEP>(outlines)) {
      const std::vector<I2COORD> points = outline.points();
      // Each seam joins points i and i + 3 and the next starts at i + 6, so no point is used
      // twice.
      for (int i = 0; i + 5 < outline.count; i += 6) add_cut(outline.chop_pts(), outline, points[i], points[i + 3]);
    }
    for (const int x : {4, 9, 13}) {
      // The slant runs from -4 to 4 and the height from 8 to 14. From -1, a height of 8 ends at 7,
      // inside the 12 rows, so cuts that stop within a shape are tried as well.
      const I2COORD vector(static_cast<int>(seed % 9) - 4, 8 + seed % 7);
      POLY_BASE_LIST first, second;
      while (auto outline = outlines.pop_front())
        chop_outline(std::move(outline), {x, -1}, vector, vector, first, second);
      // The pieces go back into the pool, so the next cut meets shapes that have already been cut,
      // along with the seams that they kept.
      outlines.splice_back(first);
      outlines.splice_back(second);
    }
    for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) {
      EXPECT_FALSE(outline.flag(POLY_FLAGS::invalid));
      for (const CHOP_PT& point : outline.chop_pts()) {
        // A seam end whose partner went to another piece would point outside its own outline's
        // list.
        ASSERT_TRUE(outline.chop_pts().contains(point.partner)) << seed;
        EXPECT_EQ(outline.points()[point.index], point.pos) << seed;
      }
    }
  }
}

TEST(SegmentBridge, DigitalLinesAreTheSameInBothDirections) {
  // 0 is a step to the right, 1 up and 3 down. The line to (3, 1) steps down after two to the
  // right, the one to (3, -1) steps up after one.
  EXPECT_THAT(trace_digital_line({3, 1}), ElementsAre(0, 0, 3, 0));
  EXPECT_THAT(trace_digital_line({1, 1}), ElementsAre(0, 3));
  EXPECT_THAT(trace_digital_line({0, -2}), ElementsAre(1, 1));
  EXPECT_THAT(trace_digital_line({3, -1}), ElementsAre(0, 1, 0, 0));
}

// A stem that crosses a rule in rows 3 and 4; the stretches above and below the rule are kept.
class CrossedRule : public testing::Test {
 protected:
  CrossedRule() {
    // The stretch goes from the right side of the stem over its top to the left side, and the
    // lower one from left to right round its foot. Each open end thus faces one across the two
    // rows of the rule.
    copy_segment(point_on(*outline, {6, 3}), point_on(*outline, {4, 3}), *outline, upper);
    copy_segment(point_on(*outline, {4, 5}), point_on(*outline, {6, 5}), *outline, lower);
  }

  std::unique_ptr<POLY_STEP> outline =
      trace_shape({"....##....", "....##....", "....##....", "##########", "##########", "....##....", "....##...."});
  POLY_STEP_SEGMENT_LIST upper, lower;
  POLY_BASE_LIST made;
  // Takes its start from `made`, so it has to be declared after it.
  POLY_BASE_IT output = made.end();
};

TEST_F(CrossedRule, PairedEndsRestoreTheStem) {
  EXPECT_TRUE(join_paired_segments(lower, upper, {1, 0}, {}, outline.get(), nullptr, output, {10, 7}));
  EXPECT_EQ(draw_outlines(made, 10, 7), InkRows(7, "....##...."));
}

TEST_F(CrossedRule, FixedPairsRestoreTheStem) {
  EXPECT_TRUE(connect_segment_pairs(lower, upper, outline.get(), nullptr, output));
  EXPECT_EQ(draw_outlines(made, 10, 7), InkRows(7, "....##...."));
}

TEST_F(CrossedRule, OutlinesBeyondTheLimitAreDropped) {
  // The restored stem is 7 rows high, one more than the limit allows.
  join_paired_segments(lower, upper, {1, 0}, {}, nullptr, nullptr, output, {10, 6});
  EXPECT_TRUE(made.empty());
}

TEST(SegmentBridge, AJoinOverBackgroundIsReported) {
  for (const int ink_height : {3, 40}) {
    const auto stem = rectangle_outline({4, 0, 6, 40});
    const auto ink = rectangle_outline({0, 0, 10, ink_height});
    POLY_STEP_SEGMENT_LIST upper, lower;
    copy_segment(point_on(*stem, {6, 3}), point_on(*stem, {4, 3}), *stem, upper);
    copy_segment(point_on(*stem, {4, 35}), point_on(*stem, {6, 35}), *stem, lower);
    POLY_BASE_LIST made;
    POLY_BASE_IT output = made.end();
    // The bridges span rows 3 to 35. Ink of height 3 leaves them over background and the call
    // reports false, but the stem is still joined, with its full area of 2 * 40 = 80.
    EXPECT_EQ(connect_segment_pairs(lower, upper, ink.get(), nullptr, output), ink_height == 40);
    EXPECT_EQ(area_of(made), 80);
  }
}

}  // namespace
}  // namespace zelk::test
