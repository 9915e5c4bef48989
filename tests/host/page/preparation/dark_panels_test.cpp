#include "host/page/preparation/dark_panels.h"

#include <gtest/gtest.h>

#include <cmath>

#include "host/image/components.h"

namespace zelk {
namespace {

constexpr int letter_height = 12;

void paint(CImage& page, const tagRECT& box, int value) { page.FillRect(&box, value); }

// An "H" 8 pixels wide.
void draw_h(CImage& page, int x, int y) {
  paint(page, {x, y, x + 2, y + letter_height}, 0);
  paint(page, {x + 6, y, x + 8, y + letter_height}, 0);
  paint(page, {x, y + 5, x + 8, y + 7}, 0);
}

// A tree.
void draw_logo(CImage& page, int left, int top, int height = 80) {
  paint(page, {left + 30, top, left + 36, top + height}, 0);
  for (int y = top; y < top + height; y += 14) paint(page, {left, y, left + 66, y + 5}, 0);
}

TEST(DarkPanels, WordsBesideALogoBecomeInk) {
  CImage page({600, 400}, {}, 1);
  paint(page, {50, 50, 550, 350}, 1);
  draw_logo(page, 70, 60);
  for (const int y : {180, 210}) {
    for (int i = 0; i < 20; ++i) draw_h(page, 200 + 12 * i, y);
  }
  lighten_dark_panels(page, letter_height);
  EXPECT_EQ(Components(page).size(), 41);
}

TEST(DarkPanels, LabelsUnderLargerIconsBecomeInk) {
  CImage page({600, 600}, {}, 1);
  paint(page, {50, 50, 250, 550}, 1);
  for (int item = 0; item < 6; ++item) {
    draw_logo(page, 110, 70 + 80 * item, 33);
    for (int i = 0; i < 4; ++i) draw_h(page, 117 + 12 * i, 115 + 80 * item);
  }
  lighten_dark_panels(page, letter_height);
  EXPECT_EQ(Components(page).size(), 6 * 5);
}

// The sides of an open frame would be read as "I", and a rule under the heading would part it from its text.
TEST(DarkPanels, TheFrameOfANoticeIsLedOnRoundTheBarOfItsHeading) {
  CImage page({600, 300}, {}, 1);
  paint(page, {50, 50, 550, 250}, 1);
  paint(page, {54, 80, 546, 246}, 0);
  for (int i = 0; i < 6; ++i) draw_h(page, 70 + 12 * i, 59);
  lighten_dark_panels(page, letter_height);
  EXPECT_EQ(Components(page).size(), 1 + 6);
  EXPECT_EQ(Components(page, false).size(), 2);
  EXPECT_EQ(page.GetPixel(300, 50), 1);
  EXPECT_EQ(page.GetPixel(300, 79), 0);
}

// A rule over some of its columns alone would part their headings from the others.
TEST(DarkPanels, TheBarsOverTheColumnsOfATableGetNoFrames) {
  CImage page({600, 300}, {}, 1);
  for (const int left : {50, 204, 358}) {
    paint(page, {left, 50, left + 150, 250}, 1);
    paint(page, {left + 4, 80, left + 146, 250}, 0);
    for (int i = 0; i < 6; ++i) draw_h(page, left + 20 + 12 * i, 59);
  }
  lighten_dark_panels(page, letter_height);
  for (const int x : {125, 279, 433}) EXPECT_EQ(page.GetPixel(x, 50), 0);
}

// As the addresses of an invoice, which stand further apart than the columns of a table.
TEST(DarkPanels, NoticesSideBySideKeepTheirFrames) {
  CImage page({600, 300}, {}, 1);
  for (const int left : {50, 308}) {
    paint(page, {left, 50, left + 250, 250}, 1);
    paint(page, {left + 4, 80, left + 246, 246}, 0);
    for (int i = 0; i < 6; ++i) draw_h(page, left + 20 + 12 * i, 59);
  }
  lighten_dark_panels(page, letter_height);
  for (const int x : {175, 433}) EXPECT_EQ(page.GetPixel(x, 50), 1);
}

// As beside the unread messages of a menu.
TEST(DarkPanels, TwoFiguresOnADiscBecomeInk) {
  constexpr int diameter = 26;
  CImage page({100, 100}, {}, 1);
  for (int y = 0; y < diameter; ++y) {
    const double height = y + 0.5 - diameter / 2.0;
    const int half = static_cast<int>(std::lround(std::sqrt(diameter * diameter / 4.0 - height * height)));
    paint(page, {50 - half, 30 + y, 50 + half, 31 + y}, 1);
  }
  draw_h(page, 41, 37);
  draw_h(page, 51, 37);
  lighten_dark_panels(page, letter_height);
  EXPECT_EQ(Components(page).size(), 2);
}

// As in a headline so bold that its letters touch. Their counters stand in a row like words.
TEST(DarkPanels, HeavyLettersWithSmallCountersAreNone) {
  CImage page({400, 100}, {}, 1);
  paint(page, {20, 20, 380, 60}, 1);
  for (int x = 40; x < 360; x += 40) paint(page, {x, 35, x + 7, 45}, 0);
  CImage before;
  lighten_dark_panels(EditedPage(page, before), letter_height);
  EXPECT_TRUE(before.empty());
}

TEST(DarkPanels, AnUnevenGroundIsNone) {
  for (const int other_shade : {20, 120}) {
    CImage page({400, 100}, {}, 8);
    paint(page, page.bounds(), 255);
    paint(page, {20, 20, 380, 60}, 20);
    for (int x = 20; x < 380; x += 8) paint(page, {x, 20, x + 4, 60}, other_shade);
    for (int x = 40; x < 360; x += 12) {
      paint(page, {x, 34, x + 2, 46}, 250);
      paint(page, {x + 2, 39, x + 8, 41}, 250);
      paint(page, {x + 6, 34, x + 8, 46}, 250);
    }
    CImage before;
    lighten_dark_panels(EditedPage(page, before), letter_height);
    EXPECT_EQ(before.empty(), other_shade != 20);
  }
}

// The paper between them would become ink, and the figures at the axis part of a drawing.
TEST(DarkPanels, TheBarsOfAChartWithAGridAreNone) {
  CImage page({700, 500}, {}, 1);
  for (int x = 60; x < 660; x += 30) paint(page, {x, 100, x + 20, 420}, 1);
  for (int y = 100; y <= 420; y += 80) paint(page, {40, y, 680, y + 3}, 1);
  CImage before;
  lighten_dark_panels(EditedPage(page, before), letter_height);
  EXPECT_TRUE(before.empty());
}

}  // namespace
}  // namespace zelk
