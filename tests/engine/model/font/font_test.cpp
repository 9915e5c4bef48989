/*
 * Checks what a font learns from its text and what the manager then tells about it. Some tests
 * feed samples or histograms by hand, others print words and let FONT_STAT measure them, so that
 * the result can be compared with the true heights. Setup has to come before the samples, and the
 * computed means are read only after the matching compute call. FONT_MGR numbers the fonts from 1
 * and, for a font that knows too little, answers from a similar one.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "engine/model/font/font_manager.h"
#include "tests/support/clump_line.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

TEST(FontMetric, RealSamplesDisplaceWeakOnes) {
  CH_METRIC metric;
  metric.add(5, true);
  // Weak samples are counted below zero, so two of them give -2.
  EXPECT_EQ(metric.add(5, true), -2);
  CH_METRIC weak = metric;
  metric.add(2);
  // Once a real sample is in, weak ones are ignored, whether added singly or merged. Only 2 and 4
  // remain, with a mean of 3 and, dividing by n - 1, a spread of the square root of 2.
  metric.add(9, true);
  metric.add(4);
  metric += weak;
  EXPECT_FLOAT_EQ(metric.mean, 3);
  EXPECT_FLOAT_EQ(metric.spread, std::sqrt(2.0f));
  // The other way round, the two real samples replace the weak ones instead of adding up to four.
  EXPECT_EQ((weak += metric).count, 2);
}

struct PrintedFont {
  FONT_STAT stats;
  training::TrueLine truth;
  // Starts as true because the flags of all four words are combined with it by and.
  bool words_italic = true;

  explicit PrintedFont(const char* face) {
    const RenderedPage page = render_line(u"Handled paper behind summer", {.font = face, .tracking = 0.12f});
    truth = page.lines.front();
    // The line's own heights are a little off, as they are after blocking.
    const LetterHeights guess{static_cast<int>(truth.x_height) + 3, static_cast<int>(truth.cap_height) + 3, 5};
    ClumpLine line(bilevel_pixels(page), Sublines::from_heights(std::lround(truth.origin.y), guess.x_height,
                                                                guess.cap_height, guess.descender));
    line.read_as(u"Handledpaperbehindsummer");
    line.break_words(13);
    CLASSIND classes;
    classes.setup(0);
    stats.setup(1, classes.capacity());
    // The flags have to be set before the loop below reads them from the words.
    set_italic_flags(line.regions());
    for (int i = 0; i < 4; ++i) {
      stats.add_word(line.word(i), guess, classes, 0);
      words_italic &= line.word(i).flag(WORDGRP_FLAGS::italic);
    }
    stats.setup_bold_count();
    stats.default_bold_count();
  }
};

TEST(FontStats, LearnsHeightsSlantAndWeightFromPrint) {
  const PrintedFont upright(serif);
  const PrintedFont italic(serif_italic);
  const PrintedFont bold(serif_bold);
  for (const PrintedFont* font : {&upright, &italic, &bold}) {
    // The guess was 3 pixels too tall, so a result within 1 shows that the height was measured and
    // not just taken over.
    EXPECT_NEAR(font->stats.x_height.mean, font->truth.x_height, 1);
    EXPECT_NEAR(font->stats.get_cap_height(), font->truth.cap_height, 1.5);
    EXPECT_NEAR(font->stats.descender.mean, font->truth.descender, 1);
    EXPECT_EQ(font->stats.is_italic(), font == &italic);
    EXPECT_EQ(font->words_italic, font == &italic);
    EXPECT_EQ(font->stats.bold_vote > 0, font == &bold);
  }
  // The slant rises 4 pixels for each to the right, and y is negative because it grows downwards.
  EXPECT_NEAR(italic.stats.italic_vect().y, -4, 1);
}

TEST(FontStats, HeightsThatCameOutAlikeAreSetApart) {
  FONT_STAT font;
  font.x_height = {.mean = 20, .count = 5};
  font.cap() = {.mean = 20.5f, .count = 10};
  font.check_height();
  // An x-height of 20 beside capitals of 20.5 is not credible, so it is replaced by an estimate,
  // about 20.5 / 1.4.
  EXPECT_NEAR(font.x_height.mean, 14.64, 0.01);
  EXPECT_TRUE(font.get_x_stats().estimated);
}

TEST(FontStats, SpacingIgnoresStrays) {
  FONT_STAT font;
  font.letter_unit = 15;
  font.max_width = font.max_gap = 30;
  // The limits above are set first, as the histograms are prepared here.
  font.setup_kern_counts();
  for (const int gap : {2, 3, 3, 4, 40}) font.kern_histogram.add(gap);
  font.compute_kern();
  EXPECT_FLOAT_EQ(font.kern.mean, 3);
  font.compute_space();
  EXPECT_FLOAT_EQ(font.space.mean, 18) << "a guess, without samples";
  // The 22 is below the limit of 30, so it is left out for lying far from the others, and the mean
  // is that of 11, 12 and 13.
  for (const int gap : {11, 12, 13, 22}) font.space_histogram.add(gap);
  font.compute_space();
  EXPECT_FLOAT_EQ(font.space.mean, 12);
}

TEST(FontStats, KnowsWhetherTheFiguresHaveOnePitch) {
  const struct {
    int pitch_beside_one;
    // Beside a pitch of 23, a difference of 3 speaks against fixed figures, but one of 11 is too
    // large to count.
    bool fixed;
  } cases[] = {{23, true}, {20, false}, {12, true}};
  for (const auto& [pitch, fixed] : cases) {
    FONT_STAT font;
    font.letter_unit = 15;
    font.max_width = font.max_gap = 30;
    font.setup_kern_counts();
    font.pitch_beside_one_histogram.add(pitch, 8);
    font.pitch_without_one_histogram.add(23, 8);
    font.compute_kern();
    EXPECT_EQ(font.has_fixed_digits(), fixed);
  }
}

TEST(FontManager, ExpectsTheWidthsThatAFontHasShown) {
  const auto letter = [](int left, int width) { return I2BOX(left, 10, left + width, 30); };
  ClumpLine line = ClumpLine::of_boxes({letter(0, 10), letter(12, 11), letter(25, 12), letter(39, 20), letter(61, 4)},
                                       Sublines::from_heights(30, 20, 28, 8));
  line.read_as(u"nnnnr");
  line.break_words(10);
  CLASSIND classes;
  classes.setup(0);
  FONT_STAT_LIST list;
  FONT_STAT& font = *list.emplace_back();
  font.setup(1, classes.capacity());
  font.add_word(line.word(0), {20, 28, 8}, classes, 0);
  // Widths are filed under the indices in classes, so the same table has to serve here, in
  // add_word() and in the manager.
  font.add_word_widths(line.word_break(0), classes);
  FONT_MGR fonts;
  fonts.setup_font_list(list, classes);
  fonts.compute_widths();

  const auto width_of = [&](char16_t ch) { return fonts.ch_width({CLASSIFIER_NAME::CSEL, 0, ch}, &line.word(0)).mean; };
  EXPECT_FLOAT_EQ(width_of(u'n'), 11) << "the stray of 20 does not count, and a word without a font takes the nearest";
  EXPECT_FLOAT_EQ(width_of(u'r'), 4);
  EXPECT_FLOAT_EQ(width_of(u'x'), 0);
}

TEST(FontStats, MergedFontsLeadToTheirMaster) {
  FONT_STAT fonts[3];
  for (int i = 0; i < 3; ++i) {
    fonts[i].setup(i + 1, 4);
    fonts[i].x_height.add(18 + 2 * i);
  }
  fonts[1].merge(fonts[0]);
  fonts[2].merge(fonts[1]);
  // The first font was merged into the second before that went into the third, so its master has
  // to be found through the chain. The mean of 20 comes from all three: 18, 20 and 22.
  EXPECT_EQ(fonts[0].master_index(), 3);
  EXPECT_FLOAT_EQ(fonts[2].x_height.mean, 20);

  FONT_STAT variant;
  variant.copy_final_data(fonts[2]);
  // The copy stands on its own, even though its source has other fonts merged into it.
  EXPECT_TRUE(variant.is_master());
  EXPECT_EQ(variant.ch_width(1).mean, 0);
}

TEST(FontManager, BorrowsSpacingFromASimilarFont) {
  FONT_STAT_LIST list;
  const auto add = [&](float x_height, int samples, int italic_count) {
    FONT_STAT* font = list.emplace_back();
    font->x_height.add(x_height);
    font->space = font->kern = {8, samples, 1};
    font->italic_count = italic_count;
  };
  add(25, 9, 0);
  add(24, 50, 3);
  add(20, 10, 0);
  add(0, 0, 0);
  FONT_MGR fonts;
  // There is no list to join yet, so the manager returns 0, which is not a valid font number.
  EXPECT_EQ(fonts.add_new_font(std::make_unique<FONT_STAT>()), 0);
  fonts.setup_font_list(list, {});

  // Font 2 is nearer in height and has more samples, but it is italic and font 1 is not.
  EXPECT_EQ(fonts.similar_font(1), 3);
  // Nine samples are too few for font 1 to use its own spacing. It takes the 8 of font 3 scaled by
  // x-height, 8 * 25 / 20 = 10, whereas the call below gives 8.
  EXPECT_FLOAT_EQ(fonts.get_space_size(1).mean, 10);
  EXPECT_FLOAT_EQ(fonts.get_space_size_adj(1).mean, 8);
  for (const int none : {-1, 0, 5}) EXPECT_EQ(fonts.get_space_size(none).mean, 0);
  fonts.nfont_from_index(3)->x_height.clear();
  EXPECT_FLOAT_EQ(fonts.get_kern_size(4).mean, 8) << "no x-height to scale by";
}

}  // namespace
}  // namespace zelk::test
