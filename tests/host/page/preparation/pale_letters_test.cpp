/*
 * Checks that darken_pale_letters() joins a letter that the threshold would break in two, and
 * changes nothing otherwise. Pages hold a row of rings, one of them paler, and broken letters show
 * up in the number of connected marks left after thresholding.
 */
#include "host/page/preparation/pale_letters.h"

#include <gtest/gtest.h>

#include "host/image/components.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

// Black rings, and at x = 400 one of `shade`, whose sides fade to `sides`.
CImage rings_and_one_in(int shade, int sides) {
  constexpr int letter_width = 18;
  CImage page({800, 100}, {}, 8);
  const auto fill = [&](const tagRECT& box, int level) { page.FillRect(&box, level); };
  page.FillRect(nullptr, 255);
  for (int left = 40; left < 760; left += 24) {
    const bool is_pale = left == 400;
    fill({left, 30, left + letter_width, 60}, is_pale ? shade : 0);
    // The band crosses the whole ring, and the white inside is filled afterwards, so only the two
    // sides keep it.
    if (is_pale) fill({left, 42, left + letter_width, 47}, sides);
    fill({left + 4, 34, left + letter_width - 4, 56}, 255);
  }
  return page;
}

TEST(PaleLetters, AreMadeWholeAndOthersLeftAlone) {
  constexpr int threshold = 156;
  const auto marks_of = [](const CImage& page) { return Components(ImageCutThreshold(page, threshold)).size(); };
  CImage broken = rings_and_one_in(130, 180);
  const int letters = marks_of(rings_and_one_in(0, 0));
  // At a threshold of 156, the shade 130 is ink but the sides at 180 are not, so the pale ring
  // falls into a top and a bottom: 31 marks instead of 30.
  ASSERT_EQ(marks_of(broken), letters + 1);
  darken_pale_letters(broken, threshold);
  EXPECT_EQ(marks_of(broken), letters);

  CImage whole = rings_and_one_in(130, 130);
  // Here the whole ring is lighter than the threshold, so there is no ink to join.
  CImage grain = rings_and_one_in(190, 180);
  for (CImage* page : {&whole, &grain}) {
    const CImage before = *page;
    darken_pale_letters(*page, threshold);
    EXPECT_EQ(ImageHistogram(*page), ImageHistogram(before));
  }
}

}  // namespace
}  // namespace zelk
