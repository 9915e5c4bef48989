/*
 * Draws big grey shapes on white pages and checks what settle_large_shapes() makes of them, given
 * the height of the ordinary text: they turn black, turn white or keep their shade. The tests
 * change the page in place and then sample a pixel or a row of the shape.
 */
#include "host/page/preparation/large_shapes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

TEST(LargeShapes, ALoneLetterIsDarkenedButNotARingAroundPrint) {
  constexpr int text_height = 12;
  constexpr int shade = 150;
  const tagRECT outside{20, 20, 180, 220};
  const tagRECT inside{60, 60, 140, 180};
  const tagRECT print{90, 110, 100, 122};
  // The ring has a rim 40 pixels wide, and the pixel sampled at (30, 30) lies in it. Alone it
  // passes for a letter such as an O; with a mark of text height inside, it is a frame and keeps
  // its shade.
  for (const bool has_print : {false, true}) {
    CImage page({200, 240}, {}, 8);
    page.FillRect(nullptr, 255);
    page.FillRect(&outside, shade);
    page.FillRect(&inside, 255);
    if (has_print) page.FillRect(&print, 0);
    settle_large_shapes(page, text_height);
    EXPECT_EQ(page.row(30)[30], has_print ? shade : 0);
  }
}

// A bullet or a logo goes, but "3:0" would become "30".
TEST(LargeShapes, ADiscIsWipedUnlessItIsAPointBesideAHigherFigure) {
  constexpr int shade = 100;
  for (const bool has_figure : {false, true}) {
    CImage page({200, 240}, {}, 8);
    page.FillRect(nullptr, 255);
    for (int y = -20; y < 20; ++y) {
      // The disc has radius 20 round (140, 180) and is filled row by row: 12 rows from the centre,
      // half is sqrt(400 - 144) = 16.
      const int half = static_cast<int>(std::sqrt(20 * 20 - y * y));
      const tagRECT row{140 - half, 180 + y, 140 + half, 181 + y};
      page.FillRect(&row, shade);
    }
    // The bar is 180 pixels high against the disc's 40, and both end at y = 200, as on a common
    // baseline.
    const tagRECT one{50, 20, 90, 200};
    if (has_figure) page.FillRect(&one, shade);
    settle_large_shapes(page, 12);
    EXPECT_EQ(page.row(180)[140], has_figure ? shade : 255);
  }
}

// White between the letter and its pale rim would part the two, and leave specks round the letter.
TEST(LargeShapes, ALetterFadesIntoThePaperWithoutAGap) {
  const tagRECT bar{20, 20, 180, 60};
  const tagRECT stem{80, 20, 120, 220};
  CImage page({200, 240}, {}, 8);
  page.FillRect(nullptr, 255);
  constexpr int soft_edge[] = {235, 210, 170, 90};  // from the paper inwards
  // Both strokes are drawn at one level before the next, darker one. Otherwise the stem's pale rim
  // would cut across the finished bar.
  for (int i = 0; i <= std::ssize(soft_edge); ++i) {
    const int level = i < std::ssize(soft_edge) ? soft_edge[i] : 40;
    for (const tagRECT& stroke : {bar, stem}) {
      const tagRECT inner = stroke.grown(-i, -i);
      page.FillRect(&inner, level);
    }
  }
  settle_large_shapes(page, 12);
  const std::uint8_t* row = page.row(150);
  EXPECT_EQ(row[100], 0);
  // From the middle of the stem to the paper beyond its edge at x = 120, no pixel may be darker
  // than the one before it.
  EXPECT_TRUE(std::is_sorted(row + 100, row + 140));
}

}  // namespace
}  // namespace zelk
