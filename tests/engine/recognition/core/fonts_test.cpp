#include <gtest/gtest.h>

#include <deque>
#include <string>

#include "engine/model/font/font_manager.h"
#include "engine/model/font/space_var.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/fonts/drift_grid.h"
#include "engine/recognition/core/fonts/font_clustering.h"
#include "engine/recognition/core/fonts/font_heights.h"
#include "engine/recognition/core/fonts/font_merging.h"
#include "engine/recognition/core/fonts/student_tests.h"
#include "engine/recognition/core/fonts/word_features.h"
#include "engine/recognition/langpack/language_pack.h"
#include "tests/support/clump_line.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

constexpr std::u16string_view prose = u"then people had been under the open heaven and bent the deep path home";

class Fonts : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(langpack.deserialize(nullptr)); }
  void TearDown() override {
    font_mgr.shutdown();
    langpack.clear_all();
  }

  // A region of one line, read correctly. The text needs an "n", an "h" and a "p".
  ClumpLine& print(std::u16string_view text, const char* face, float points = 11) {
    PageDesign design{.font = face, .tracking = 0.04f};
    design.points = points;
    ClumpLine& line = lines_.emplace_back(bilevel_pixels(render_line(text, design)));
    std::u16string letters(text);
    std::erase_if(letters, [](char16_t ch) { return is_one_of(ch, u" \u2006"); });
    EXPECT_EQ(line.ink().size(), letters.size());
    line.read_as(letters);

    const auto box_of = [&](char16_t ch) { return line.clump(static_cast<int>(letters.find(ch))).box; };
    const Sublines lines{box_of(u'n').bottom, box_of(u'n').top, box_of(u'h').top, box_of(u'p').bottom};
    for (CLUMP* clump : line.ink()) {
      clump->set_sublines(lines);
      clump->single_group()->segmentation_lp = 0;
    }
    line.text_line().baseline.set_line(line.text_line().box.right, 0, lines.baseline);
    line.break_words(lines.x_height() / 2);
    regions.push_back(&line.region());
    return line;
  }

  // 0 if its words disagree.
  static int font_of(ClumpLine& line) {
    const int font = line.word_break(0).font;
    for (const WORDBRK& run : line.region().wordbrks) {
      if (run.first_clump && run.font != font) return 0;
    }
    return font;
  }

  POLY_BASE_ILIST regions;

 private:
  std::deque<ClumpLine> lines_;
};

TEST_F(Fonts, PartsWeightsSlantsAndSizesAndFindsThemAgain) {
  ClumpLine& regular = print(prose, serif);
  ClumpLine& bold = print(prose, serif_bold);
  ClumpLine& italic = print(prose, serif_italic);
  ClumpLine& large = print(prose, serif, 15);
  ClumpLine& regular_again = print(u"the ( phone had opened", serif);
  cluster_word_fonts(regions);

  EXPECT_EQ(font_of(regular), 1);
  EXPECT_EQ(font_of(bold), 2);
  EXPECT_EQ(font_of(italic), 3);
  EXPECT_EQ(font_of(large), 4);
  EXPECT_EQ(font_of(regular_again), 1);
  EXPECT_LT(font_mgr.font_boldness(1), 0);
  EXPECT_GT(font_mgr.font_boldness(2), 0);
  EXPECT_TRUE(font_mgr.is_font_italic(3));
  EXPECT_NEAR(font_mgr.get_x_height(1), regular.clump(0).sublines.x_height(), 1);
  // A space of 0.25 em and two trackings, at 46 pixels to the em.
  EXPECT_NEAR(font_mgr.get_space_size(1).mean - font_mgr.get_kern_size(1).mean, 13, 2.5);
}

// The l of "normal3" stands nearer to its figure than a 1 does, and "Type1Font" would fall apart.
TEST_F(Fonts, ALetterBeforeAFigureTellsNothingOfTheRoomOfAOne) {
  print(u"happen normal3x 64 32 global5", sans);
  cluster_word_fonts(regions);
  EXPECT_TRUE(font_mgr.nfont_from_index(1)->has_fixed_digits());
}

// Before their words are known, the ones of "10" and "21" read as letters, and "A11" would become "A1 1".
TEST_F(Fonts, FiguresWithAOneShowThePitchWhereThereAreNoOthers) {
  ClumpLine& line = print(u"happen l0 by 2l or A l6", sans);
  for (CLUMP* clump : line.ink()) {
    CLUMPGRP& candidate = *clump->single_group();
    if (candidate.top_choice->is(u'l')) candidate.choices.emplace_back(CLASSIFIER_NAME::CSEL, 1, u'1');
  }
  cluster_word_fonts(regions);
  EXPECT_GT(font_mgr.get_digit_pitch(1).count, 0);
}

// The I of a code such as "I63" is narrower than a figure. Taken for a 1, it would make "M17" fall apart into "M1 7".
TEST_F(Fonts, TheLetterOfACodeTellsNothingOfTheRoomOfAOne) {
  print(u"happen 64 32 I63 I50 I48", sans);
  cluster_word_fonts(regions);
  EXPECT_TRUE(font_mgr.nfont_from_index(1)->has_fixed_digits());
}

// As the room beside a 1 does, which passes for a space before the words are known.
TEST_F(Fonts, NarrowGapsAmidUsualSpacesMakeNoNarrowLine) {
  for (int i = 0; i < 12; ++i) print(prose, sans);
  ClumpLine& justified = print(u"then\u2006people\u2006had\u2006been\u2006under\u2006the\u2006open\u2006heaven", sans);
  ClumpLine& mixed = print(u"then\u2006people had\u2006been under\u2006the\u2006open\u2006heaven", sans);
  cluster_word_fonts(regions);
  EXPECT_TRUE(find_space_var(justified.text_line().space_vars, 1));
  EXPECT_FALSE(find_space_var(mixed.text_line().space_vars, 1));
}

TEST_F(Fonts, AListingKeepsItsOwnFontHoweverLikeTheTextItIs) {
  ClumpLine& text = print(prose, serif);
  ClumpLine& listing = print(prose, serif);
  for (CLUMP* clump : listing.ink()) clump->set_flag(CLUMP_FLAGS::fixed_pitch);
  print(prose, serif);
  cluster_word_fonts(regions);

  EXPECT_FALSE(font_mgr.is_font_fixed_pitch(font_of(text)));
  EXPECT_TRUE(font_mgr.is_font_fixed_pitch(font_of(listing)));
}

TEST_F(Fonts, LettersCorrectTheHeightsOfTheirLine) {
  ClumpLine& line = print(u"happened then", serif);
  const Sublines truth = line.clump(0).sublines;
  for (CLUMP* clump : line.ink()) {
    // Only a letter that is surely read speaks against the heights that it does not fit.
    class_mgr.fake_classify_group(*clump->single_group(), clump->first_char(), line.region());
    clump->set_sublines(Sublines::from_heights(truth.baseline, truth.cap_height(), 45, 14));
  }

  const WordHeights found = estimate_word_heights(line.word_break(0));
  EXPECT_NEAR(found.x_height, truth.x_height(), 1);
  EXPECT_NEAR(found.cap_height, truth.cap_height(), 1);
  EXPECT_EQ(found.cost, 0);
}

TEST_F(Fonts, TheEarOfAGTellsNoHeight) {
  ClumpLine& line = print(u"Vag phone", serif);
  const Sublines truth = line.clump(0).sublines;
  for (CLUMP* clump : line.ink()) {
    class_mgr.fake_classify_group(*clump->single_group(), clump->first_char(), line.region());
  }
  line.group(2).box.top -= truth.x_height() / 5;  // its ear

  const WordHeights found = estimate_word_heights(line.word_break(0));
  EXPECT_EQ(found.x_height, truth.x_height());
  EXPECT_EQ(found.cap_height, truth.cap_height());
}

TEST_F(Fonts, CaseFollowsHeightAndMovedSublinesDropChoices) {
  ClumpLine& line = print(u"CORD cord happen under the open heaven", serif);
  line.read_as(u"CoRDCOrd");
  cluster_word_fonts(regions);
  std::u16string read;
  for (int i = 0; i < 8; ++i) read += line.group(i).first_char();
  EXPECT_TRUE(read == u"CORDcord");

  make_font_xheights(regions);
  line.read_as(u"CO");
  line.clump(1).sublines.x_line += 3;
  make_font_xheights(regions);
  EXPECT_EQ(line.group(0).first_char(), u'C');
  EXPECT_TRUE(line.group(1).choices.empty());
  EXPECT_EQ(line.group(1).top_choice, nullptr);
}

TEST(BoldDecision, NoBoldFontIsLighterThanARegularOneUnlessItsVotesInsist) {
  for (const auto& [vote, ends_bold] : {std::pair{-1, true}, {-12, false}}) {
    FONT_STAT_LIST fonts;
    const auto add = [&](double stroke, int bold_vote) {
      FONT_STAT* font = fonts.emplace_back();
      font->x_height.add(20);
      font->stroke_width.add(stroke);
      font->bold_vote = bold_vote;
      return font;
    };
    const FONT_STAT* undecided = add(1.4, 0);
    add(2.1, 12);
    const FONT_STAT* heavy = add(2.3, vote);
    unify_boldness(fonts);
    EXPECT_EQ(heavy->bold_vote > 0, ends_bold);
    if (ends_bold) {
      EXPECT_LT(undecided->bold_vote, 0);
    }
  }
}

// In a blurred scan the text is as heavy as the bold type of a sharp one. A short notice may really be bold throughout.
TEST(BoldDecision, TheBodyOfABlurredPageIsRegular) {
  for (const auto& [letters, body_is_bold] : {std::pair{600, false}, {60, true}}) {
    FONT_STAT_LIST fonts;
    const auto add = [&](double x_height, double stroke, int count) {
      FONT_STAT* font = fonts.emplace_back();
      font->x_height.add(x_height);
      for (int i = 0; i < count; ++i) font->stroke_width.add(stroke);
      return font;
    };
    const FONT_STAT* body = add(21, 2.1, letters);
    const FONT_STAT* bold = add(21, 2.7, 30);
    measure_ink_spread(fonts);
    for (FONT_STAT& font : fonts) font.setup_bold_count();
    unify_boldness(fonts);
    EXPECT_EQ(body->bold_vote > 0, body_is_bold);
    EXPECT_GT(bold->bold_vote, 0);
  }
}

TEST(StudentTests, GradeByDistanceAndSampleSize) {
  const FontMeasure many{20, 100, 1};
  EXPECT_EQ(test_height(21, many), HeightFit::certain);
  EXPECT_EQ(test_height(22, many), HeightFit::likely);
  EXPECT_EQ(test_height(22.5f, many), HeightFit::unlikely);
  EXPECT_EQ(test_height(17, many), HeightFit::rejected);
  EXPECT_EQ(test_height(17, {20, 3, 1}), HeightFit::undecided);
  EXPECT_EQ(compare_samples(many, {20.5f, 100, 1}, 0), Likeness::different);
  EXPECT_EQ(compare_samples(many, {20.5f, 100, 1}, 0.5), Likeness::same);
}

TEST(DriftGrid, ThinCellsBorrowFromTheNearestMeasured) {
  POLY_REGN page(I2BOX(0, 0, 1500, 1500));
  POLY_BASE_ILIST regions;
  regions.push_back(&page);
  DRIFT_GRID grid(regions);
  DRIFT_GRID::Cell& dark = grid.cell_at({-400, -400});
  DRIFT_GRID::Cell& light = grid.cell_at({3000, 3000});
  dark = {-0.25f, 3};
  light = {0.5f, 3};
  EXPECT_EQ(grid.cell_at({310, 160}).drift, -0.25f);
  EXPECT_EQ(grid.cell_at({1400, 1250}).drift, 0.5f);
}

}  // namespace
}  // namespace zelk::test
