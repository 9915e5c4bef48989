/*
 * Checks how areas and polygon regions are applied to pixel images, comparing the results with
 * text art small enough to read.
 */
#include "engine/geometry/region/image_masks.h"

#include <gmock/gmock.h>

#include "engine/geometry/measure/render.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {
namespace {

TEST(ImageMasks, AnAreaIsOredAcrossByteBordersAndClipped) {
  const PIXELS source = pixels_from_boxes(20, 2, {{0, 0, 20, 2}});
  PIXELS destination = pixels_from_boxes(20, 2, {{0, 0, 1, 2}});
  or_bitmap_rect(destination, source, {3, -5, 5, 1});
  // Columns 7 to 16 touch three bytes of the row, and the bottom 9 is cut to the image height 2.
  or_bitmap_rect(destination, source, {7, 1, 17, 9});
  EXPECT_EQ(art_of(destination), (Art{"#..##...............", "#......##########..."}));
}

TEST(ImageMasks, ARegionFillsToWhatItsMarginsLeave) {
  POLY_REGN region;
  region.setup_from_vertices(std::vector<I2COORD>{{11, 5}, {11, 7}, {15, 7}, {15, 6}, {13, 6}, {13, 5}});
  PIXELS image(6, 2, 1);
  region.put_contour(1, 0, image);
  fill_contour_image(image);
  EXPECT_EQ(art_of(image), (Art{".##...", ".####."}));

  POLY_VECT_RUN_IT scanner(region, false);
  std::vector<std::uint8_t> row(6, 1);
  // Row 5 of the region spans x 11 to 13. With the row starting at x 10, entries 1 and 2 stay and
  // the rest are zeroed.
  make_margins(scanner, row.data(), 0, 10, 16, 5);
  EXPECT_THAT(row, testing::ElementsAre(0, 1, 1, 0, 0, 0));
}

}  // namespace
}  // namespace zelk::test
