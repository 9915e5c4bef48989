#include "host/page/preparation/large_shapes.h"

#include <gtest/gtest.h>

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

}  // namespace
}  // namespace zelk
