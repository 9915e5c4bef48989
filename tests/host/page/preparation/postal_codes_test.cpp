/*
 * Checks that wipe_postal_codes removes a row of strokes that forms a code and leaves other ink,
 * by drawing strokes from a string of signs and counting the set pixels that remain.
 */
#include "host/page/preparation/postal_codes.h"

#include <gtest/gtest.h>

#include <string>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

// One stroke for each sign: "|" is high, "'" rises, "," goes down and "-" does neither.
CImage strokes(const std::string& signs, double slope = 0, int pitch = 10) {
  CImage page({1000, 200}, {}, 1);
  for (int i = 0; i < std::ssize(signs); ++i) {
    const int x = 50 + pitch * i;
    const int y = 80 + static_cast<int>(slope * x);
    const bool rises = signs[i] == '|' || signs[i] == '\'';
    const bool goes_down = signs[i] == '|' || signs[i] == ',';
    // With y at 80, "|" covers rows 80 to 107, "'" 80 to 97, "," 89 to 107 and "-" 89 to 97.
    const tagRECT stroke{x, rises ? y : y + 9, x + 4, goes_down ? y + 28 : y + 18};
    if (signs[i] != ' ') page.FillRect(&stroke, 1);
  }
  return page;
}

// Takes a copy, so the caller's page keeps its ink for the comparison.
std::uint32_t ink_left(CImage page) {
  wipe_postal_codes(page, Components(page));
  return ImageHistogram(page)[1];
}

std::string repeated(const std::string& signs) {
  std::string result;
  while (result.size() < 65) result += signs;
  return result;
}

TEST(PostalCodes, GoAndTheAddressCloseBelowStays) {
  for (const double slope : {0.0, 0.03}) {
    CImage page = strokes(repeated("|',-,|-''|,"), slope);
    const tagRECT letter{300, 150, 320, 175};
    page.FillRect(&letter, 1);
    EXPECT_EQ(ink_left(page), letter.area()) << slope;
  }
}

TEST(PostalCodes, OtherStrokesStay) {
  for (const char* signs : {"|", "|',-, ", "||'  |"}) {
    const CImage page = strokes(repeated(signs));
    EXPECT_EQ(ink_left(page), ImageHistogram(page)[1]) << signs;
  }
  CImage worn_dots = strokes(repeated("---'"), 0, 14);
  for (int x = 55; x < 950; x += 14) {
    // Dots lie in the gaps: strokes cover columns 50 to 53 and 64 to 67, and the dot between them
    // 55 to 62, which leaves one clear column on either side.
    const tagRECT dot{x, 89, x + 8, 99};
    worn_dots.FillRect(&dot, 1);
  }
  EXPECT_EQ(ink_left(worn_dots), ImageHistogram(worn_dots)[1]);
}

}  // namespace
}  // namespace zelk
