// The host's blocks of text, on pages of boxes that stand for letters.
#include "host/page/backdrop/text_blocks.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace zelk::test {
namespace {

constexpr int line_pitch = 50;

struct MarkedPage {
  // Letters of 20 x 30 pixels in fixed pitch, with a blank in the given place of every line.
  MarkedPage& lines(int left, int top, int length, int count, int pitch = 24, int blank = -1) {
    for (int line = 0; line < count; ++line) {
      for (int place = 0; place < length; ++place) {
        if (place == blank || (place + 3 * line) % 7 == 6) continue;
        marks.push_back(
            {tagRECT{0, 0, 20, 30}.moved(left + place * pitch, top + line * line_pitch), PageMark::Kind::letter});
      }
    }
    return *this;
  }

  std::vector<TextBlock> blocks() const { return find_text_blocks(marks, {{0, 0, 2000, 2000}, 30, {}}); }

  std::vector<tagPOINT> block_corners() const {
    std::vector<tagPOINT> corners;
    for (const TextBlock& block : blocks()) corners.push_back({block.front().left, block.front().top});
    return corners;
  }

  std::vector<PageMark> marks;
};

TEST(TextBlocks, ColumnsUnderATitleAreReadInTurnThoughTheirParagraphsEndSideBySide) {
  MarkedPage page;
  page.lines(400, 0, 25, 1, 24);
  for (const int left : {0, 700}) page.lines(left, 200, 26, 5).lines(left, 550, 26, 5);
  page.lines(0, 900, 55, 2);
  EXPECT_EQ(page.block_corners(),
            (std::vector<tagPOINT>{{400, 0}, {0, 200}, {0, 550}, {700, 200}, {700, 550}, {0, 900}}));
}

// "From" and "To" are narrower than any column, and the white between them runs on through the items of the bill.
TEST(TextBlocks, AddressesOverATableAreReadInTurn) {
  MarkedPage page;
  for (const int left : {0, 460}) page.lines(left, 0, 3, 1).lines(left, 50, 15, 3);
  for (int row = 0; row < 3; ++row) {
    for (const int left : {0, 460, 583, 706}) page.lines(left, 280 + 100 * row, left == 0 ? 12 : 3, 1);
  }
  const std::vector<tagPOINT> corners = page.block_corners();
  ASSERT_GE(corners.size(), 2u);
  EXPECT_EQ(corners[0], (tagPOINT{0, 0}));
  EXPECT_EQ(corners[1], (tagPOINT{460, 0}));
}

TEST(TextBlocks, BulletsAndAlignedTypewriterSpacesMakeNoColumns) {
  EXPECT_EQ(MarkedPage().lines(0, 0, 1, 2).lines(200, 0, 30, 2).blocks().size(), 1u);
  EXPECT_EQ(MarkedPage().lines(0, 0, 40, 12, 30, 20).blocks().size(), 1u);
}

TEST(TextBlocks, TextThatRunsRoundAPictureKeepsOutOfIt) {
  constexpr tagRECT picture{500, 100, 960, 330};
  MarkedPage page;
  page.lines(0, 0, 40, 2).lines(0, 100, 20, 5).lines(0, 350, 40, 2);
  const std::vector<PageMark> letters = page.marks;
  page.marks.push_back({picture, PageMark::Kind::obstacle});

  std::vector<tagRECT> rects;
  for (const TextBlock& block : page.blocks()) rects.insert(rects.end(), block.begin(), block.end());
  for (const tagRECT& rect : rects) EXPECT_FALSE(rect.overlaps(picture));
  for (const PageMark& letter : letters) {
    EXPECT_EQ(std::ranges::count_if(rects, [&](const tagRECT& rect) { return rect.contains(letter.box); }), 1);
  }
}

TEST(TextBlocks, ASidebarKeepsItsLinesFromTheTextThatRunsCloselyRoundIt) {
  constexpr tagRECT frame{485, 90, 965, 340};
  MarkedPage page;
  page.lines(0, 0, 40, 2).lines(0, 100, 20, 5).lines(0, 350, 40, 2).lines(490, 100, 19, 2);
  std::vector<RLINE> lines;
  for (const int y : {frame.top, frame.bottom}) {
    lines.push_back({.x1 = frame.left, .y1 = y, .x2 = frame.right, .y2 = y, .flags = LineFlag::horizontal});
  }
  for (const int x : {frame.left, frame.right}) {
    lines.push_back({.x1 = x, .y1 = frame.top, .x2 = x, .y2 = frame.bottom, .flags = LineFlag::vertical});
  }

  const std::vector<TextBlock> blocks = find_text_blocks(page.marks, {{0, 0, 2000, 2000}, 30, lines});
  ASSERT_EQ(blocks.size(), 2u);
  for (const tagRECT& rect : blocks[0]) EXPECT_FALSE(rect.overlaps(frame));
  EXPECT_EQ(blocks[1], (TextBlock{{490, 100, 942, 180}}));
}

}  // namespace
}  // namespace zelk::test
