/*
 * Draws pages as pixels and takes them through locating, recognition and post-processing in that
 * order, each step working on what the one before left on the page. The checks look at the
 * finished letters, frames and rules, not at intermediate results. A small fixture prints single
 * lines and filled rectangles at exact places, so that underlines, leaders and list marks can be
 * set against known text.
 */
#include <gmock/gmock.h>

#include "engine/face/zelk.h"
#include "tests/support/rendered_text.h"
#include "tests/support/zoned_page.h"

namespace zelk {
namespace {

// Spaces are left out, so the counts before and after post-processing stay comparable even if the
// spacing changes.
int count_letters(const CPage& page) {
  return static_cast<int>(std::ranges::count(page.GetText(), false, &LETTER::is_space));
}

TEST(FinishedPage, ABoxedTextGivesOneFrameAndLosesNoLetter) {
  const PIXELS text = test::bilevel_pixels(test::render_page(test::sample_text, {.width = 1800}));
  test::ZonedPage page;
  CImage& image = *page.GetImage(IMAGEINDEX::bilevel);
  const tagRECT box{200, 200, 200 + text.x_size(), 200 + text.y_size()};
  const tagRECT border = box.grown(4, 4);
  // Fills the whole bordered area first and pastes the text over its middle, which leaves a ring 4
  // pixels wide. In the opposite order the fill would cover the text.
  image.FillRect(&border, 1);
  image.paste(box.left, box.top, *text.get_cimage(), text.get_cimage()->bounds());

  ASSERT_EQ(LocateTarvoZones(&page, automatic_page.bits(), 0, nullptr, nullptr), RECERR::ok);
  EXPECT_GT(GetLineNumber(&page, 0), 1);
  ASSERT_EQ(TarvoRecognize(&page, nullptr, nullptr, nullptr, &page.GetLetters(), 0), RECERR::ok);
  const int letters_read = count_letters(page);
  // Without a good number of letters, the later test for equal counts would pass on a page where
  // nothing was read.
  ASSERT_GT(letters_read, 500);
  ASSERT_EQ(TarvoPostProcess(0, &page, false, false, false, 0), RECERR::ok);

  EXPECT_EQ(count_letters(page), letters_read);
  ASSERT_EQ(page.FrameCount(), 1);
  EXPECT_TRUE(page.Frame(0).rect.contains(box) && border.contains(page.Frame(0).rect));
  // The four sides of the box must not come back as rules in addition to the frame.
  EXPECT_EQ(page.LineCount(), 0);
  for (const LETTER& letter : page.GetText()) {
    ASSERT_TRUE(letter.is_space() || page.OCRZone(letter.zone).intersects(letter.rect()));
  }
}

// Print and rules that go through all three steps.
class PrintedPage : public ::testing::Test {
 protected:
  void fill(const tagRECT& rect) { page.GetImage(IMAGEINDEX::bilevel)->FillRect(&rect, 1); }

  // Answers the box of the ink.
  tagRECT print(int left, int top, std::u16string_view text) {
    const test::RenderedPage line = test::render_line(text);
    const auto& ink = line.lines.front().box;
    const tagRECT box{ink.left, ink.top, ink.right, ink.bottom};
    // Copies just the ink, so `left` and `top` place the ink itself and not the margin of the
    // rendered line. Ink at (12, 30) printed at (200, 260) moves by (188, 230), and the answer is
    // in page coordinates.
    page.GetImage(IMAGEINDEX::bilevel)->paste(left, top, *test::bilevel_pixels(line).get_cimage(), box);
    return box.moved(left - box.left, top - box.top);
  }

  // A failed ASSERT leaves this helper but not the test that called it, so the checks after the
  // call still run.
  void read() {
    ASSERT_EQ(LocateTarvoZones(&page, automatic_page.bits(), 0, nullptr, nullptr), RECERR::ok);
    ASSERT_EQ(TarvoRecognize(&page, nullptr, nullptr, nullptr, &page.GetLetters(), 0), RECERR::ok);
    ASSERT_EQ(TarvoPostProcess(0, &page, false, false, false, 0), RECERR::ok);
  }

  // A dotted leader is a tilde.
  template <class Wanted>
  std::u16string text_if(Wanted wanted) const {
    std::u16string text;
    for (const LETTER& letter : page.GetText()) {
      // The tilde does not depend on `wanted`, and it is written even when the leader sits on a
      // space.
      if (letter.leader == LeaderKind::dotted) text += u'~';
      if (!letter.is_space() && wanted(letter)) text += letter.code;
    }
    return text;
  }

  test::ZonedPage page;
};

TEST_F(PrintedPage, AnUnderlineMarksItsWordAndIsNoRuleButASeparatorIs) {
  print(200, 200, u"The harbour was closed for the whole of the winter");
  const tagRECT word = print(print(200, 260, u"and all the boats").right + 16, 260, u"remained");
  print(word.right + 16, 260, u"in the old dock");
  print(200, 320, u"until the ice had left the mouth of the river at last.");
  // "remained" has no descender, so the bottom of its ink is the baseline and the stroke, 3 pixels
  // thick, runs 4 below it.
  fill({word.left, word.bottom + 4, word.right, word.bottom + 7});
  fill({200, 600, 1200, 604});
  read();
  EXPECT_EQ(text_if([](const LETTER& letter) { return letter.style.has(LetterStyle::underlined); }), u"remained");
  ASSERT_EQ(page.LineCount(), 1);
  EXPECT_NEAR(page.Line(0).y1, 602, 2);
}

TEST_F(PrintedPage, ATableOfContentsKeepsItsNumbersBehindOneLeaderEach) {
  int top = 200;
  for (const auto& [title, number] : {std::pair{u"The old harbour", u"25"},
                                      {u"Timber and coal", u"48"},
                                      {u"The last boats", u"73"},
                                      {u"Winter weather", u"96"}}) {
    const tagRECT entry = print(200, top, title);
    // Dots are set from right to left, which lines them up between entries and ends them 20 pixels
    // before the number. With a title ending at 600 the last dot starts at 628, since 614 would
    // fail the test against 615; the gap is thus 16 to 29 pixels.
    for (int x = 1300; x > entry.right + 15; x -= 14) fill({x, entry.bottom - 5, x + 5, entry.bottom});
    print(1325, top, number);
    top += 60;
  }
  read();
  EXPECT_EQ(text_if([](const LETTER&) { return true; }),
            u"Theoldharbour~25Timberandcoal~48Thelastboats~73Winterweather~96");
}

TEST_F(PrintedPage, OnlyTheItemsOfABulletListAreMarked) {
  int top = 200;
  for (const auto* line : {u"The boats of the harbour carried these loads", u"\u2022  Timber from the northern forests",
                           u"\u2022  Coal for the railway works", u"\u2022  Leather and black tea",
                           u"1.  The first of them sailed in March", u"2.  The second followed in the summer"}) {
    print(200, top += 60, line);
  }
  read();
  // The bullet characters themselves carry the mark. The letters after them, the introduction and
  // the numbered items do not.
  EXPECT_EQ(text_if([](const LETTER& letter) { return letter.marks.has(LetterMark::bullet); }), u"\u2022\u2022\u2022");
}

}  // namespace
}  // namespace zelk
