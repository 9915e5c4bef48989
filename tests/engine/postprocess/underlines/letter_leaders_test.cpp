/*
 * Checks the leaders made from typed characters, where a run of dashes or dots becomes one letter
 * with a count, and the test of whether a line runs under a letter. Typed letters are 18 wide and
 * 20 apart.
 */
#include "engine/postprocess/underlines/letter_leaders.h"

#include <gtest/gtest.h>

#include "tests/support/typed_page.h"

namespace zelk {
namespace {

class LetterLeaders : public ::testing::Test, public test::TypedPage {};

TEST_F(LetterLeaders, AreMadeOfLongRunsThatDoNotFillTheirLine) {
  type(100, 100, u"a--_--b c----d");
  type(100, 200, u"-----e");
  type(100, 300, u"--------");
  find_dash_leaders(page);
  // Five mixed dashes are enough for a leader, four are not.
  EXPECT_EQ(text(), "a<dashes>b c----d\n<dashes>e\n--------\n");
  EXPECT_EQ(page.GetText()[1].count, 5);
  EXPECT_EQ(page.GetText()[1].rect(), (tagRECT{120, 70, 218, 100}));
}

TEST_F(LetterLeaders, AreMadeOfShortRunsOnlyInAColumnOfLongOnes) {
  type(100, 50, u"first...1");
  for (int line = 1; line <= 5; ++line) type(100, 100 * line, u"a.......2");
  type(100, 600, u"so... ..3");
  // A bullet amid the dots must not split the run.
  LETTER& fat_dot = page.GetText()[14];
  ASSERT_EQ(fat_dot.code, u'.');
  fat_dot.code = u'\u2022';
  find_dot_leaders(page);
  EXPECT_EQ(text(), "first<dots>1\na<dots>2\na<dots>2\na<dots>2\na<dots>2\na<dots>2\nso... <dots>3\n");
}

TEST(LineUnderLetter, CrossesItsMiddleNearItsFoot) {
  LETTER letter;
  letter.set_rect({100, 100, 120, 130});
  EXPECT_TRUE(line_under_letter(letter, {107, 141, 113, 141}));
  // The line reaches just 1 left of the middle at 110, where the accepted one reaches 3.
  EXPECT_FALSE(line_under_letter(letter, {109, 132, 200, 132}));
  EXPECT_FALSE(line_under_letter(letter, {0, 143, 200, 143}));
  EXPECT_FALSE(line_under_letter(letter, {0, 115, 200, 115}));
}

}  // namespace
}  // namespace zelk
