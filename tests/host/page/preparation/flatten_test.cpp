#include "host/page/preparation/flatten.h"

#include <gtest/gtest.h>

#include "host/image/components.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

// Two black bars, joined by a hairline whose ink fell on two rows or columns of pixels.
CImage bars_with_hairline(bool side_by_side) {
  constexpr int paper = 255;
  constexpr int hairline = 160;
  constexpr int its_rim = 200;
  CImage page({60, 60}, {}, 8);
  page.FillRect(nullptr, paper);
  const auto fill = [&](const tagRECT& box, int level) {
    const tagRECT area = side_by_side ? box.transposed() : box;
    page.FillRect(&area, level);
  };
  fill({20, 20, 29, 22}, 0);
  fill({20, 25, 29, 27}, 0);
  fill({24, 22, 25, 25}, hairline);
  fill({25, 22, 26, 25}, its_rim);
  return page;
}

TEST(Flatten, AHairlineInSmallPrintHoldsALetterTogetherButJoinsNoTwo) {
  const auto marks = [](const CImage& grey, int text_height = 9) {
    return Components(ImageCutThreshold(flatten(grey, text_height), ink_threshold)).size();
  };
  EXPECT_EQ(marks(bars_with_hairline(false)), 1);
  EXPECT_GT(marks(bars_with_hairline(true)), 1);
  // A mark much higher than the text is an initial with broken serifs.
  EXPECT_EQ(marks(bars_with_hairline(true), 2), 1);
}

}  // namespace
}  // namespace zelk
