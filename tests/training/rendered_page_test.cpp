/*
 * Renders lines and pages and checks the truth that comes with them against the drawn ink:
 * sublines, columns, rules, debris and the owner of each pixel. Other tests take this truth as
 * given, so an error here would mislead them.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

// A hyphenated part loses its hyphen and gets no blank, so "har-" and "bour" join to "harbour ".
// Any other word is followed by a blank, the last one included.
std::u16string unbroken_words(const RenderedPage& page) {
  std::u16string text;
  for (const auto& word : page.words)
    text += word.is_hyphenated ? word.text.substr(0, word.text.size() - 1) : word.text + u' ';
  return text;
}

TEST(RenderedPage, LettersStandOnTheSublinesOfASkewedLine) {
  const RenderedPage page = render_line(u"Hx and later on Hxp", {.font = sans, .skew_degrees = 2});
  ASSERT_EQ(page.lines.size(), 1u);
  const auto& line = page.lines[0];
  // The slope is the tangent of the angle: tan 2° is about 0.035.
  EXPECT_NEAR(line.slope, 0.035, 0.001);
  for (const auto& glyph : page.glyphs) {
    // On a skewed line the baseline moves by about 3.5 pixels in 100, so it is taken at the middle
    // of each glyph.
    const float baseline = line.baseline_at(glyph.box.centre_x());
    if (glyph.text == u"p") {
      EXPECT_NEAR(glyph.box.bottom, baseline + line.descender, 1.2);
    } else if (glyph.text == u"H" || glyph.text == u"x") {
      // H and x have flat feet and tops that meet the sublines; the other letters are not checked.
      EXPECT_NEAR(glyph.box.bottom, baseline, 1.2);
      EXPECT_NEAR(glyph.box.top, baseline - (glyph.text == u"H" ? line.cap_height : line.x_height), 1.2);
    }
  }
}

TEST(RenderedPage, ColumnsHoldTheWholeTextClearOfRulesAndPicture) {
  const RenderedPage page = render_page(sample_text, {.width = 1700,
                                                      .columns = 2,
                                                      .justified = true,
                                                      .hyphenated = true,
                                                      .title = u"The Harbour",
                                                      .title_rule = true,
                                                      .column_rules = true,
                                                      .picture = Picture::halftone});
  // The title comes first among the words. The sample text must end in a line feed or blank, to
  // match the blank after the last word.
  std::u16string expected = u"The Harbour " + std::u16string(sample_text);
  std::ranges::replace(expected, u'\n', u' ');
  EXPECT_EQ(unbroken_words(page), expected);
  // Without a broken word, the comparison above would not try the joining of halves.
  EXPECT_TRUE(std::ranges::any_of(page.words, &training::TrueWord::is_hyphenated));
  ASSERT_EQ(page.rules.size(), 2u);
  ASSERT_FALSE(page.picture.is_empty());
  // The rule under the title comes first and the one between the columns second.
  const tagRECT& divider = page.rules[1];
  for (const auto& line : page.lines) {
    EXPECT_FALSE(line.box.overlaps(page.picture) || line.box.overlaps(page.rules[0]) || line.box.overlaps(divider));
    if (line.is_title) continue;
    // A line lies right of the divider exactly when it belongs to column 1, the second one. The
    // title belongs to neither side and is skipped.
    EXPECT_EQ(line.box.left > divider.right, line.column == 1);
  }
  EXPECT_NEAR(page.lines[1].box.right, 810, 4);
  EXPECT_EQ(page.lines.back().column, 1);
}

TEST(RenderedPage, DebrisIsInkButNoText) {
  const RenderedPage page =
      render_page(u"a line that is printed\nand one that is turned to debris", {.debris_lines = 1});
  EXPECT_EQ(page.text(), u"a line that is printed\n");
  // Debris is left out of the text but stays in the ink, so it is looked for below the foot of the
  // printed line.
  const int below_text = page.lines.front().box.bottom;
  const training::Bitmap debris = crop(page.ink, {0, below_text, page.ink.width, page.ink.height});
  EXPECT_GT(ink_count(debris), 500);
}

TEST(RenderedPage, EveryInkPixelOfADegradedLineHasItsOwner) {
  const PageDesign design{.tracking = -0.05f,
                          .features = {.ligatures = true},
                          .degradation = {.blur = 1.2f, .threshold = 0.3f, .grain = 0.05f, .upscaling = 2}};
  const RenderedPage page = render_line(u"the first burn", design);
  // Blanks have no glyph and the ligature is a single one, so after t, h and e it has index 3.
  EXPECT_EQ(page.glyphs[3].text, u"fi");
  int owned = 0;
  for (const auto& glyph : page.glyphs) owned += glyph.ink;
  // The sums agree only if no ink pixel is left without an owner or counted for two glyphs, even
  // where letters touch.
  EXPECT_EQ(owned, ink_count(page.ink));
  EXPECT_TRUE(std::ranges::is_sorted(page.glyphs, {}, [](const auto& glyph) { return glyph.box.right; }));
  // The grain must come out the same each time, or tests on degraded pages could not be repeated.
  EXPECT_EQ(render_line(u"the first burn", design).grey, page.grey);
}

}  // namespace
}  // namespace zelk::test
