/*
 * Checks how outlines nest and how points and outlines are found to be inside one another. Trees
 * are built by hand or traced from noise, and the fast batch methods are compared with the answer
 * for a single point or with the parent links of the tree. Step chains and vertex polygons are put
 * through the same questions, because both kinds must agree on where the inside is.
 */
#include <gmock/gmock.h>

#include "engine/geometry/outline/vertex_polygon.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

const InkRows letter_c = {"#######", "#......", "#......", "#......", "#######"};

// The grid reaches one point beyond the box on every side, so it takes in points outside, inside
// and on the outline itself.
void expect_scan_agrees(const POLY_BASE& outline) {
  std::vector<WIND_REC> records;
  for (int x = outline.box.left - 1; x <= outline.box.right + 1; ++x) {
    for (int y = outline.box.top - 1; y <= outline.box.bottom + 1; ++y) records.push_back({.point = {x, y}});
  }
  outline.fast_winding(records);
  for (const WIND_REC& record : records) ASSERT_EQ(record.winding, outline.winding_number(record.point));
}

TEST(OutlineTree, AddingAChildGrowsBoxesAndLevelsUpToTheRoot) {
  const auto root = rectangle_outline({0, 0, 4, 4});
  POLY_STEP* middle = root->add_child(rectangle_outline({1, 1, 3, 3}));
  POLY_BASE_LIST rings = trace_rows({"###", "#.#", "###"}, {5, 5});
  middle->add_children(rings);
  // Levels count the generations below the root: the middle square, the ring and the ring's hole.
  EXPECT_EQ(root->levels, 3);
  EXPECT_EQ(root->box, I2BOX(0, 0, 8, 8));
  EXPECT_EQ(middle->children.front()->parent, middle);
}

TEST(OutlineTree, ColoursAndDefaultPolaritiesAreDistinct) {
  POLY_STEP node;
  EXPECT_EQ(node.color(), no_outline_color);
  for (const int colour : {0, 1, 255, no_outline_color, no_outline_color_inverse}) {
    node.set_color(colour);
    // 300 is out of range and must leave the colour just set untouched.
    node.set_color(300);
    EXPECT_EQ(node.color(), colour);
  }
}

TEST(OutlineTree, SmallHolesShareTheirPerimeter) {
  const auto sieve = trace_shape({"###############", "#..#..#..#..#.#", "#..#..#..#..###", "###############"});
  // The outer perimeter is 2 * (15 + 4) = 38. The four 2 by 2 holes add half of their 8 each, and
  // the one-pixel hole adds nothing.
  EXPECT_FLOAT_EQ(sieve->two_level_perimeter(), 38 + 4 * 8 / 2);
  // The hole of area 1 is ignored, and the other four take 4 each.
  EXPECT_EQ(sieve->two_level_area(1), 60 - 16);
}

TEST(OutlineTree, ACentreOutsideMovesToTheNearestPoint) {
  const auto outline = trace_shape(letter_c);
  POLY_VECT polygon;
  polygon.setup(*outline, 1);
  // The middle of the box, (3, 2), lies in the open mouth. The top bar's edge at y = 1 is one away
  // and the bottom bar's at y = 4 is two, so the upper one wins.
  EXPECT_EQ(outline->outline_centre_coord(), I2COORD(3, 1));
  EXPECT_EQ(polygon.outline_centre_coord(), I2COORD(3, 1));
}

TEST(Winding, TheScanAgreesWithSinglePoints) {
  const auto square = rectangle_outline({0, 0, 4, 4});
  POLY_VECT polygon;
  polygon.setup(4, 4);
  // A step chain and a polygon built from a size wind in opposite directions, so the sign depends
  // on the kind of outline.
  EXPECT_EQ(square->winding_number({2, 2}), -1);
  EXPECT_EQ(polygon.winding_number({2, 2}), 1);
  EXPECT_EQ(polygon.winding_number({2, 4}), on_outline);
  for (const POLY_BASE& root : trace_rows(random_rows(24, 18, 65, 3))) {
    for_each_in_tree(root, [&](const POLY_BASE& node) {
      expect_scan_agrees(node);
      polygon.setup(*node.as<POLY_STEP>(), 2);
      expect_scan_agrees(polygon);
    });
  }
}

TEST(Containment, AmongTracedOutlinesInsideMeansDescendant) {
  const POLY_BASE_LIST roots = trace_rows(random_rows(40, 30, 52, 5));
  std::vector<const POLY_STEP*> all;
  for (const POLY_BASE& root : roots)
    for_each_in_tree(root, [&](const POLY_BASE& node) { all.push_back(node.as<POLY_STEP>()); });
  for (const POLY_STEP* inner : all) {
    for (const POLY_STEP* outer : all) {
      // The walk starts at the inner outline itself, so an outline is expected to be inside
      // itself.
      const POLY_BASE* ancestor = inner;
      while (ancestor && ancestor != outer) ancestor = ancestor->parent;
      ASSERT_EQ(*inner < *outer, ancestor != nullptr);
    }
  }
}

TEST(Containment, TheMouthOfACIsOutside) {
  const auto c = trace_shape(letter_c);
  POLY_VECT polygon, across_mouth;
  polygon.setup(*c, 1);
  // All four corners of this strip lie on the outline of the C, but its middle crosses the mouth,
  // so testing corners is not enough.
  across_mouth.setup_from_vertices(std::vector<I2COORD>{{3, 0}, {3, 5}, {4, 5}, {4, 0}});
  EXPECT_FALSE(*rectangle_outline({3, 2, 4, 3}) < *c);
  EXPECT_FALSE(*rectangle_outline({3, 2, 4, 3}) < polygon);
  EXPECT_TRUE(*rectangle_outline({0, 0, 1, 1}) < polygon);
  EXPECT_FALSE(across_mouth < polygon);
}

TEST(Containment, ListsAreSortedOutEvenWhenStartPointsTouch) {
  POLY_VECT container;
  // An L that lacks the quarter from (10, 10) to (20, 20).
  container.setup_from_vertices(std::vector<I2COORD>{{0, 0}, {0, 20}, {10, 20}, {10, 10}, {20, 10}, {20, 0}});
  const I2BOX inside[] = {{2, 2, 4, 4}, {0, 5, 3, 8}, {5, 0, 7, 3}};
  // The second box starts at (11, 10), on the container's edge, yet lies in the missing quarter.
  // Two of the inside boxes also start on an edge, so a start point alone cannot decide.
  const I2BOX outside[] = {{14, 14, 16, 16}, {11, 10, 19, 19}, {30, 0, 32, 2}};
  for (const bool by_centre : {false, true}) {
    POLY_BASE_LIST from, to;
    for (const I2BOX& box : outside) from.push_back(rectangle_outline(box));
    for (const I2BOX& box : inside) from.push_back(rectangle_outline(box));
    by_centre ? container.fast_centrement(from, to) : container.fast_containment(from, to);
    std::vector<I2BOX> moved;
    for (const POLY_BASE& outline : to) moved.push_back(outline.box);
    EXPECT_THAT(moved, testing::UnorderedElementsAreArray(inside));
    EXPECT_EQ(from.size(), 3);
  }
}

}  // namespace
}  // namespace zelk::test
