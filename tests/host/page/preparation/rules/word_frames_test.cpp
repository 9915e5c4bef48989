#include "host/page/preparation/rules/word_frames.h"

#include <gtest/gtest.h>

#include <utility>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

const LanguageSet english{LANGUAGES::english};

constexpr int height = 20;  // of the letters

struct Sheet {
  CImage page{{400, 110}, {}, 8};
  CImage colours{{400, 110}, {}, 8};

  Sheet() { page.FillRect(nullptr, 255); }
  void fill(const tagRECT& area, int level, int colour = 0) {
    page.FillRect(&area, level);
    colours.FillRect(&area, colour);
  }
  void draw_letters(int left, int right, int top = 40) {
    for (int x = left; x < right; x += 16) fill({x, top, x + 10, top + height}, 0);
  }
  void draw_line() { draw_letters(20, 380); }
  void draw_lines(const tagRECT& outer, int level, int colour = 0) {
    const auto& [left, top, right, bottom] = outer;
    for (const int y : {top, bottom - 2}) fill({left, y, right, y + 2}, level, colour);
    for (const int x : {left, right - 2}) fill({x, top, x + 2, bottom}, level, colour);
  }
};

constexpr tagRECT frame{127, 34, 232, 66};  // it touches the letter at its left

bool has_frame(const CImage& page) { return page.row(35)[180] < 200; }

TEST(WordFrames, GoWhateverTheirInkAndLeaveTheLettersThatTheyTouch) {
  const struct {
    int level;
    int colour;
    int depth;
    int paper = 255;
  } cases[] = {{0, 0, 1}, {0, 0, 8}, {150, 0, 8}, {76, 255, 8}, {179, 255, 8}, {0, 0, 8, 170}};
  for (const auto& [level, colour, depth, paper] : cases) {
    Sheet sheet;
    sheet.page.FillRect(nullptr, paper);
    sheet.draw_line();
    const CImage before = sheet.page;
    sheet.draw_lines(frame, level, colour);
    if (depth == 1) sheet.page = ImageCutThreshold(sheet.page, 128);
    wipe_frames_round_words(sheet.page, depth == 1 ? CImage() : sheet.colours, english);
    CImage left = depth == 1 ? sheet.page : ImageCutThreshold(sheet.page, 128);
    XorImgs(left, ImageCutThreshold(before, 128));
    // Of the letter, the line has hidden the edge.
    EXPECT_LE(ImageHistogram(left)[1], 2u * height) << level << " " << colour << " " << depth;
  }
}

TEST(WordFrames, StayWhereTheyAreCellsButtonsOrBoxesToFillIn) {
  Sheet cell;
  cell.draw_line();
  cell.draw_lines(frame, 0);
  cell.fill({100, 34, 260, 36}, 0);
  wipe_frames_round_words(cell.page, {}, english);
  EXPECT_TRUE(has_frame(cell.page));

  Sheet button;
  button.draw_letters(160, 200);
  button.draw_lines(frame, 0);
  wipe_frames_round_words(button.page, {}, english);
  EXPECT_TRUE(has_frame(button.page));

  // The same frame holds a key if others stand beside it.
  for (const auto& [left, is_key] : {std::pair{166, false}, {156, false}, {166, true}}) {
    Sheet check_box;
    check_box.fill({175, 40, 190, 40 + height}, 0);
    check_box.draw_lines({left, 34, 199, 66}, 0);
    check_box.draw_letters(100, 150);
    check_box.draw_letters(210, 300);
    if (is_key) check_box.draw_lines({204, 34, 306, 66}, 0);
    wipe_frames_round_words(check_box.page, {}, english);
    EXPECT_EQ(has_frame(check_box.page), !is_key) << left;
  }

  Sheet boxes_for_letters;
  for (int x = 40; x < 300; x += 28) {
    boxes_for_letters.fill({x + 7, 40, x + 17, 40 + height}, 0);
    boxes_for_letters.draw_lines({x, 34, x + 24, 66}, 0);
  }
  wipe_frames_round_words(boxes_for_letters.page, {}, english);
  EXPECT_TRUE(has_frame(boxes_for_letters.page));

  // As browsers draw them.
  Sheet framed_cells;
  for (int x = 10; x < 350; x += 53) {
    for (const int y : {34, 70}) {
      for (const int letter : {8, 21, 34}) framed_cells.fill({x + letter, y + 6, x + letter + 8, y + 6 + height}, 0);
      framed_cells.draw_lines({x, y, x + 50, y + 32}, 0);
    }
  }
  wipe_frames_round_words(framed_cells.page, {}, english);
  EXPECT_TRUE(has_frame(framed_cells.page));
}

TEST(WordFrames, OfLoneLettersGoButBoxesWithACrossStay) {
  for (const auto& [sign, stays] : {std::pair{u"B", false}, {u"4", false}, {u"x", true}}) {
    CImage page = *test::grey_pixels(test::render_line(sign, {.font = test::sans})).get_cimage();
    const tagRECT inside = Components(ImageCutThreshold(page, 128))[0].box.grown(14, 6);
    const tagRECT top{inside.left - 2, inside.top - 2, inside.right + 2, inside.top};
    const tagRECT left{top.left, top.top, inside.left, inside.bottom + 2};
    for (const tagRECT& line : {top, top.moved(0, inside.height() + 2), left, left.moved(inside.width() + 2, 0)})
      page.FillRect(&line, 0);
    wipe_frames_round_words(page, {}, english);
    EXPECT_EQ(page.row(top.top)[top.centre_x()] == 0, stays);
  }
}

// As they do where the page is a little turned.
TEST(WordFrames, GoThoughTheirLinesLean) {
  Sheet sheet;
  sheet.draw_line();
  const CImage before = sheet.page;
  for (int x = 127; x < 306; ++x) {
    for (const int y : {31, 65}) sheet.fill({x, y + x / 60, x + 1, y + x / 60 + 2}, 0);
  }
  for (const int x : {127, 304}) sheet.fill({x, 31 + x / 60, x + 2, 67 + x / 60}, 0);
  wipe_frames_round_words(sheet.page, {}, english);
  CImage left = ImageCutThreshold(sheet.page, 128);
  XorImgs(left, ImageCutThreshold(before, 128));
  EXPECT_LE(ImageHistogram(left)[1], 2u * height);
}

// The upright lines of a chart and scraps of round corners would be read as letters.
TEST(WordFrames, GoWithTheirCornersAndTheUprightLinesBetweenThem) {
  Sheet sheet;
  for (const auto& [x, top] : {std::pair{30, 2}, {30, 76}, {230, 2}, {230, 54}}) {
    sheet.draw_letters(x, x + 100, top + 6);
    sheet.draw_lines({x - 8, top, x + 114, top + 32}, 0);
  }
  sheet.fill({22, 2, 25, 5}, 255);
  sheet.fill({24, 4, 26, 6}, 0);
  const tagRECT upright{80, 34, 82, 76};
  const tagRECT letter{300, 34, 302, 54};
  for (const tagRECT& line : {upright, letter}) sheet.fill(line, 0);
  wipe_frames_round_words(sheet.page, {}, english);
  const CImage ink = ImageCutThreshold(sheet.page, 128);
  EXPECT_GT(sheet.page.row(5)[25], 200);
  EXPECT_EQ(ImageHistogram(ink, &upright)[1], 0);
  EXPECT_GE(ImageHistogram(ink, &letter)[1], letter.area() - 4);
}

TEST(WordFrames, GoWithTheLevelLinesBetweenThemButLeaveDashesAndLinesToFillIn) {
  const struct {
    int gap;
    int top;
    bool stays;
  } cases[] = {{60, 49, false}, {36, 49, true}, {60, 58, true}};
  for (const auto& [gap, top, stays] : cases) {
    Sheet sheet;
    for (const int x : {30, 152 + gap}) {
      sheet.draw_letters(x, x + 100);
      sheet.draw_lines({x - 8, 34, x + 114, 66}, 0);
    }
    const tagRECT line{144, top, 144 + gap, top + 2};
    sheet.fill(line, 0);
    wipe_frames_round_words(sheet.page, {}, english);
    EXPECT_EQ(sheet.page.row(top)[line.centre_x()] == 0, stays) << gap << " " << top;
  }
}

// In a tight "$3", the white between the letters passes for the inside of a frame.
TEST(WordFrames, AreNoLettersThatTouch) {
  Sheet sheet;
  sheet.draw_lines({166, 34, 190, 66}, 0);
  for (const int x : {168, 184}) sheet.fill({x, 42, x + 4, 58}, 0);
  sheet.draw_letters(196, 300);
  wipe_frames_round_words(sheet.page, {}, english);
  EXPECT_TRUE(has_frame(sheet.page));
}

// Else "[12]" would be read as "1121".
TEST(WordFrames, GiveBackTheArmsOfTheBracketsThatTheyHide) {
  Sheet sheet;
  for (const int x : {140, 156}) sheet.fill({x, 40, x + 10, 40 + height}, 0);
  for (const int x : {130, 174}) sheet.fill({x, 35, x + 3, 66}, 0);
  sheet.draw_lines({133, 36, 174, 63}, 76, 255);
  wipe_frames_round_words(sheet.page, sheet.colours, english);
  for (const int y : {35, 65}) {
    EXPECT_LT(sheet.page.row(y)[134], 128) << y;
    EXPECT_LT(sheet.page.row(y)[172], 128) << y;
  }
  EXPECT_GT(sheet.page.row(50)[134], 200);

  // All that the frame leaves of round ones looks like "1".
  Sheet round;
  for (const int x : {140, 156}) round.fill({x, 40, x + 10, 40 + height}, 0);
  for (const auto& [left, right] : {std::pair{130, 174}, {129, 175}}) {
    const int top = left == 130 ? 38 : 45;
    for (const int x : {left, right}) round.fill({x, top, x + 3, 100 - top}, 0);
  }
  round.draw_lines({133, 36, 174, 63}, 76, 255);
  wipe_frames_round_words(round.page, round.colours, english);
  for (const int x : {133, 173}) {
    EXPECT_LT(round.page.row(37)[x], 128) << x;
    EXPECT_LT(round.page.row(62)[x], 128) << x;
    EXPECT_GT(round.page.row(50)[x], 200) << x;
  }
}

}  // namespace
}  // namespace zelk
