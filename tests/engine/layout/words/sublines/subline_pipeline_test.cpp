/*
 * Compares the sublines found in rendered print with the true geometry of the page. block makes
 * the text lines first, because make_sublines works on them. The last test stops after the text
 * lines and shows that the preliminary x-height and kern gap can be had at that stage.
 */
#include "engine/layout/words/sublines/subline_pipeline.h"

#include <gtest/gtest.h>

#include "engine/layout/textlines/making/line_making.h"
#include "engine/layout/words/sublines/preliminary_heights.h"
#include "tests/support/text_block.h"

namespace zelk::test {
namespace {

void block(TextBlock& text) {
  BK_WORD_LIST page_words;
  make_textlines(text.regions, text.truth.dpi, {});
  make_sublines(text.tree.pixels(), nullptr, text.regions, page_words, false, {});
}

TEST(Sublines, OfSkewedPrintMatchTheFont) {
  for (const float points : {8.f, 12.f, 24.f}) {
    SCOPED_TRACE(points);
    TextBlock text(render_page(sample_text.substr(0, 400),
                               {.font = sans, .points = points, .width = int(140 * points), .skew_degrees = 1}));
    block(text);

    // Round letters overshoot, and ascenders stand higher than capitals.
    const double tolerance = 1 + points / 16;
    ASSERT_EQ(text.region.textlines.size(), std::ssize(text.truth.lines));
    for (const BK_LINE& line : bk_lines(text.region.textlines)) {
      // The last glyph lies at the far end of the line, where an error in the slope has added up.
      const BASEBOX& glyph = *line.baseboxes.back();
      const training::TrueLine& truth = text.truth.lines.at(text.true_line_of(*glyph.clump));
      const Sublines& found = glyph.clump->sublines;
      // At a skew of one degree the baseline shifts by about 17 pixels over 1000, so the truth is
      // taken at the glyph's own centre.
      EXPECT_NEAR(found.baseline, truth.baseline_at(glyph.box.centre_x()), tolerance);
      EXPECT_NEAR(found.x_height(), truth.x_height, tolerance);
      EXPECT_NEAR(found.cap_height(), truth.cap_height, 2 * tolerance);
    }
  }
}

// A line that is rich in "t" may still show that letter's height as a peak.
TEST(Sublines, SeldomTakeATForTheCapHeight) {
  TextBlock text(render_page(sample_text, {.width = 1700}));
  block(text);
  // Counts the lines whose cap height comes out more than 2 pixels below the true one, which is
  // read from the first line as the page has a single size.
  int too_low = 0;
  for (const BK_LINE& line : bk_lines(text.region.textlines))
    too_low += line.height_words.front()->capheight < text.truth.lines.front().cap_height - 2;
  EXPECT_LE(too_low, 2);
}

TEST(Sublines, AreNotNeededForAPreliminaryXHeight) {
  TextBlock text(render_page(sample_text.substr(0, 400), {.width = 1700}));
  make_textlines(text.regions, text.truth.dpi, {});
  preliminary_xheight_kerngap(text.tree.pixels(), nullptr, text.regions, {});
  EXPECT_NEAR(text.region.xheight, text.truth.lines.front().x_height, 1.5);
  EXPECT_NEAR(text.region.kern_gap, 2, 1);
}

}  // namespace
}  // namespace zelk::test
