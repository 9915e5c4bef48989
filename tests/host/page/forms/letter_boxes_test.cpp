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

TEST(LetterBoxes, MakeWordsOfTheirLetters) {
  LetterBoxes row;
  for (int i = 0; i < 12; ++i) row.push_back(tagRECT{0, 0, width, height}.moved(100 + i * 50, 100));
  CPage page;
  page.set_letter_boxes({row});
  const auto write = [&](char16_t code, int box, int size) {
    LETTER letter;
    letter.code = code;
    letter.set_rect(tagRECT{0, 0, size, size}.moved(row[box].left + 12, row[box].top + 12));
    page.GetLetters().AddLetter(letter);
  };
  // Each letter was read as a word, on three lines.
  write(u'B', 0, 25);
  for (const auto& [code, box, size] : {std::tuple{u'5', 6, 25}, {u'l', 1, 25}, {u'.', 1, 4}}) {
    page.GetLetters().AddSpace(row[box].left, 1, /*underlined=*/false);
    write(code, box, size);
  }
  page.GetLetters().AddLineEnd();
  for (const auto& [code, box] : {std::pair{u'O', 7}, {u'D', 2}}) {
    write(code, box, 25);
    page.GetLetters().AddLineEnd();
  }

  join_boxed_letters(page);
  std::u16string text;
  for (const LETTER& letter : page.GetText()) text += letter.ends_line() ? u'|' : letter.code;
  EXPECT_EQ(to_utf8(text), "BID 50|");
}

}  // namespace
}  // namespace zelk
