#include "host/page/preparation/letter_boxes.h"

#include <gtest/gtest.h>

#include "host/language/utf8.h"
#include "host/page/forms/boxed_letters.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr int width = 46;
constexpr int height = 54;

// Boxes that share their sides, with a blot for a letter in the first of each row.
CImage drawn_boxes(int columns, int rows) {
  CImage page({600, 300}, {}, 1);
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const tagRECT box = tagRECT{0, 0, width + 3, height + 3}.moved(50 + column * width, 50 + row * height);
      const tagRECT inside = box.grown(-3, -3);
      page.nsW32_SetRect(&box);
      page.ClearRect(&inside);
    }
    const tagRECT letter = tagRECT{0, 0, 20, 30}.moved(65, 62 + row * height);
    page.nsW32_SetRect(&letter);
  }
  return page;
}

int ink_of(const CImage& page) {
  int count = 0;
  for (int y = 0; y < page.height(); ++y) {
    for (int x = 0; x < page.width(); ++x) count += page.GetPixel(x, y);
  }
  return count;
}

TEST(LetterBoxes, AreWipedOffAndLeaveTheirLetters) {
  CImage page = drawn_boxes(6, 1);
  const std::vector<LetterBoxes> rows = wipe_letter_boxes(page);
  ASSERT_EQ(rows.size(), 1u);
  EXPECT_EQ(rows[0].size(), 6u);
  EXPECT_EQ(ink_of(page), 20 * 30);
}

TEST(LetterBoxes, AreNoCellsOfATable) {
  CImage page = drawn_boxes(6, 3);
  const int ink = ink_of(page);
  EXPECT_TRUE(wipe_letter_boxes(page).empty());
  EXPECT_EQ(ink_of(page), ink);
}

class LettersInBoxes : public testing::Test {
 protected:
  LettersInBoxes() {
    for (int i = 0; i < 12; ++i) row_.push_back(tagRECT{0, 0, width, height}.moved(100 + i * 50, 100));
    page_.set_letter_boxes({row_});
  }

  void write(char16_t code, int box, int size, int indent = 12) {
    LETTER letter;
    letter.code = code;
    letter.set_rect(tagRECT{0, 0, size, size}.moved(row_[box].left + indent, row_[box].top + 12));
    page_.GetLetters().AddLetter(letter);
  }
  void write_line(char16_t code, int left, int top) {
    LETTER letter;
    letter.code = code;
    letter.set_rect(tagRECT{0, 0, 20, 25}.moved(left, top));
    letter.size = 25;
    page_.GetLetters().AddLetter(letter);
    page_.GetLetters().AddLineEnd();
  }
  std::string joined() {
    join_boxed_letters(page_);
    std::u16string text;
    for (const LETTER& letter : page_.GetText()) text += letter.ends_line() ? u'|' : letter.code;
    return to_utf8(text);
  }

  LetterBoxes row_;
  CPage page_;
};

TEST_F(LettersInBoxes, MakeWords) {
  // As recognition leaves them: each letter a word, on three lines.
  write(u'B', 0, 25);
  for (const auto& [code, box, size] : {std::tuple{u'5', 6, 25}, {u'I', 1, 25}, {u'.', 1, 4}}) {
    page_.GetLetters().AddSpace(row_[box].left, 1, /*underlined=*/false);
    write(code, box, size);
  }
  page_.GetLetters().AddLineEnd();
  for (const auto& [code, box] : {std::pair{u'0', 7}, {u'D', 2}, {u'a', 9}, {u'l', 10}, {u't', 11}}) {
    write(code, box, 25);
    page_.GetLetters().AddLineEnd();
  }
  EXPECT_EQ(joined(), "BID 50 alt|");
}

TEST_F(LettersInBoxes, FollowTheLabelAtTheirLeft) {
  write(u'5', 0, 25);
  page_.GetLetters().AddLineEnd();
  write_line(u'N', 60, 112);
  EXPECT_EQ(joined(), "N 5|");
}

TEST_F(LettersInBoxes, StayInTheirColumnOfText) {
  write_line(u'N', 60, 112);
  write(u'5', 0, 25);
  page_.GetLetters().AddLineEnd();
  write_line(u'T', row_[0].left, row_[0].bottom + 20);
  EXPECT_EQ(joined(), "N|5|T|");
}

TEST_F(LettersInBoxes, AreWordsOfTheirOwnWhereABoxHoldsSeveral) {
  write(u'7', 0, 18);
  page_.GetLetters().AddLineEnd();
  write(u'N', 1, 18, 4);
  write(u'o', 1, 14, 24);
  page_.GetLetters().AddLineEnd();
  EXPECT_EQ(joined(), "7 No|");
}

TEST_F(LettersInBoxes, AreWordsInTheFirstWeekOfACalendar) {
  LetterBoxes second_week;
  for (const tagRECT& box : row_) second_week.push_back(box.moved(0, 60));
  page_.set_letter_boxes({row_, second_week});
  for (const int day : {0, 1}) write(u'8', day, 18);
  page_.GetLetters().AddLineEnd();
  row_ = second_week;
  for (const int day : {0, 1}) {
    write(u'1', day, 18, 4);
    write(u'5', day, 18, 24);
  }
  page_.GetLetters().AddLineEnd();
  EXPECT_EQ(joined(), "8 8|15 15|");
}

}  // namespace
}  // namespace zelk
