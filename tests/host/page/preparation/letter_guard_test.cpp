/*
 * Exercises the two functions that compare a page before and after a cleaning step.
 * put_lost_letters_back() takes the earlier page and restores to the cleaned one the text that was
 * wiped, while spoils_letters() says whether the change did the letters more harm than good. The
 * tests play the cleaning step themselves, by passing a page with things removed, added or
 * thickened, and judge restored pages by counting differing pixels.
 */
#include "host/page/preparation/letter_guard.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

const LanguageSet english{LANGUAGES::english};

// The area's right and bottom edges are exclusive, and it must lie within both pages.
int differences(const CImage& page, const CImage& other, const tagRECT& area) {
  int count = 0;
  for (int y = area.top; y < area.bottom; ++y) {
    for (int x = area.left; x < area.right; ++x) count += page.GetPixel(x, y) != other.GetPixel(x, y);
  }
  return count;
}

// A line of text on the left, and a ring on the right.
struct Sheet {
  explicit Sheet(const CImage& line) : page({line.width() + 300, line.height() + 100}, {}, line.bits_per_pixel()) {
    const int paper = page.bits_per_pixel() == 1 ? 0 : 255;
    const int ink = page.bits_per_pixel() == 1 ? 1 : 0;
    page.FillRect(nullptr, paper);
    // Copied after the paper is filled but before anything is drawn, so it serves as the result of
    // a step that wiped everything.
    blank = page;
    text = {0, 50, line.width(), 50 + line.height()};
    page.paste(text.left, text.top, line, line.bounds());
    drawing = {line.width() + 100, 20, line.width() + 200, 80};
    page.FillRect(&drawing, ink);
    // This leaves a rim of 8 pixels.
    const tagRECT inside = drawing.grown(-8, -8);
    page.FillRect(&inside, paper);
  }

  CImage page;
  CImage blank;
  tagRECT text;
  tagRECT drawing;
};

TEST(LetterGuard, WhatAStepWipesComesBackOnlyIfItIsText) {
  const test::RenderedPage line = test::render_line(u"Still 24.99 for a kilo.", {.font = test::sans});
  const struct {
    CImage line;
    bool inverted;
    CleaningStep step;
    // Only the step with Scope::page is expected to bring back the drawing as well as the text.
    bool drawing_returns;
  } cases[] = {{*test::bilevel_pixels(line).get_cimage(), false, {34}, false},
               {*test::grey_pixels(line).get_cimage(), false, {34}, false},
               {*test::grey_pixels(line).get_cimage(), false, {34, TextGround::tinted}, false},
               {*test::grey_pixels(line).get_cimage(), true, {34, TextGround::as_given}, false},
               {*test::bilevel_pixels(line).get_cimage(), false, {34, TextGround::white, Scope::page}, true}};
  for (const auto& [picture, inverted, step, drawing_returns] : cases) {
    SCOPED_TRACE(&picture - &cases[0].line);
    Sheet sheet(picture);
    // Both pages are inverted, so the text is light on dark before the step and the wiped page is
    // plain dark.
    if (inverted) {
      sheet.page.InvertRect();
      sheet.blank.InvertRect();
    }
    CImage page = sheet.blank;
    put_lost_letters_back(sheet.page, page, step, english);
    // At most 2% of the pixels that were wiped may still differ; if the text had 5000, that is
    // 100.
    EXPECT_LE(differences(page, sheet.page, sheet.text), 0.02 * differences(sheet.blank, sheet.page, sheet.text));
    // The drawing returns to the last pixel or counts as not returned.
    EXPECT_EQ(differences(page, sheet.page, sheet.drawing) == 0, drawing_returns);
  }
}

TEST(LetterGuard, AStepThatFreesLettersStands) {
  const test::RenderedPage line = test::render_line(u"Still 24.99 for a kilo.", {.font = test::sans});
  const CImage text = *test::bilevel_pixels(line).get_cimage();
  CImage struck = text;
  // A line three pixels high strikes through the text. The step has removed it, and nothing of it
  // may come back with the letters.
  const tagRECT rule{0, text.height() / 2, text.width(), text.height() / 2 + 3};
  struck.FillRect(&rule, 1);
  CImage page = text;
  put_lost_letters_back(struck, page, {34}, english);
  EXPECT_EQ(differences(page, text, text.bounds()), 0);
}

TEST(LetterGuard, BlottedFiguresAreSpoiledWhicheverWayTheyLie) {
  const test::RenderedPage times = test::render_line(u"06:42 07:32 08:47 09:57", {.font = test::serif_bold});
  for (const IMG_ROTATE turn : {IMG_ROTATE::none, IMG_ROTATE::right, IMG_ROTATE::down, IMG_ROTATE::left}) {
    SCOPED_TRACE(static_cast<int>(turn));
    CImage clear;
    clear.RotateImageArea(*test::bilevel_pixels(times).get_cimage(), nullptr, turn);
    CImage blotted = clear;
    // Repeated dilation thickens the strokes until the figures run into blots.
    for (int i = 0; i < 3; ++i) ImgDilatation8(blotted);
    EXPECT_TRUE(spoils_letters(clear, blotted, english));
    // With the arguments exchanged, the same change is an improvement.
    EXPECT_FALSE(spoils_letters(blotted, clear, english));
  }
}

// A printer's dots are known as letters only by chance, which may happen on their side alone.
TEST(LetterGuard, AFewLettersLostOnTheirSideDoNotOutweighALineThatWasFreed) {
  const CImage line = *test::bilevel_pixels(test::render_line(u"Still 24.99 for a kilo.", {})).get_cimage();
  CImage word = *test::bilevel_pixels(test::render_line(u"weight", {})).get_cimage();
  word.RotateImageArea(word, nullptr, IMG_ROTATE::left);
  // Before, there is just the word lying on its side; afterwards it is gone.
  CImage before({line.width(), std::max(line.height(), word.height())}, {}, 1);
  CImage after = before;
  before.paste(0, 0, word, word.bounds());
  // Losing the word is damage as long as nothing is gained. Once the upright line appears in its
  // place, the gain outweighs it.
  EXPECT_TRUE(spoils_letters(before, after, english));
  after.paste(0, 0, line, line.bounds());
  EXPECT_FALSE(spoils_letters(before, after, english));
}

// Cut off between two labels, they look like slashes, and like x's where they cross.
TEST(LetterGuard, TheStrokesOfAHatchingStayAway) {
  const CImage blank({400, 80}, {}, 1);
  CImage slanting = blank;
  CImage crossed = blank;
  const auto draw = [](CImage& page, int x, int y, int width) {
    const tagRECT piece{x, y, x + width, y + 1};
    page.FillRect(&piece, 1);
  };
  for (int x = 40; x < 360; x += 14) {
    // The stroke moves one pixel left every two rows, so over its 20 rows it leans by about 10.
    for (int y = 30; y < 50; ++y) draw(slanting, x - y / 2, y, 3);
  }
  for (int x = 40; x < 360; x += 16) {
    // The two strokes start 12 pixels apart and meet at y = 6, where both are at x + 6. Each cross
    // is 14 pixels wide, which leaves a gap of 2 to the next.
    for (int y = 0; y < 13; ++y) {
      draw(crossed, x + y, 30 + y, 2);
      draw(crossed, x + 12 - y, 30 + y, 2);
    }
  }
  for (const CImage* hatched : {&slanting, &crossed}) {
    // The cleaned page is empty, so any stroke taken for a letter would show up as a difference.
    CImage page = blank;
    put_lost_letters_back(*hatched, page, {34}, english);
    EXPECT_EQ(differences(page, blank, blank.bounds()), 0) << (hatched == &crossed);
  }
}

}  // namespace
}  // namespace zelk
