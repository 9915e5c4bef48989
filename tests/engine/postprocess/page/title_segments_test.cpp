/*
 * Checks how ink on a page is gathered into title segments and lines, and how a title's outline is
 * reduced to a polygon with classified edges. The test images are filled rectangles, so expected
 * boxes can be read off the input. Segments come first, and the line is merged from them.
 */
#include "engine/postprocess/page/title_segments.h"

#include <gtest/gtest.h>

namespace zelk {
namespace {

CImage image_of_blocks(std::initializer_list<tagRECT> blocks) {
  CImage image({400, 300}, Resolution{300, 300}, 1);
  for (const tagRECT& block : blocks) image.FillRect(&block, 1);
  return image;
}

TEST(TitleSegments, MakeALineWithoutSpecksAndFrame) {
  const tagRECT accent{60, 70, 90, 85};
  // Of these, the tall sliver at 20 and the 4 by 4 speck do not widen the merged line, which spans
  // the two large blocks. The accent ends at 85, above the area, and is found by the band search.
  const CImage image = image_of_blocks(
      {{20, 100, 24, 250}, {50, 110, 110, 240}, {130, 140, 200, 240}, {300, 120, 304, 124}, {9, 200, 10, 201}, accent});
  const tagRECT area{5, 100, 390, 260};
  const std::vector<tagRECT> segments = collect_title_segments(image, area);
  EXPECT_EQ(segments.size(), 4);
  EXPECT_EQ(merge_segments_into_lines(segments, area, 300, false), (tagRECT{50, 110, 200, 240}));
  EXPECT_EQ(merge_segments_into_lines(segments, area, 300, true), std::nullopt);
  EXPECT_EQ(segment_bands_above_rects(image, {&area, 1}), std::vector{accent});
}

TEST(TitleSegments, VaryInHeightWhenAllOrManyDiffer) {
  const auto vary = [](std::initializer_list<int> heights) {
    std::vector<tagRECT> segments;
    for (const int height : heights) segments.push_back({0, 0, 10, height});
    return segment_heights_vary(segments);
  };
  // Steps of 10 between heights are tolerated, steps of 11 are not.
  EXPECT_FALSE(vary({90, 100, 80}));
  EXPECT_TRUE(vary({90, 101, 79}));
  // Three heights of 60 beside two of 90 still pass as even; a fourth tips the result.
  EXPECT_FALSE(vary({90, 90, 60, 60, 60}));
  EXPECT_TRUE(vary({90, 90, 60, 60, 60, 60}));
}

TEST(TitleContour, KeepsTheCornersOfARaggedShape) {
  // The two bumps stick out by 2 pixels, at the top and on the right, and add no corners.
  const CImage image = image_of_blocks({{40, 40, 141, 201}, {80, 38, 90, 40}, {141, 100, 143, 120}});
  const TitlePolygon polygon = trace_title_contour(image, {40, 38, 143, 201}, {40, 40});
  ASSERT_EQ(polygon.size(), 4);
  const TitlePolygon small = quarter_vertices(polygon);
  // Corner 2 is the bottom right one, near 140 and 200 before quartering.
  EXPECT_EQ(small[2].x, 35);
  EXPECT_EQ(small[2].y, 50);
  const auto direction = [&](int from, int to) {
    return edge_direction_class(polygon[to].x - polygon[from].x, polygon[to].y - polygon[from].y, 300);
  };
  EXPECT_EQ(direction(0, 1), EdgeDirection::flat);
  EXPECT_EQ(direction(1, 2), EdgeDirection::steep);
  EXPECT_EQ(direction(2, 0), EdgeDirection::falling);
  EXPECT_EQ(direction(3, 1), EdgeDirection::rising);
  EXPECT_TRUE(trace_title_contour(image, {40, 40, 69, 69}, {40, 40}).empty());
}

}  // namespace
}  // namespace zelk
