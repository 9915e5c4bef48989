/*
 * Checks the steps that split, join or demote text regions stacked down a page. A typical test
 * adds paragraphs, applies one step or two in a fixed order, and reads the number of lines per
 * region through line_counts, which follows the order of the list. Where the tree is compared too,
 * the number of the root's children shows that parts were added to, or removed from, both places.
 * Graphics, rules and an occupancy map come in where a step depends on them.
 */
#include <gtest/gtest.h>

#include "engine/layout/regions/tidy/block_splits.h"
#include "engine/layout/regions/tidy/graphics_and_text.h"
#include "engine/layout/regions/tidy/join_by_line_spacing.h"
#include "engine/layout/regions/tidy/large_print.h"
#include "engine/layout/regions/tidy/late_splits.h"
#include "engine/layout/regions/tidy/occupancy_map.h"
#include "engine/layout/regions/tidy/split_by_size.h"
#include "engine/layout/regions/tidy/split_by_spacing.h"
#include "tests/support/region_page.h"

namespace zelk::test {
namespace {

using Counts = std::vector<int>;

// Joins two sets of lines into one region's worth, upper lines first. The first argument is taken
// by value, so the shared body in the tests is not changed.
std::vector<LineSpec> operator+(std::vector<LineSpec> upper, const std::vector<LineSpec>& lower) {
  upper.insert(upper.end(), lower.begin(), lower.end());
  return upper;
}

TEST(VerticalTidying, SplitsBetweenLinesThatDoNotBelongTogether) {
  struct Case {
    const char* name;
    void (*step)(const TidyPage&);
    std::vector<LineSpec> lines;
    Counts expected;
  };
  // The lambda must not capture anything, or it would no longer convert to the plain function
  // pointer in Case.
  const auto by_spacing = [](const TidyPage& page) { split_by_spacing(page); };
  const std::vector<LineSpec> body = paragraph({100, 200}, 4);
  // The body has baselines 200 to 350. A next line at 450 doubles the spacing and splits the
  // region, but not when the lines are just five letters wide. A block at 800 starts beyond the
  // body's right end at 736 and is split off, whereas one at 400 still lies under it.
  const Case cases[] = {
      {"heading twice the size", split_by_size, paragraph({100, 130, 40, 42}, 1) + body, {1, 4}},
      {"large line below", split_by_size, body + paragraph({100, 430, 40, 42}, 1), {4, 1}},
      {"heading a little larger", split_by_size, paragraph({100, 130, 40, 36}, 1) + body, {5}},
      {"even spacing", by_spacing, body, {4}},
      {"gap between paragraphs", by_spacing, body + paragraph({100, 450}, 3), {4, 3}},
      {"change of x-height", by_spacing, body + paragraph({100, 400, 40, 12}, 2), {4, 2}},
      {"slight change of x-height", split_by_xheight, body + paragraph({100, 400, 40, 16}, 2), {4, 2}},
      {"narrow region", by_spacing, paragraph({100, 200, 5}, 4) + paragraph({100, 450, 5}, 3), {7}},
      {"block shift", split_at_block_shift, body + paragraph({800, 400}, 4), {4, 4}},
      {"indented block", split_at_block_shift, body + paragraph({400, 400}, 4), {8}},
  };
  for (const Case& test : cases) {
    RegionPage p;
    p.add_text(test.lines);
    test.step(p.page);
    EXPECT_EQ(p.line_counts(), test.expected) << test.name;
    EXPECT_EQ(p.root().children.size(), p.text.size()) << test.name;
  }
}

TEST(VerticalTidying, PartsLargePrintFromTheLinesBesideIt) {
  struct Case {
    const char* name;
    std::vector<I2BOX> large;
    int lines_beside;
    Counts letters;  // of each region
  };
  // Three digits 80 high stand between four small letters on the left and lines of 20 letters on
  // the right. With two such lines the region holds 3 + 4 + 40 clumps, and the counts tell whether
  // it stayed whole at 47 or was parted.
  const std::vector<I2BOX> number{{200, 100, 240, 180}, {250, 100, 290, 180}, {300, 100, 340, 180}};
  const Case cases[] = {
      {"number of a form", number, 2, {3, 4, 40}},
      {"with a hyphen", {number[0], {250, 140, 270, 148}, {280, 100, 320, 180}}, 2, {3, 4, 40}},
      {"initial", {number[0]}, 2, {45}},
      {"sum on a line of its own", number, 1, {27}},
      {"bars of a chart", {{200, 100, 240, 180}, {280, 40, 320, 180}, {360, 130, 400, 180}}, 2, {47}},
  };
  for (const Case& test : cases) {
    RegionPage p;
    // This region is made of loose clumps without lines, so it is built by hand and has to be
    // entered in both the tree and the text list.
    POLY_REGN& region = *p.root().add_child(std::make_unique<POLY_REGN>(I2BOX(100, 40, 800, 200), REGN_TYPE::TEXT));
    p.text.push_back(&region);
    std::vector<I2BOX> small = letter_boxes(100, 125, 4);
    for (int line = 0; line < test.lines_beside; ++line) {
      for (const I2BOX& box : letter_boxes(420, 125 + 50 * line, 20)) small.push_back(box);
    }
    for (const I2BOX& box : small) region.clumps.push_back(box_clump(box, u'a'));
    for (const I2BOX& box : test.large) region.clumps.push_back(box_clump(box, u'4'));
    part_large_print(p.text);
    Counts letters;
    for (const POLY_REGN& part : only<POLY_REGN>(p.text)) letters.push_back(part.clumps.size());
    EXPECT_EQ(letters, test.letters) << test.name;
  }
}

TEST(VerticalTidying, SplitsByPitchOnlyWhereOtherTextIsOverlapped) {
  RegionPage p;
  // The short lines end at 416 and the long ones at 1056, so the region's box covers an empty area
  // at the upper right. Nothing is split until other text is placed there.
  p.add_text(paragraph({100, 200, 20}, 6) + paragraph({100, 560, 60}, 3));
  split_by_line_pitch(p.page);
  EXPECT_EQ(p.line_counts(), Counts{9});
  p.add_text(paragraph({600, 250, 20}, 2));
  split_by_line_pitch(p.page);
  EXPECT_EQ(p.line_counts(), (Counts{6, 2, 3}));
}

TEST(VerticalTidying, JoinsStackedFragmentsButNoHeadingOrDistantText) {
  RegionPage p;
  p.add_text({{100, 140, 40, 42}});
  p.add_text(paragraph({100, 200}, 3));
  p.add_text({{100, 350}});
  p.add_text(paragraph({100, 400}, 2));
  p.add_text(paragraph({100, 600}, 3));
  // These lines are 90 apart, far more than the 50 above, but evenly so, and they join into one
  // region of four. The paragraph at 600 stays apart because it follows 150 below a text spaced at
  // 50.
  for (const int baseline : {1000, 1090, 1180, 1270}) p.add_text({{100, baseline}});
  join_by_linespacing(p.page);
  EXPECT_EQ(p.line_counts(), (Counts{1, 6, 3, 4}));
  EXPECT_EQ(p.root().children.size(), 4);
}

TEST(VerticalTidying, ARuleSplitsAParagraphAndKeepsItApart) {
  RegionPage p;
  p.add_text(paragraph({100, 200}, 5));
  p.add_rule({50, 314, 900, 316}, POLY_SHAPE::horizontal_rule);
  split_regions_at_rules(p.page);
  // The two parts are still spaced like one paragraph, so it is the rule between 300 and 350 that
  // has to keep this step from undoing the split.
  join_by_linespacing(p.page);
  EXPECT_EQ(p.line_counts(), (Counts{3, 2}));
}

TEST(VerticalTidying, SplitsByLineCountAndDemotesByCharacterCount) {
  RegionPage p;
  p.add_text(paragraph({100, 200}, 5));
  p.add_text(paragraph({100, 600}, 2) + paragraph({100, 700, 14}, 1));
  const POLY_REGN& tiny = p.add_text({{100, 900, 2}});
  // Demotion comes first, so that the region of two characters, below the minimum of 3, is out of
  // the list before the line counts are split.
  demote_small_text_regions(p.text, 3);
  EXPECT_EQ(tiny.type, REGN_TYPE::NOIS);
  split_by_line_count(p.text, 2, 0);
  Counts counts;
  for (const POLY_REGN& region : only<POLY_REGN>(p.text))
    counts.push_back(10 * region.sequence + region.textlines.size());
  EXPECT_EQ(counts, (Counts{12, 12, 11, 23}));
}

TEST(VerticalTidying, CutsOffALineThatReachesIntoAGraphic) {
  RegionPage p;
  // The picture's bottom at 515 lies between the first line, which ends at 500, and the second,
  // which starts at 530.
  p.add_other({50, 100, 900, 515}, REGN_TYPE::PICT);
  p.add_text(paragraph({100, 500, 20}, 4));
  split_text_at_graphic_edge(p.page);
  EXPECT_EQ(p.line_counts(), (Counts{1, 3}));
}

TEST(VerticalTidying, ARuleJoinsTwoGraphicsUnlessTextLiesBetween) {
  for (const bool with_text : {false, true}) {
    RegionPage p;
    p.add_other({100, 100, 500, 500}, REGN_TYPE::GRPH);
    p.add_other({700, 100, 1100, 500}, REGN_TYPE::GRPH);
    p.add_rule({450, 300, 750, 302}, POLY_SHAPE::horizontal_rule);
    // The word lies in the gap between the graphics but well above the rule, so text anywhere near
    // the bridge is enough to keep them apart.
    if (with_text) p.add_text({{550, 200, 4}});
    join_graphics_by_rule(p.page);
    EXPECT_EQ(p.other.front()->box.right, with_text ? 500 : 1100);
    EXPECT_EQ(p.other.size(), with_text ? 2 : 1);
  }
}

TEST(VerticalTidying, ACaptionBelowAFigureIsNotSplit) {
  for (const int baseline : {1050, 1300}) {
    RegionPage p;
    p.add_other({200, 300, 1000, 1000}, REGN_TYPE::PICT);
    p.add_text(paragraph({250, baseline}, 2));
    // The marking has to come before the split, which otherwise parts the two lines, as it does
    // for the text at 1300. The caption starts 30 pixels below the picture, the other text 280.
    mark_text_below_graphics(p.page);
    split_by_spacing(p.page);
    EXPECT_EQ(p.line_counts(), (baseline == 1050 ? Counts{2} : Counts{1, 1}));
  }
}

TEST(VerticalTidying, MarksAmongGraphicsBecomeNoise) {
  RegionPage p;
  p.add_other({100, 100, 900, 900}, REGN_TYPE::PICT);
  const POLY_REGN& inside = p.add_text({{400, 400, 3}});
  const POLY_REGN& outside = p.add_text({{2440, 3295, 3}});
  // The map is made once the regions are in place, and the demotion has to keep it up to date: the
  // cells of the demoted text must no longer count as text.
  OCCUPANCY_MAP map(p.page);
  demote_text_in_graphics(p.page, map);
  EXPECT_EQ(inside.type, REGN_TYPE::NOIS);
  EXPECT_EQ(map.count_region_map_cells(inside).text, 0);
  EXPECT_EQ(p.text.pointers(), std::vector<POLY_BASE*>{const_cast<POLY_REGN*>(&outside)});
}

}  // namespace
}  // namespace zelk::test
