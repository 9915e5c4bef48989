/*
 * Checks what the noise cleaners take off a page and what they must leave: tiny lines, marks at
 * the edges, scraps in frames and specks beside letters. Most tests place regions on a blank page,
 * which owns them, and file them in a text list and a list of others. A cleaner gets these lists
 * and may drop a region, or turn it to noise and move it between them. The tests of specks and dot
 * sizes build a single line from boxes instead and give it readings first.
 */
#include <gtest/gtest.h>

#include <string>

#include "engine/layout/words/noise/dot_measures.h"
#include "engine/layout/words/noise/noise_lines.h"
#include "engine/layout/words/noise/page_edge_cleanup.h"
#include "engine/layout/words/noise/speckles.h"
#include "engine/recognition/classify/registry.h"
#include "host/page/page.h"
#include "tests/support/blocking_lines.h"
#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

// The lists hold pointers to regions that the page owns; declared after it, they are destroyed
// before it.
class NoisyPage : public testing::Test {
 protected:
  POLY_REGN& add_region(const I2BOX& box, REGN_TYPE type) {
    POLY_REGN& region = *page.add_child(std::make_unique<POLY_REGN>(box, type));
    (type == REGN_TYPE::TEXT ? text : others).push_back(&region);
    return region;
  }

  // The tally need not match the ink: two letters stand for 9000 as well as for 2. The line takes
  // the region's box, whatever those two cover.
  POLY_REGN& add_text(const I2BOX& box, int tally) {
    POLY_REGN& region = add_region(box, REGN_TYPE::TEXT);
    region.text_tally = tally;
    ensure_bk_regn(region).typical_height = 20;
    add_line(region, letter_boxes(box.left, box.bottom, 2)).line->box = box;
    return region;
  }

  static BK_LINE& add_sized_line(POLY_REGN& region, int baseline, int xheight) {
    BK_LINE& line = add_line(region, letter_boxes(0, baseline, 5, xheight));
    for (CLUMP& clump : line.clumps) clump.set_sublines(Sublines::from_heights(baseline, xheight, xheight, 0));
    return line;
  }

  POLY_REGN page{I2BOX(0, 0, 2480, 3500)};
  POLY_BASE_ILIST text;
  POLY_BASE_ILIST others;
};

// The lines of the body are 5, 4, 3 and 8 pixels high. The 4 goes and the 5 stays, so the limit
// lies between them; the 3 is below it but flagged as a leader. The total of 5 counts the letters
// of the lost line.
TEST_F(NoisyPage, LosesTinyLinesButNotLeadersNorLinesHalfMeasured) {
  POLY_REGN& body = add_region({0, 0, 500, 300}, REGN_TYPE::TEXT);
  add_sized_line(body, 50, 5);
  add_sized_line(body, 100, 4);
  for (CLUMP& dot : add_sized_line(body, 150, 3).clumps) dot.set_flag(CLUMP_FLAGS::row_repeat);
  BK_LINE& half_measured = add_sized_line(body, 200, 8);
  // Only the first of the five letters keeps its measurements, too few to call the line tiny.
  for (int i = 0; CLUMP & clump : half_measured.clumps) {
    if (i++ > 0) clump.set_sublines({});
  }
  // This region loses its sole line, so it has to leave the text list and also the page.
  add_sized_line(add_region({0, 400, 500, 500}, REGN_TYPE::TEXT), 450, 2);
  subline_noise_removal(text, NoiseLines::small_or_empty);

  EXPECT_EQ(body.textlines.size(), 3);
  EXPECT_EQ(body.removed_subline_noise.total, 5);
  EXPECT_EQ(text.size(), 1);
  EXPECT_EQ(page.children.size(), 1);
}

// Each marker can be a region of its own, as low as a speck.
TEST_F(NoisyPage, KeepsTheDashesOfAListButNotTheDirtBesideThem) {
  add_sized_line(add_region({300, 50, 2000, 1000}, REGN_TYPE::TEXT), 500, 20);
  const auto add_mark = [&](const I2BOX& box) { add_line(add_region(box, REGN_TYPE::TEXT), {box}).line->box = box; };
  // The dashes are 277 - 235 = 42 pixels wide and the specks 3, but both are 3 high, so height
  // alone cannot part them. Nor can a common left edge, as the specks share one at 240.
  for (const int top : {100, 400, 700}) add_mark({235, top, 277, top + 3});
  for (const int top : {200, 550}) add_mark({240, top, 243, top + 3});
  subline_noise_removal(text, NoiseLines::small_or_empty);

  EXPECT_EQ(text.size(), 1 + 3);
}

TEST_F(NoisyPage, KeepsItsPageNumberAndPictureButNotItsPunchHoles) {
  add_text({300, 300, 2200, 2000}, 9000);
  const POLY_REGN& picture = add_region({300, 2100, 2200, 3000}, REGN_TYPE::PICT);
  const POLY_REGN& number = add_text({1230, 3050, 1270, 3075}, 2);
  const POLY_REGN& hole = add_region({40, 1000, 110, 1070}, REGN_TYPE::GRPH);
  // The shadow ends 2 pixels short of the page's right edge and is filed as text, so as noise it
  // must also change lists.
  const POLY_REGN& shadow = add_text({2440, 500, 2478, 2500}, 40);
  POLY_BASE_LIST page_regions;
  edge_noise_removal(2480, 3500, 300, page_regions, text, others, nullptr, {});

  // The page number sets the bottom, 3075. The hole at 40 and the shadow at 2440 do not widen the
  // box.
  EXPECT_EQ(page_regions.front()->box, I2BOX(300, 300, 2200, 3075));
  EXPECT_TRUE(text.contains(&number));
  EXPECT_EQ(picture.type, REGN_TYPE::PICT);
  EXPECT_EQ(hole.type, REGN_TYPE::NOIS);
  EXPECT_EQ(shadow.type, REGN_TYPE::NOIS);
  EXPECT_TRUE(others.contains(&shadow));
}

// Its strokes are too few to count as text.
TEST_F(NoisyPage, KeepsALastColumnOfLettersButNotOfDots) {
  POLY_REGN& labels = add_text({300, 300, 1200, 500}, 9000);
  // Both columns have strokes of one size on the same baselines, so besides their place only their
  // readings differ.
  for (const auto& [left, read_as] : {std::pair(1800, u'l'), std::pair(2100, u'.')}) {
    POLY_REGN& column = add_region({left, 300, left + 4, 500}, REGN_TYPE::TEXT);
    for (const int baseline : {350, 400, 450}) {
      add_line(labels, letter_boxes(300, baseline, 5));
      for (CLUMP& clump : add_line(column, {{left, baseline - 20, left + 4, baseline}}).clumps) {
        clump.make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, read_as);
      }
    }
  }
  POLY_BASE_LIST page_regions;
  edge_noise_removal(2480, 3500, 300, page_regions, text, others, nullptr, {});
  // This is 1800 + 4; with the dots it would be 2104.
  EXPECT_EQ(page_regions.front()->box.right, 1804);
}

// With both lists empty, one region as large as the page must still come back, or front() would
// have nothing to return.
TEST_F(NoisyPage, WithoutRegionsIsAllContent) {
  POLY_BASE_LIST page_regions;
  edge_noise_removal(2480, 3500, 300, page_regions, text, others, nullptr, {});
  EXPECT_EQ(page_regions.front()->box, page.box);
}

// The scrap and at_the_side are both 30 pixels square and 5 from the frame's left side, but only
// the scrap is also 5 from its top. The word is as near to the opposite corner and stays, being
// 195 wide with a tally of 40.
TEST_F(NoisyPage, LosesTheScrapsInTheCornersOfAFrame) {
  add_region({100, 100, 1100, 600}, REGN_TYPE::BOXR).set_flag(POLY_FLAGS::square_piece);
  const POLY_REGN& scrap = add_text({105, 105, 135, 135}, 2);
  const POLY_REGN& at_the_side = add_text({105, 300, 135, 330}, 2);
  const POLY_REGN& word = add_text({900, 560, 1095, 595}, 40);
  remove_narrow_text_in_frames(300, 300, page.children, text, others);

  EXPECT_EQ(scrap.type, REGN_TYPE::NOIS);
  EXPECT_TRUE(text.contains(&at_the_side) && text.contains(&word));
}

const Sublines lines = Sublines::from_heights(40, 20, 30, 8);

// Letters "i" with dots of 4 x 4 pixels, then a speck and a full stop.
ClumpLine dotted_line(int letters) {
  std::vector<I2BOX> ink;
  for (int x = 0; x < 10 * letters; x += 10) ink.insert(ink.end(), {{x, 20, x + 4, 40}, {x, 12, x + 4, 16}});
  const int end = 10 * letters;
  ink.insert(ink.end(), {{end, 30, end + 2, 32}, {end + 5, 36, end + 9, 40}});
  return ClumpLine::of_boxes(ink, lines);
}

// The sheet ends at x = 800, beyond which a scrap of its edge has joined some lines.
TEST_F(NoisyPage, KeepsTheSumsBesideTheEdgeOfTheSheet) {
  CPage scan;
  scan.Attach(IMAGEINDEX::bilevel, std::make_shared<CImage>(ImageSize{1000, 1000}, Resolution{300, 300}, 1));
  // The matrix adds 200 to x, so the right end of the original frame, 1000, falls on 800 in the
  // image.
  scan.SetOriginalFrame({1000, 1000}, {1, 0, 0, 0, 1, 0, 200, 0, 1});
  POLY_REGN& sums = add_region({700, 80, 860, 300}, REGN_TYPE::TEXT);
  sums.text_tally = 200;
  for (const int baseline : {100, 150, 200, 250, 300}) {
    std::vector<I2BOX> boxes = letter_boxes(720, baseline, 4);
    // The lines at 250 and 300 get scraps 5 and 6 pixels wide, so two boxes of five end at 855 and
    // 856, beyond the sheet.
    if (baseline > 200) boxes.emplace_back(850, baseline - 10, 850 + baseline / 50, baseline);
    add_line(sums, boxes).line->box = {720, baseline - 20, boxes.back().right, baseline};
  }
  PIXELS pixels(scan.GetImage(IMAGEINDEX::bilevel));
  remove_page_edge_graphics(pixels, text, others);
  EXPECT_TRUE(text.contains(&sums));
}

TEST(Speckles, GoWhileDotsStayHoweverManyThereAre) {
  for (const int letters : {3, 600}) {
    ClumpLine line = dotted_line(letters);
    line.read_as(std::u16string(letters, u'i') + u"..");
    line.region().removed_subline_noise.total = letters;  // Without other dirt, small pieces pass for broken print.
    POLY_BASE_ILIST regions = line.regions();
    CLASS_MGR classifiers;
    speckle_noise_removal(regions, classifiers);

    // The speck of 2 x 2 pixels does not pull the measure down; a plain mean over three letters
    // would give (4 x 16 + 4) / 5 = 13.6.
    EXPECT_FLOAT_EQ(line.region().dot_area, 16);
    EXPECT_EQ(line.region().noise_clumps.size(), 1);
    ASSERT_EQ(std::ssize(line.ink()), letters + 1);
    EXPECT_EQ(line.clump(0).outlines.size(), 2);
    // The speck followed the last letter, whose group must now end at the full stop and not at a
    // clump that has left the line.
    EXPECT_EQ(line.group(letters - 1).end, &line.clump(letters));
  }
}

TEST(Speckles, StayInACharacterThatNothingReadsWithoutThem) {
  std::vector<I2BOX> ink;
  for (int x = 0; x < 100; x += 10) ink.insert(ink.end(), {{x, 20, x + 4, 40}, {x, 12, x + 4, 16}});
  ink.insert(ink.end(), {{102, 20, 106, 40}, {102, 14, 104, 16}});
  ClumpLine line = ClumpLine::of_boxes(ink, lines);
  line.read_as(u"iiiiiiiiii9");
  line.region().removed_subline_noise.total = 10;  // as above
  POLY_BASE_ILIST regions = line.regions();
  // With no classifier set up, the stem alone gets no reading that could justify taking the speck
  // of 2 x 2 pixels away.
  CLASS_MGR without_classifiers;
  speckle_noise_removal(regions, without_classifiers);

  EXPECT_TRUE(line.region().noise_clumps.empty());
  EXPECT_EQ(line.clump(10).outlines.size(), 2);
  EXPECT_EQ(line.clump(10).box, I2BOX(102, 14, 106, 40));
}

TEST(DotArea, IsCheckedAgainstTheStrokesWhenThereAreFewDots) {
  ClumpLine line = ClumpLine::of_boxes({{0, 10, 2, 40}, {10, 10, 12, 40}, {20, 10, 22, 40}}, lines);
  line.read_as(u"lll");
  line.region().xheight = 20;
  measure_dots_and_strokes(line.region());

  EXPECT_FLOAT_EQ(line.region().stroke_width, 2);
  // There are no dots here, so the strokes have to give the area: a dot as wide as they are covers
  // 2 x 2 = 4, and the result is slightly more.
  EXPECT_FLOAT_EQ(line.region().dot_area, 4.68f);
}

}  // namespace
}  // namespace zelk::test
