#include "host/page/preparation/large_shapes.h"

#include <gtest/gtest.h>

#include <algorithm>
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

// White between the letter and its pale rim would part the two, and leave specks round the letter.
TEST(LargeShapes, ALetterFadesIntoThePaperWithoutAGap) {
  const tagRECT bar{20, 20, 180, 60};
  const tagRECT stem{80, 20, 120, 220};
  CImage page({200, 240}, {}, 8);
  page.FillRect(nullptr, 255);
  constexpr int soft_edge[] = {235, 210, 170, 90};  // from the paper inwards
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
  EXPECT_TRUE(std::is_sorted(row + 100, row + 140));
}

}  // namespace
}  // namespace zelk
