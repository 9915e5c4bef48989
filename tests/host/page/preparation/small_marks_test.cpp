#include "host/page/preparation/small_marks.h"

#include <gtest/gtest.h>

#include "host/image/components.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

constexpr int threshold = 143;

TEST(SmallMarks, GetTheirPaleTailsAndLettersDoNot) {
  constexpr int pale = 170;
  constexpr tagRECT comma{40, 40, 45, 45};
  constexpr tagRECT tail{39, 45, 43, 52};
  constexpr tagRECT stop_beside_letter{80, 40, 85, 45};
  constexpr tagRECT gap{85, 41, 87, 44};
  constexpr tagRECT letter{87, 15, 105, 45};
  CImage page({150, 80}, {}, 8);
  page.FillRect(nullptr, 255);
  for (const tagRECT& dark : {comma, stop_beside_letter, letter}) page.FillRect(&dark, 0);
  for (const tagRECT& grey : {tail, gap}) page.FillRect(&grey, pale);

  CImage ink = ImageCutThreshold(page, threshold);
  complete_small_marks(ink, page, threshold);
  const Components marks(ink);
  ASSERT_EQ(marks.size(), 3);
  EXPECT_EQ(marks[0].box, letter);
  EXPECT_EQ(marks[1].box, comma | tail);
  EXPECT_EQ(marks[2].box, stop_beside_letter);
}

TEST(SmallMarks, GetTheirPalestTailsButNotTheHazeRoundThem) {
  constexpr int very_pale = 200;
  constexpr tagRECT comma{40, 40, 45, 45};
  constexpr tagRECT tail{39, 45, 43, 50};
  constexpr tagRECT stop{80, 40, 85, 45};
  CImage page({150, 80}, {}, 8);
  page.FillRect(nullptr, 255);
  for (const tagRECT& grey : {tail, stop.grown(2, 2)}) page.FillRect(&grey, very_pale);
  for (const tagRECT& dark : {comma, stop}) page.FillRect(&dark, 0);

  CImage ink = ImageCutThreshold(page, threshold);
  complete_small_marks(ink, page, threshold);
  const Components marks(ink);
  ASSERT_EQ(marks.size(), 2);
  EXPECT_EQ(marks[0].box, comma | tail);
  EXPECT_EQ(marks[1].box, stop);
}

}  // namespace
}  // namespace zelk
