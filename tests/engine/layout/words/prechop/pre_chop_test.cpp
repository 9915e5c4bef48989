/*
 * Takes rendered pages through the whole pre-chopping sequence and checks that the number of ink
 * clumps moves towards the true number of letters. hand_over builds lines and sublines and brings
 * the region to the state that pre_classify expects; pre_chop then works with a grid of the true
 * letters, and speckle removal and a recheck follow. At the end the clumps go back to their lines.
 */
#include "engine/layout/words/prechop/pre_chop.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "engine/layout/blocking/core_setup.h"
#include "engine/layout/textlines/making/line_making.h"
#include "engine/layout/words/noise/speckles.h"
#include "engine/layout/words/post_blocking/driver.h"
#include "engine/layout/words/post_blocking/pre_classify.h"
#include "engine/layout/words/prechop/prechop_letters.h"
#include "engine/layout/words/sublines/subline_pipeline.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/vector/chop_points.h"
#include "engine/recognition/classify/registry.h"
#include "host/page/letter.h"
#include "tests/support/paths.h"
#include "tests/support/text_block.h"

namespace zelk::test {
namespace {

std::vector<LETTER> true_letters(const RenderedPage& page) {
  std::vector<LETTER> letters;
  for (const training::TrueGlyph& glyph : page.glyphs) {
    LETTER& letter = letters.emplace_back();
    letter.set_rect({glyph.box.left, glyph.box.top, glyph.box.right, glyph.box.bottom});
    letter.code = glyph.text[0];
  }
  return letters;
}

// Vector chopping walks the clumps of the lines, so it comes before setup_core_structures; the
// test afterwards reads the clumps from the region.
void hand_over(TextBlock& text) {
  BK_WORD_LIST page_words;
  make_textlines(text.regions, text.truth.dpi, {});
  make_sublines(text.tree.pixels(), nullptr, text.regions, page_words, false, {});
  for (BK_LINE& line : bk_lines(text.region.textlines)) {
    for (CLUMP& clump : line.clumps) VECT_CHOP::vchop_clump(clump);
  }
  setup_core_structures(text.regions);
}

// One clump per text line is not ink, so 120 clumps in 3 lines count as 117.
int ink_count(const POLY_REGN& region) { return region.clumps.size() - region.textlines.size(); }

TEST(PreChop, FollowsTheLettersThroughTouchingAndBrokenPrint) {
  const LANGUAGES english[]{LANGUAGES::english};
  ASSERT_TRUE(class_mgr.init((source_folder() / "data").c_str(), 300, english));
  // The tight tracking makes letters touch, which gives too few clumps; worn print breaks them,
  // which gives too many.
  const PageDesign designs[]{{.width = 1500, .tracking = -0.04f}, {.width = 1500, .degradation = worn_print}};
  for (const PageDesign& design : designs) {
    TextBlock text(render_page(sample_text.substr(0, 400), design));
    hand_over(text);
    const std::vector<LETTER> letters = true_letters(text.truth);
    LETTER_GRID grid;
    grid.init(letters);
    // The absolute difference lets one measure serve for both kinds of error.
    const auto miscount = [&] { return std::abs(ink_count(text.region) - std::ssize(letters)); };
    const auto before = miscount();

    pre_classify(count_block_clumps(text.regions), text.regions);
    pre_chop(count_block_clumps(text.regions), text.regions, grid);
    speckle_noise_removal(text.regions, class_mgr);
    recheck_letters(text.regions, grid);

    // A miscount of 30 has to fall to 9 or less. A page without a miscount at the start fails too,
    // as it would show nothing.
    EXPECT_LT(3 * miscount(), before);
    EXPECT_TRUE(assert_integrity(text.region.clumps.front(), nullptr));
    // Counted before the clumps are returned, because that step empties the region's list.
    const int ink = ink_count(text.region);
    EXPECT_EQ(return_clumps_to_lines(text.region), ink);
    EXPECT_TRUE(text.region.clumps.empty());
  }
  class_mgr.shutdown();
}

}  // namespace
}  // namespace zelk::test
