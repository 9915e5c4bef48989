/*
 * Builds text lines from plain boxes of known size and checks the x-height, cap height and
 * descender that the subline code derives from them. The fixture keeps a running baseline and a
 * pen position, which new_line and write advance, so expected values follow from the order of the
 * calls. make_xheights measures lines, fill_missing_xheights supplies what could not be measured,
 * and make_word_xheights refines single words once break_words has moved the clumps into the
 * region.
 */
#include <gtest/gtest.h>

#include <string_view>

#include "engine/layout/words/sublines/height_resolution.h"
#include "engine/layout/words/sublines/line_heights.h"
#include "engine/layout/words/sublines/word_heights.h"
#include "engine/model/word/word_group.h"
#include "tests/support/blocking_lines.h"

namespace zelk::test {
namespace {

// Heights above the baseline and depth below it, in pixels, of the print that write draws.
struct Type {
  int x = 20;
  int cap = 29;
  int descender = 8;
};

class Heights : public testing::Test {
 protected:
  POLY_REGN& add_region() {
    auto& region =
        *tree.push_back(std::make_unique<POLY_REGN>(I2BOX(0, 0, 2000, 2000), REGN_TYPE::TEXT))->as<POLY_REGN>();
    ensure_bk_regn(region).typical_height = 22;
    bk_regn(region)->small_limit = 8;
    regions.push_back(&region);
    return region;
  }

  // The baseline goes down by 100 for a new line in whichever region, so the first line of a test
  // lies at 100 and the second at 200.
  BK_LINE& new_line(POLY_REGN& region) {
    TEXT_LINE& line = *region.textlines.push_back(make_text_line(&region));
    baseline += 100;
    line.baseline.set_line(2000, 0, baseline);
    left = 0;
    return *bk_line(line);
  }

  // Draws boxes 13 wide at a pitch of 16, going on from where the last call stopped. Letters
  // outside the two lists are drawn at cap height without a descender, so a text with g, j or q
  // would give wrong heights.
  void write(BK_LINE& line, std::u16string_view text, Type type = {}, bool read = true) {
    for (const char16_t ch : text) {
      left += 16;
      if (ch == u' ') continue;
      const int top = is_one_of(ch, u"acemnoprsuy") ? type.x : type.cap;
      const int depth = is_one_of(ch, u"py") ? type.descender : 0;
      CLUMP& clump = *line.add_clump(box_clump({left, baseline - top, left + 13, baseline + depth}, read ? ch : 0));
      BASEBOX& glyph = *line.baseboxes.emplace_back(clump);
      glyph.base_dist = depth;
      if (depth > 0) glyph.band_shift = BandShift::below;
    }
  }

  BK_LINE& add_text(POLY_REGN& region, std::u16string_view text, Type type = {}, bool read = true) {
    BK_LINE& line = new_line(region);
    write(line, text, type, read);
    return line;
  }

  // Letters of a word lie 3 apart and words 19 apart, so a gap of 10 or more ends a run. The first
  // clump moves before the test, since the gap is measured from the last clump in the region. The
  // space clump added after a run serves as its end and is not ink.
  static void break_words(POLY_REGN& region) {
    for (BK_LINE& line : bk_lines(region.textlines)) {
      while (!line.clumps.empty()) {
        WORDBRK& run = *region.wordbrks.emplace_back();
        run.first_clump = line.clumps.front();
        do region.clumps.push_back(line.clumps.pop_front());
        while (!line.clumps.empty() && line.clumps.front()->box.left - region.clumps.back()->box.right < 10);
        run.end_clump = region.clumps.push_back(region.clumps.back()->space_clump(nullptr, CLUMP_SPACE::definite));
      }
    }
  }

  static constexpr std::u16string_view prose = u"Some happy people keep a house and pay no money";
  POLY_BASE_LIST tree;
  POLY_BASE_ILIST regions;
  BK_WORD_LIST page_words;
  int baseline = 0;
  int left = 0;
};

TEST_F(Heights, AreMeasuredWithOrWithoutReadings) {
  POLY_REGN& region = add_region();
  const BK_LINE& read = add_text(region, prose);
  const BK_LINE& unread = add_text(add_region(), prose, {30, 42, 12}, false);
  make_xheights(regions, page_words);

  // The first line's baseline is 100, and the heights are those of the default Type.
  EXPECT_EQ(read.clumps.front()->sublines, Sublines::from_heights(100, 20, 29, 8));
  EXPECT_EQ(unread.clumps.back()->sublines, Sublines::from_heights(200, 30, 42, 12));
  EXPECT_FLOAT_EQ(region.xheight, 20);
  // The pitch of 16 less the width of 13.
  EXPECT_FLOAT_EQ(region.kern_gap, 3);
  EXPECT_EQ(page_words.size(), 2);
}

TEST_F(Heights, ThatALineLacksComeFromTextOfItsSizeOrFromProportions) {
  const BK_LINE& heading = add_text(add_region(), u"THE HEAD LINE", {.cap = 54});
  POLY_REGN& body = add_region();
  add_text(body, prose);
  const BK_LINE& capitals = add_text(body, u"THE END");
  const BK_LINE& small = add_text(body, u"ran");
  make_xheights(regions, page_words);

  // No other text has capitals 54 high, so the x-height and descender are worked out from the cap
  // height.
  EXPECT_EQ(heading.clumps.front()->sublines, Sublines::from_heights(100, 40, 54, 20));
  // Capitals 29 high match the prose in the same region and take over its x-height of 20 and
  // descender of 8.
  EXPECT_EQ(capitals.clumps.front()->sublines, Sublines::from_heights(300, 20, 29, 8));
  EXPECT_EQ(small.clumps.front()->sublines, Sublines::from_heights(400, 20, 29, 8));
}

TEST_F(Heights, OfAFinishedRegionStay) {
  const BK_LINE& line = add_text(add_region(), prose);
  make_xheights(regions, page_words);
  const BK_WORD* measured = line.height_words.front();
  add_text(add_region(), prose, {21, 30, 9});
  make_xheights(regions, page_words);

  // The same pointer shows that the word was kept; equal heights alone could also come from a
  // second measurement.
  EXPECT_EQ(line.height_words.front(), measured);
  EXPECT_EQ(measured->xheight, 20);
}

TEST_F(Heights, AreBorrowedOrAssumedWithoutAnyEvidence) {
  // Two letters 3 high, under the small_limit of 8, and no other text on the page to borrow from.
  const BK_LINE& specks = add_text(add_region(), u"oo", {.x = 3});
  make_xheights(regions, page_words);
  fill_missing_xheights(regions, page_words);

  EXPECT_TRUE(specks.line->flag(TEXTLINE_FLAGS::borrowed_xheight));
  EXPECT_DOUBLE_EQ(specks.height_words.front()->xheight, 20);
}

class WordHeights : public Heights, public testing::WithParamInterface<const char*> {};

TEST_P(WordHeights, FollowAWordOfAnotherSize) {
  POLY_REGN& region = add_region();
  BK_LINE& line = add_text(region, prose);
  // The leading space widens the gap to 19, which makes this a word of its own on the same line.
  write(line, u" Housekeeper", {14, 20, 6});
  make_xheights(regions, page_words);
  break_words(region);

  // The threshold is shared, so it is reset right after the call; otherwise the method would carry
  // over into later tests.
  THRESHOLD& method = *THRESHOLD::find("xheight_word_method").at(0);
  method.set_from_text(GetParam());
  make_word_xheights(regions, page_words);
  method.reset();

  const CLUMP& ordinary = *region.wordbrks.front()->first_clump;
  const CLUMP& small = *region.wordbrks.back()->first_clump;
  // Ten words of prose and the smaller one.
  EXPECT_EQ(line.words.size(), 11);
  EXPECT_EQ(ordinary.sublines.x_height(), 20);
  EXPECT_EQ(small.sublines.x_height(), 14);
  // The H was written with a reading, which must be gone once its word has another height.
  EXPECT_EQ(small.first_choice(), nullptr);
}

INSTANTIATE_TEST_SUITE_P(Methods, WordHeights, testing::Values("0", "2", "3"));

}  // namespace
}  // namespace zelk::test
