/*
 * Checks polygons stored as edge vectors: how setup reduces them, which faults the shape check
 * reports, and how exact the overlaps are. Polygons come from literal vectors, from corner lists
 * or from traced pictures, optionally scaled up so that areas are easy to work out by hand.
 */
#include "engine/geometry/outline/vertex_polygon.h"

#include <gmock/gmock.h>

#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

using Vectors = std::vector<I2COORD>;

std::unique_ptr<POLY_VECT> polygon_of(const InkRows& picture, int scale = 1) {
  auto polygon = std::make_unique<POLY_VECT>();
  // The traced outline lives only until the end of this statement, so the polygon cannot depend on
  // it afterwards.
  polygon->setup(*trace_shape(picture), scale);
  return polygon;
}

TEST(VertexPolygon, SetupDropsZeroEdgesAndSpikes) {
  const struct {
    Vectors given;
    I2BOX box;
    int area;
  } cases[] = {{{{3, 0}, {0, 0}, {2, 0}, {0, 4}, {-5, 0}, {0, -4}}, {0, 0, 5, 4}, -20},
               {{{0, 4}, {4, 0}, {0, -4}, {-2, 0}, {2, 0}, {-4, 0}}, {0, 0, 4, 4}, 16},
               {{{0, 6}, {4, 0}, {0, -4}, {-4, 0}, {0, -2}}, {0, 2, 4, 6}, 16},
               {{{3, 0}, {0, 4}, {4, 0}, {0, -4}, {-4, 0}, {-3, 0}}, {3, 0, 7, 4}, 16}};
  for (const auto& c : cases) {
    POLY_VECT polygon;
    EXPECT_EQ(polygon.setup({0, 0}, c.given), 4);
    EXPECT_EQ(polygon.is_rectangle(), c.box);
    EXPECT_EQ(polygon.box, c.box);
    EXPECT_EQ(polygon.area, c.area);
    EXPECT_EQ(polygon.is_hole(), c.area < 0);
  }
  POLY_VECT flat;
  EXPECT_EQ(flat.setup(5, 0), 1);
  EXPECT_FALSE(flat.check_box_shape({2, 2}));
}

TEST(VertexPolygon, CheckShapeNamesTheFault) {
  EXPECT_EQ(polygon_of({"#.", "##"})->check_shape(), PolygonCheck::one_run_per_row);
  EXPECT_EQ(polygon_of({"#.#", "###"})->check_shape(), PolygonCheck::several_runs);
  // Pixels that meet at a corner are traced as one outline, but their rows share no column.
  EXPECT_EQ(polygon_of({"#.", ".#"})->check_shape(), PolygonCheck::disconnected);
  const std::pair<Vectors, PolygonCheck> faults[] = {
      {{{0, 4}, {6, 0}, {0, 2}, {-2, 0}, {0, -6}, {-4, 0}}, PolygonCheck::crossed},
      {{{0, 4}, {4, 0}, {-4, -4}}, PolygonCheck::slanted},
      {{{0, 4}, {4, 0}}, PolygonCheck::open}};
  for (const auto& [vectors, fault] : faults) {
    POLY_VECT polygon;
    polygon.setup({0, 0}, vectors);
    EXPECT_EQ(polygon.check_shape(), fault);
  }
}

TEST(VertexPolygon, OverlapsAreExactAreas) {
  const auto ell = polygon_of({"#.", "##"}, 10);
  POLY_VECT diamond, triangle;
  diamond.setup_from_vertices(Vectors{{10, 0}, {0, 10}, {10, 20}, {20, 10}});
  triangle.setup_from_vertices(Vectors{{0, 0}, {0, 20}, {20, 20}});
  // The diamond's area is 200, a quarter of it in each quadrant around (10, 10), and the L lacks
  // the upper right one.
  EXPECT_EQ(ell->intersect(diamond), 150);
  EXPECT_EQ(diamond.intersect(triangle), 100);
  EXPECT_EQ(ell->intersect(I2BOX(5, 5, 15, 15)), 75);
  EXPECT_TRUE(ell->contains({0, 10, 20, 20}));
  EXPECT_FALSE(ell->contains(ell->box));
}

TEST(VertexPolygon, OnlyBoxLikeOutlinesSimplifyToFourCorners) {
  InkRows picture(100, std::string(100, '#'));
  picture[0][50] = '.';
  POLY_VECT polygon;
  EXPECT_EQ(polygon.setup_simplified(*trace_shape(picture), 2, 2), 4);
  EXPECT_TRUE(polygon_of(picture)->check_box_shape({3, 3}));
  // Clears the upper right quarter, which also swallows the notch and leaves 7500 pixels.
  for (int y = 0; y < 50; ++y) picture[y].replace(50, 50, 50, '.');
  EXPECT_GT(polygon.setup_simplified(*trace_shape(picture), 2, 2), 5);
  EXPECT_NEAR(polygon.area, 7500, 100);
  EXPECT_FALSE(polygon.check_box_shape({3, 3}));
}

}  // namespace
}  // namespace zelk::test
