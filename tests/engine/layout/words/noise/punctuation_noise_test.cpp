/*
 * Prints a sentence with specks over some letters, lets the engine lay out the page, and removes
 * the noise from the text regions this yields. Dot sizes have to be measured before that, which
 * the page does on construction. One test counts clumps and outlines before and after, the other
 * expects nothing to be left.
 */
#include "engine/layout/words/noise/punctuation_noise.h"

#include <gtest/gtest.h>

#include <numeric>

#include "engine/face/page_engine.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/words/noise/dot_measures.h"
#include "tests/support/blocked_page.h"

namespace zelk::test {
namespace {

// A line of print with a speck above each "a" and "o".
struct SpeckedPage {
  // The regions belong to the engine's record of the page, so the page must be declared, and thus
  // built, first.
  SpeckedPage() : page(host_page(specked())), regions(face_of(*page.page)->regions->text) {
    measure_region_dot_size(regions);
  }

  static RenderedPage specked() {
    RenderedPage printed = render_page(u"The boats came home on a fine evening", {.width = 1100});
    for (const training::TrueGlyph& glyph : printed.glyphs) {
      if (glyph.text != u"o" && glyph.text != u"a") continue;
      // Draws 3 x 3 pixels in the rows 7 to 5 above the letter, which leaves four rows blank
      // between them.
      for (int pixel = 0; pixel < 9; ++pixel)
        printed.ink.at((glyph.box.left + glyph.box.right) / 2 + pixel % 3, glyph.box.top - 7 + pixel / 3) = 1;
    }
    return printed;
  }

  std::vector<int> outlines_of_clumps() const {
    std::vector<int> counts;
    for (const BlockedPage::Clumps& line : page.lines()) {
      for (const CLUMP* clump : line) counts.push_back(clump->outlines.size());
    }
    return counts;
  }

  BlockedPage page;
  POLY_BASE_ILIST& regions;
};

TEST(PunctuationNoise, IsCutOffTheLettersThatReadBetterWithoutIt) {
  SpeckedPage page;
  const std::vector<int> before = page.outlines_of_clumps();
  THRESHOLD* certain_noise = THRESHOLD::find("puncnoise_certain_lp").at(0);
  certain_noise->set_from_text("0");
  remove_punctuation_noise(page.regions);
  // The threshold outlives the test, so the next one would otherwise run with 0.
  certain_noise->reset();
  const std::vector<int> after = page.outlines_of_clumps();
  // A letter cut from its speck turns one clump of two outlines into two of one: more clumps, but
  // the same sum.
  EXPECT_GT(after.size(), before.size());
  EXPECT_EQ(std::reduce(after.begin(), after.end()), std::reduce(before.begin(), before.end()));
}

// As all text does until the language model has scores for noise.
TEST(PunctuationNoise, TakesItsLinesAndRegionsWithIt) {
  SpeckedPage page;
  ASSERT_EQ(page.regions.size(), 1);
  remove_punctuation_noise(page.regions);
  EXPECT_TRUE(page.regions.empty());
}

}  // namespace
}  // namespace zelk::test
