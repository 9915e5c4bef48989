/*
 * Checks drawing by round trip: a picture is traced into outlines, the outlines are drawn into a
 * pixel image, and the image must equal the picture. Direct filling, contour marking with a later
 * fill, drawing upside down, and runs by row or column all start from the same traced outlines.
 * Further tests cover positions outside the image and the colours of plotted lines, which are read
 * back from the image file the plot window writes.
 */
#include "engine/geometry/measure/render.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <filesystem>

#include "engine/geometry/measure/plot.h"
#include "engine/geometry/measure/run_iterators.h"
#include "engine/geometry/outline/vertex_polygon.h"
#include "host/page/preparation/image_file.h"
#include "host/services/settings.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

TEST(Render, EveryWayOfFillingRestoresThePicture) {
  // 63, 64 and 65 straddle the width at which packed bits start a new word. The width also seeds
  // the noise, so a failure can be repeated.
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
    // One fill serves the whole image, so it must wait until the contours of all the trees have
    // been put in.
    fill_contour_image(contours);
    EXPECT_EQ(rows_from_pixels(contours), picture);

    POLY_STEP_RUN_IT rows;
    POLY_STEP_VRUN_IT columns;
    rows.setup(pointers, 0, height);
    columns.setup(pointers, 0, width);
    // The lines run from -1 to one past the longer side, so both iterators are also asked about
    // lines that lie outside the picture.
    for (int line = -1; line <= std::max(width, height); ++line) {
      for (const I2COORD run : rows.scan_line(line)) by_rows.fill({run.x, line, run.y, line + 1}, 1);
      for (const I2COORD run : columns.scan_line(line)) by_columns.fill({line, run.x, line + 1, run.y}, 1);
    }
    EXPECT_EQ(rows_from_pixels(by_rows), picture);
    EXPECT_EQ(rows_from_pixels(by_columns), picture);

    // Reversing the rows and then each row is a half turn. It changes the picture itself, so the
    // upright comparisons have to come first.
    std::ranges::reverse(picture);
    for (std::string& row : picture) std::ranges::reverse(row);
    EXPECT_EQ(rows_from_pixels(turned), picture);
  }
}

TEST(Render, WhatLiesOutsideTheImageIsClipped) {
  const auto ring = trace_shape({"#####", "#...#", "#####"}, {40, 40});
  PIXELS filled(4, 3, 1), contours(3, 1, 1);
  ring->render(1, 1, filled);
  // A negative position draws nothing at all: had the ring been clipped instead, the top row would
  // read "####".
  ring->render(-1, 0, filled);
  EXPECT_THAT(rows_from_pixels(filled), ElementsAre("....", ".###", ".#.."));
  // The image shows x 43 to 45 of row 41, where the ring's right side is pixel 44.
  put_contour_tree(*ring, {43, 41}, contours);
  fill_contour_image(contours);
  EXPECT_THAT(rows_from_pixels(contours), ElementsAre(".#."));
}

TEST(Plot, DrawsOutlinesAndPolygonsFromCornerToCorner) {
  const std::string folder = testing::TempDir() + "zelk_plot_test";
  ASSERT_EQ(set_value("Kernel.DebugFolder", folder), SetResult::done);
  const auto chain = rectangle_outline({100, 100, 300, 200});
  chain->children.push_back(rectangle_outline({150, 120, 250, 180}));
  POLY_VECT polygon;
  polygon.setup({400, 100}, std::vector<I2COORD>{{0, 100}, {200, 0}, {0, -100}, {-200, 0}});

  const auto window = MANWIN::create_window("plot", tagRECT{0, 0, 1000, 800});
  plot_rainbow_polygon(*chain, *window, MW_COLOR::red);
  plot_full_polygon(polygon, *window, MW_COLOR::blue);
  const CImage picture = ImageFile(window->update()).read_page(0);
  // The picture has to be read before its folder is deleted.
  std::filesystem::remove_all(folder);
  const auto colour_at = [&](int x, int y) { return picture.GetPixel(x, y); };
  const auto ground = colour_at(200, 150);
  // A point within both chain outlines matches one between the shapes, so only lines are drawn,
  // not areas.
  EXPECT_EQ(colour_at(350, 150), ground);
  // The extra parentheses keep the commas inside the braces from splitting the macro's arguments.
  EXPECT_EQ(colour_at(200, 100), (RGB8{0xE0, 0, 0}.packed()));
  EXPECT_EQ(colour_at(200, 120), (RGB8{0, 0xB0, 0xC0}.packed()));  // one level down
  EXPECT_EQ(colour_at(500, 200), (RGB8{0, 0x30, 0xFF}.packed()));
}

}  // namespace
}  // namespace zelk::test
