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

TEST(SmallPrint, MayBeAFewLettersBelowAHugePrice) {
  std::vector<tagRECT> tag = row_of_marks(100, {110, 180}, 4);
  for (const tagRECT& letter : row_of_marks(320, {16, 24}, 4)) tag.push_back(letter);
  EXPECT_LE(small_print_height(tag).value_or(0), 40);
}

TEST(LoneText, StandsTogetherAndDustDoesNot) {
  constexpr ImageSize sheet{600, 400};
  const std::vector<tagRECT> letters = row_of_marks(100, {7, 10}, 3);
  const std::vector<tagRECT> touching_letters{{100, 100, 130, 110}};
  const std::vector<tagRECT> dust{{100, 100, 109, 110}, {300, 350, 310, 358}, {500, 20, 506, 30}};
  EXPECT_EQ(lone_text_height(letters, sheet), 10);
  EXPECT_EQ(lone_text_height(touching_letters, sheet), 10);
  EXPECT_EQ(lone_text_height(dust, sheet), std::nullopt);
}

TEST(TextSlope, IsNotThatOfFewLinesWhoseFeetPileUpByChance) {
  const std::vector<tagRECT> price_tag{
      {67, 20, 70, 40},     {18, 22, 35, 40},     {93, 22, 101, 40},    {37, 26, 50, 44},     {52, 26, 65, 44},
      {73, 26, 86, 40},     {104, 26, 117, 40},   {120, 26, 123, 40},   {126, 26, 137, 40},   {138, 26, 151, 40},
      {19, 62, 26, 75},     {28, 63, 35, 75},     {36, 63, 45, 75},     {49, 66, 57, 78},     {264, 82, 336, 195},
      {350, 87, 420, 194},  {471, 88, 542, 194},  {185, 89, 252, 211},  {549, 89, 628, 195},  {19, 253, 26, 266},
      {92, 253, 99, 266},   {28, 254, 36, 266},   {42, 254, 50, 266},   {52, 254, 59, 266},   {64, 257, 72, 269},
      {73, 257, 80, 266},   {82, 257, 87, 266},   {100, 257, 107, 269}, {586, 316, 594, 329}, {595, 316, 602, 329},
      {622, 316, 630, 329}, {560, 317, 567, 329}, {568, 317, 576, 329}, {577, 317, 585, 329}, {604, 317, 612, 329},
      {613, 317, 621, 329}};
  EXPECT_EQ(text_slope(price_tag), 0);
}

}  // namespace
}  // namespace zelk
