#include "host/page/preparation/rules/dotted_grids.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace zelk {
namespace {

constexpr int letter_height = 10;

struct Dots {
  int size;
  int gap;
};

void draw(CImage& page, tagRECT line, Dots dots) {
  const bool is_level = line.width() > line.height();
  for (int at = is_level ? line.left : line.top; at < (is_level ? line.right : line.bottom);
       at += dots.size + dots.gap) {
    const tagRECT dot = is_level ? tagRECT{at, line.top, at + dots.size, line.bottom}
                                 : tagRECT{line.left, at, line.right, at + dots.size};
    page.FillRect(&dot, 90);
  }
}

CImage blank_page() {
  CImage page({400, 300}, {}, 8);
  page.FillRect(nullptr, 255);
  return page;
}

TEST(DottedGrids, BecomeWhole) {
  for (const Dots dots : {Dots{1, 1}, {1, 3}, {3, 2}}) {
    SCOPED_TRACE(testing::Message() << dots.size << " and " << dots.gap);
    CImage page = blank_page();
    for (int y = 20; y <= 260; y += 40) draw(page, {20, y, 380, y + 1}, dots);
    for (int x = 20; x <= 380; x += 90) draw(page, {x, 20, x + 1, 260}, dots);
    ASSERT_TRUE(close_dotted_grids(page, letter_height));
    EXPECT_TRUE(std::all_of(page.row(60) + 20, page.row(60) + 380, [](int level) { return level == 90; }));
    for (int y = 20; y < 260; ++y) ASSERT_EQ(page.GetPixel(110, y), 90) << y;
  }
}

TEST(DottedGrids, AreNeitherLeadersNorADottedGround) {
  CImage leaders = blank_page();
  for (int y = 20; y < 280; y += 14) draw(leaders, {80, y, 300, y + 1}, {1, 3});
  EXPECT_FALSE(close_dotted_grids(leaders, letter_height));
  CImage ground = blank_page();
  for (int y = 20; y < 280; y += 5) draw(ground, {20, y, 380, y + 1}, {1, 4});
  EXPECT_FALSE(close_dotted_grids(ground, letter_height));
  // Every other column of dots runs through a letter.
  CImage written = blank_page();
  for (int y = 20; y < 280; y += 9) draw(written, {20, y, 380, y + 3}, {3, 6});
  for (int x = 27; x < 380; x += 18) {
    const tagRECT letter{x, 97, x + 9, 97 + letter_height};
    written.FillRect(&letter, 0);
  }
  EXPECT_FALSE(close_dotted_grids(written, letter_height));
}

TEST(DottedGrids, KeepClearOfText) {
  constexpr int on_the_line = 96;
  for (const int letter_left : {on_the_line, 100, 70}) {
    SCOPED_TRACE(letter_left);
    CImage map = blank_page();
    draw(map, {100, 20, 101, 260}, {3, 2});
    const tagRECT letter{letter_left, 100, letter_left + 9, 100 + letter_height};
    map.FillRect(&letter, 0);
    EXPECT_EQ(close_dotted_grids(map, letter_height), letter_left != on_the_line);
  }
}

}  // namespace
}  // namespace zelk
