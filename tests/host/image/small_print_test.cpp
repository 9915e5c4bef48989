#include <gtest/gtest.h>

#include "host/image/text_measures.h"

namespace zelk {
namespace {

std::vector<tagRECT> row_of_marks(int top, ImageSize mark, int count) {
  std::vector<tagRECT> row;
  for (int i = 0; i < count; ++i) {
    const int left = 100 + i * (mark.width + 3);
    row.push_back({left, top, left + mark.width, top + mark.height});
  }
  return row;
}

TEST(SmallPrint, IsNeitherDashesNorSplintersOfBrokenLetters) {
  constexpr int letter_height = 28;
  std::vector<tagRECT> receipt;
  const auto add = [&](const std::vector<tagRECT>& row) { receipt.insert(receipt.end(), row.begin(), row.end()); };
  for (int top = 100; top < 500; top += 100) {
    add(row_of_marks(top, {18, letter_height}, 20));
    add(row_of_marks(top + 50, {16, 6}, 30));  // a row of dashes
    // The upper and lower halves of letters whose middle is too pale.
    add(row_of_marks(top + 70, {14, 9}, 10));
    add(row_of_marks(top + 81, {14, 9}, 10));
  }
  EXPECT_GE(small_print_height(receipt).value_or(0), letter_height);

  add(row_of_marks(600, {8, 10}, 60));  // the terms of sale
  EXPECT_LE(small_print_height(receipt).value_or(0), 15);
}

// A shelf's price tag. The feet of its lines also pile up along a slope of seven degrees.
TEST(TextSlope, OfFewLinesIsThatOfTheirWords) {
  const struct {
    int left;
    int baseline;
    ImageSize letter;
    int pitch;
    int count;
  } words[] = {{16, 35, {12, 17}, 15, 7},
               {15, 61, {7, 10}, 9, 4},
               {111, 148, {53, 74}, 70, 6},
               {15, 209, {7, 10}, 9, 10},
               {418, 255, {7, 10}, 9, 8}};
  std::vector<tagRECT> letters;
  for (const auto& [left, baseline, letter, pitch, count] : words) {
    for (int i = 0; i < count; ++i)
      letters.push_back({left + i * pitch, baseline - letter.height, left + i * pitch + letter.width, baseline});
  }
  EXPECT_EQ(text_slope(letters), 0);
}

}  // namespace
}  // namespace zelk
