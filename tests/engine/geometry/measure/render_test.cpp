#include "engine/geometry/measure/render.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "engine/geometry/measure/run_iterators.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

TEST(Render, EveryWayOfFillingRestoresThePicture) {
  for (const int width : {5, 63, 64, 65, 150}) {
    SCOPED_TRACE(width);
    constexpr int height = 100;
    InkRows picture = random_rows(width, height, 60, width);
    const POLY_BASE_LIST outlines = trace_rows(picture);
    EXPECT_EQ(draw_outlines(outlines, width, height), picture);

    PIXELS contours(width, height, 1), turned(width, height, 1), by_rows(width, height, 1),
        by_columns(width, height, 1);
    POLY_BASE_ILIST pointers;
    for (const POLY_STEP& outline : only<POLY_STEP>(outlines)) {
      put_contour_tree(outline, {0, 0}, contours);
      outline.render_upside_down(width - outline.box.right, height - outline.box.bottom, turned);
      pointers.push_back(const_cast<POLY_STEP*>(&outline));
    }
    fill_contour_image(contours);
    EXPECT_EQ(rows_from_pixels(contours), picture);

    POLY_STEP_RUN_IT rows;
    POLY_STEP_VRUN_IT columns;
    rows.setup(pointers, 0, height);
    columns.setup(pointers, 0, width);
    for (int line = -1; line <= std::max(width, height); ++line) {
      for (const I2COORD run : rows.scan_line(line)) by_rows.fill({run.x, line, run.y, line + 1}, 1);
      for (const I2COORD run : columns.scan_line(line)) by_columns.fill({line, run.x, line + 1, run.y}, 1);
    }
    EXPECT_EQ(rows_from_pixels(by_rows), picture);
    EXPECT_EQ(rows_from_pixels(by_columns), picture);

    std::ranges::reverse(picture);
    for (std::string& row : picture) std::ranges::reverse(row);
    EXPECT_EQ(rows_from_pixels(turned), picture);
  }
}

TEST(Render, WhatLiesOutsideTheImageIsClipped) {
  const auto ring = trace_shape({"#####", "#...#", "#####"}, {40, 40});
  PIXELS filled(4, 3, 1), contours(3, 1, 1);
  ring->render(1, 1, filled);
  ring->render(-1, 0, filled);
  EXPECT_THAT(rows_from_pixels(filled), ElementsAre("....", ".###", ".#.."));
  put_contour_tree(*ring, {43, 41}, contours);
  fill_contour_image(contours);
  EXPECT_THAT(rows_from_pixels(contours), ElementsAre(".#."));
}

}  // namespace
}  // namespace zelk::test
