/*
 * Checks measures taken from traced outlines against numbers that can be counted by hand. Rows of
 * '#' and '.' are traced into an outline, a measure is called on it, and its result or output
 * arguments are compared. Shapes too large to write out, such as discs and leaning bars, are
 * generated pixel by pixel and traced the same way. Coordinates are pixel edges with y growing
 * downwards, so the right and bottom of a box lie one past its last pixel.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/geometry/measure/glyph_cut.h"
#include "engine/geometry/measure/smoothness.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

// The box is 0, 0, 6, 7, and the middle bar covers columns 0 to 3 of row 3.
const InkRows letter_e = {"######", "#.....", "#.....", "####..", "#.....", "#.....", "######"};

template <class IsInk>
std::unique_ptr<POLY_STEP> shape_of(int width, int height, IsInk is_ink) {
  InkRows picture(height, std::string(width, '.'));
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) picture[y][x] = is_ink(x, y) ? '#' : '.';
  }
  return trace_shape(picture);
}

// Forty rows high, leaning right by one column in `rows_per_column`.
std::unique_ptr<POLY_STEP> bar(int rows_per_column) {
  // Integer division shifts row 39 by 0 and, with 4 rows per column, row 0 by 9. The cast turns a
  // negative distance into a huge number, so one comparison tests both edges of the five-pixel
  // bar.
  return shape_of(50, 40, [&](int x, int y) { return static_cast<unsigned>(x - (39 - y) / rows_per_column) < 5; });
}

TEST(ChainMeasures, ProfilesSeeOnlyTheInkInTheWindow) {
  const auto outline = trace_shape(letter_e);
  std::vector<int> near(4), far(4);
  // Columns 4 and 5 have no ink in rows 2 to 4. They report near as 6, one past the window's
  // bottom, and far as 1, one before its top, so near > far marks an empty column.
  outline->tb_profile_box({2, 2, 6, 5}, near, far);
  EXPECT_THAT(near, ElementsAre(3, 3, 6, 6));
  EXPECT_THAT(far, ElementsAre(4, 4, 1, 1));
  outline->lr_profile_box({0, 2, 5, 6}, near, far);
  EXPECT_THAT(far, ElementsAre(1, 4, 1, 1));

  std::vector<int> widths(3);
  // The hole is subtracted from the middle row, leaving 2 of its 3 pixels.
  trace_shape({"###", "#.#", "###"}, {7, 0})->horizontal_profile(0, 3, true, widths);
  EXPECT_THAT(widths, ElementsAre(3, 2, 3));
  widths.assign(3, 0);
  outline->horizontal_profile({2, 2, 5, 5}, 0, widths);
  EXPECT_THAT(widths, ElementsAre(0, 2, 0));

  I2BOX part;
  outline->sub_box_tbchop(2, 5, part, 2, 9);
  EXPECT_EQ(part, I2BOX(2, 2, 4, 5));
  int top = -9, bottom = 9;
  outline->split_extent({3, 2}, top, bottom);
  EXPECT_EQ(std::pair(top, bottom), std::pair(2, 2));
}

TEST(ChainMeasures, DistancesAndCentres) {
  const auto outline = trace_shape(letter_e);
  I2COORD here, there;
  // The result is a squared distance: 3 across and 4 down give 9 + 16.
  EXPECT_EQ(outline->min_approach2(*rectangle_outline({9, 11, 12, 12}), &here, &there), 25);
  EXPECT_EQ(std::pair(here, there), std::pair(I2COORD(6, 7), I2COORD(9, 11)));
  outline->find_corners(here, there);
  EXPECT_EQ(std::pair(here, there), std::pair(I2COORD(0, 0), I2COORD(6, 0)));
  // Pixel centres are averaged: the rows' x sums are 12.5, 8.5 and 12.5, over 13 ink pixels.
  EXPECT_EQ(trace_shape({"#####", "#..##", "#####"})->compute_centroid(true), F4COORD(33.5 / 13, 1.5));
  EXPECT_EQ(trace_shape({"#.....", "######", "######", "######", "######"})->evaluate_mcyam(), 1);
}

TEST(ChainMeasures, ASquareIsABoxAndADiscIsNot) {
  int sides = 0;
  EXPECT_TRUE(rectangle_outline({0, 0, 20, 20})->check_box_shape({3, 3}, &sides));
  EXPECT_EQ(sides, 4);
  EXPECT_FALSE(shape_of(61, 61, [](int x, int y) { return std::hypot(x - 30, y - 30) < 30; })->check_box_shape({3, 3}));
}

TEST(Coverage, BoxesSegmentsAndRows) {
  const auto outline = trace_shape(letter_e);
  EXPECT_EQ(outline->intersect({0, 2, 3, 5}), 5);
  EXPECT_EQ(outline->intersect({-5, -5, 20, 20}), outline->area);
  EXPECT_EQ(outline->path_length(outline->box), outline->count);
  EXPECT_FLOAT_EQ(std::abs(outline->cross_section({2, -3}, {2, 5})), 2);
  // The line enters at (0, 1) and leaves at (29.25, 40), a length of 48.75.
  EXPECT_NEAR(std::abs(rectangle_outline({0, 0, 30, 40})->cross_section({-3, -3}, {33, 45})), 49, 1);

  const auto cup = trace_shape({"##...#", "##...#", "##...#", "######", "######", "######"});
  EXPECT_EQ(cup->cross_section_x(cup->box, 1, 2), 3);
  EXPECT_EQ(cup->cross_section_x(cup->box, 2, 1), 6);
}

TEST(Slant, EveryMeasureFindsTheLeanOfABar) {
  for (const auto& [rows_per_column, lean] : {std::pair(4, 0.25), std::pair(1000, 0.0)}) {
    const auto outline = bar(rows_per_column);
    std::vector<SlantVector> slants(7);
    outline->compute_italic_vector(0, 40, 8, slants[0]);
    outline->round_italic_vector(0, 40, true, slants[1]);
    outline->round_italic_vector(0, 40, false, slants[2]);
    slants[3] = outline->compute_vsplit_centroids();
    EXPECT_EQ(outline->get_italic_vector(0, 40, slants[4], 4, SlantEdges::all, 0.8f, 0.2f, false), 1);
    outline->get_italic_vector(0, 40, slants[5], 4, SlantEdges::left, 0.8f, 0.2f, false);
    outline->get_italic_vector(0, 40, slants[6], 4, SlantEdges::right, 0.8f, 0.2f, false);
    for (const SlantVector& slant : slants) {
      ASSERT_LT(slant.y, 0) << &slant - slants.data();
      // The tolerance shrinks with the lean, so the upright bar must give exactly 0.
      EXPECT_NEAR(1.0 * slant.x / -slant.y, lean, lean * 0.3) << &slant - slants.data();
    }
  }
  SlantVector too_flat;
  bar(2)->compute_italic_vector(0, 40, 8, too_flat);
  EXPECT_EQ(too_flat.weight, 0);
}

TEST(Smoothness, EachStepOfALongOutlineGivesOnePattern) {
  TurnPatternCounts counts{};
  EXPECT_FALSE(evaluate_smoothness_metric(*rectangle_outline({0, 0, 7, 8}), counts, false));
  EXPECT_TRUE(evaluate_smoothness_metric(*rectangle_outline({0, 0, 10, 10}), counts, false));
  // The outline of 30 steps is refused; the one of 40 steps adds one count per step.
  EXPECT_EQ(std::accumulate(counts.begin(), counts.end(), 0), 40);
}

TEST(GlyphCut, MergedDotsAreCutAtTheirLinkAndOtherShapesAreNot) {
  const CImage page;
  for (const double radius : {5.0, 6.0, 8.0}) {
    SCOPED_TRACE(radius);
    const auto in_dot = [&](int x, int y, double centre) { return std::hypot(x - centre, y - 10) < radius; };
    // The centres are 1.76 radii apart, so the dots overlap in a neck at x = 25, a little under
    // half their height.
    const auto dots = shape_of(
        50, 21, [&](int x, int y) { return in_dot(x, y, 25 - 0.88 * radius) || in_dot(x, y, 25 + 0.88 * radius); });
    const std::optional<GlyphCut> cut = find_glyph_cut(*dots, page);
    ASSERT_TRUE(cut);
    EXPECT_EQ(cut->x, 25);
    EXPECT_EQ(cut->top + cut->bottom, 20);
    // Clamping the centre gives a bar with round ends and no neck, which must stay whole.
    EXPECT_FALSE(
        find_glyph_cut(*shape_of(50, 21, [&](int x, int y) { return in_dot(x, y, std::clamp(x, 15, 35)); }), page));
  }
}

}  // namespace
}  // namespace zelk::test
