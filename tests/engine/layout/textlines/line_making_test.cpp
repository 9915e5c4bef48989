#include "engine/layout/textlines/making/line_making.h"

#include <gtest/gtest.h>

#include "engine/layout/blocking/auto_orientation.h"
#include "engine/layout/records/clump_order.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/layout/textlines/grid/broken_line_search.h"
#include "engine/layout/textlines/making/clump_scan.h"
#include "engine/layout/textlines/making/interlopers.h"
#include "engine/layout/textlines/making/line_merging.h"
#include "engine/layout/textlines/making/row_order.h"
#include "tests/support/blocking_lines.h"
#include "tests/support/text_block.h"

namespace zelk::test {
namespace {

RenderedPage paragraphs(float skew_degrees, float points = 11) {
  return render_page(sample_text, {.points = points, .width = 1700, .justified = true, .skew_degrees = skew_degrees});
}

// Every clump is in its true line, and the lines are in order.
void expect_true_lines(const TextBlock& block, int clump_count) {
  ASSERT_EQ(block.region.textlines.size(), std::ssize(block.truth.lines));
  int index = 0;
  for (const BK_LINE& line : bk_lines(block.region.textlines)) {
    for (const CLUMP& clump : line.clumps) EXPECT_EQ(block.true_line_of(clump), index) << "x " << clump.box.left;
    clump_count -= line.clumps.size();
    ++index;
  }
  EXPECT_EQ(clump_count, 0);
}

TEST(LineMaking, FindsWholeLinesWithTheirSkewSpacingAndBaselines) {
  for (const auto& [degrees, points] : {std::pair(0.f, 11.f), {1.5f, 11.f}, {-1.5f, 11.f}, {1.f, 8.f}, {-0.5f, 18.f}}) {
    SCOPED_TRACE(degrees);
    TextBlock block(paragraphs(degrees, points));
    const int clump_count = block.region.clumps.size();
    find_broken_lines(block.regions, 300);
    EXPECT_NEAR(make_textlines(block.regions, 300, {}), block.truth.lines[0].slope, 0.002);
    ASSERT_NO_FATAL_FAILURE(expect_true_lines(block, clump_count));
    EXPECT_NEAR(bk_regn(block.region)->line_spacing, 1.25 * points * 300 / 72, 1);

    make_baseboxes(block.tree.pixels(), nullptr, block.regions, {});
    fit_baselines(block.regions);
    ASSERT_EQ(block.region.textlines.size(), std::ssize(block.truth.lines));
    auto truth = block.truth.lines.begin();
    for (const BK_LINE& line : bk_lines(block.region.textlines)) {
      const float x = (line.left + line.right) / 2.f;
      EXPECT_NEAR(line.line->baseline.evaluate(x), (truth++)->baseline_at(x), 1.3);
      EXPECT_FALSE(line.line->flag(TEXTLINE_FLAGS::weak_baseline));
      for (const CLUMP& clump : line.clumps) EXPECT_NE(clump.first_char(), u'i') << "its dot was not merged";
    }
  }
}

TEST(LineMaking, TheFirstScanFollowsTheSkew) {
  for (const float degrees : {-1.5f, 1.5f}) {
    TextBlock block(paragraphs(degrees));
    CLUMP_LIST& clumps = block.region.clumps;
    clumps.erase_if([](const CLUMP& clump) { return clump.box.height() < 15; });
    clumps.sort(compare_clumps_by_x);
    const ClumpScan scan{ScanMode::clear_cases, {.gap = 88, .expansion = 38}, clumps.front()->box.left, std::nullopt};
    EXPECT_NEAR(assign_clumps_to_lines(clumps, scan, block.region).skew, block.truth.lines[0].slope, 0.006);
  }
}

TEST(LineMaking, SlicesOfWideClumpsGiveAFirstChopFraction) {
  TextBlock block(paragraphs(0));
  make_textlines(block.regions, 300, {});
  block.region.chop_fraction = 1;
  make_baseboxes(block.tree.pixels(), nullptr, block.regions, {});
  EXPECT_LT(block.region.chop_fraction, 0.2) << "the letters do not touch";
}

TEST(LineMaking, TheGridBuilderFindsTheSameLines) {
  THRESHOLD& builder = *THRESHOLD::find("makeline_builder").at(0);
  for (const float degrees : {0.f, 1.f}) {
    TextBlock block(paragraphs(degrees));
    const int clump_count = block.region.clumps.size();
    builder.set_from_text("2");
    const double skew = make_textlines(block.regions, 300, {});
    builder.reset();
    EXPECT_NEAR(skew, block.truth.lines[0].slope, 0.004);
    expect_true_lines(block, clump_count);
  }
}

TEST(LineMaking, AnEmptyRegionAndASingleSpeckEndCleanly) {
  POLY_REGN empty({0, 0, 100, 100});
  POLY_REGN speck({200, 0, 202, 1});
  speck.clumps.push_back(box_clump({200, 0, 202, 1}));
  POLY_BASE_ILIST regions;
  regions.push_back(&empty);
  regions.push_back(&speck);
  find_broken_lines(regions, 300);
  EXPECT_EQ(make_textlines(regions, 300, {}), 0);
  EXPECT_TRUE(empty.textlines.empty());
  EXPECT_EQ(bk_regn(empty)->typical_height, 1);
  EXPECT_EQ(speck.textlines.size(), 1);
}

TEST(LineMaking, ThinLinesStretchAsFarAsTheirNeighboursAllow) {
  POLY_REGN region({0, 0, 500, 500});
  ensure_bk_regn(region);
  const BK_LINE& upper = add_line(region, letter_boxes(0, 100, 5));
  const BK_LINE& lower = add_line(region, letter_boxes(0, 130, 5));
  merge_overlapping_textlines(region, 80, ParseFlag::arabic, 60);
  const double share = page_is_english_only() ? 0.6 : 0.5;
  EXPECT_NEAR(upper.band_bottom, 100 + 10 * share, 1e-6);
  EXPECT_NEAR(upper.band_top, 80 - 10 * (1 - share), 1e-6);
  EXPECT_NEAR(lower.band_top, upper.band_bottom, 1e-6);
}

TEST(LineMaking, RowsAreReadFromLeftToRight) {
  POLY_REGN region({0, 0, 900, 500});
  for (const I2COORD start : {I2COORD(500, 147), {500, 96}, {0, 150}, {10, 100}}) {
    add_line(region, letter_boxes(start.x, start.y, 10));
  }
  sort_textlines_into_rows(region.textlines);
  std::vector<double> baselines;
  for (const BK_LINE& line : bk_lines(region.textlines)) baselines.push_back(std::round(line.bottom_offset));
  EXPECT_EQ(baselines, (std::vector<double>{100, 96, 150, 147}));
}

TEST(LineMaking, MarksCloseUnderALineGoWithItUnlessTheyStandForNothing) {
  for (const bool stands_for_nothing : {false, true}) {
    POLY_REGN region({0, 0, 900, 500});
    for (const int y : {100, 200, 300}) add_line(region, letter_boxes(10, y, 10));
    BK_LINE& dash = add_line(region, {{10, 130, 30, 133}});
    dash.clumps.front()->set_flag(CLUMP_FLAGS::nil_sign, stands_for_nothing);
    ensure_bk_regn(region);
    remove_interlopers(region);
    EXPECT_EQ(region.textlines.size(), stands_for_nothing ? 4 : 3);
  }
}

TEST(BrokenLines, TracesTheMarginsAndErasesARowOfDust) {
  TextBlock block(paragraphs(1));
  const int clump_count = block.region.clumps.size();
  for (int x = 300; x < 900; x += 6) block.region.clumps.push_back(box_clump({x, 20, x + 2, 22}));
  const Alignments alignments = find_broken_lines(block.regions, 300);
  EXPECT_EQ(block.region.clumps.size(), clump_count);
  ASSERT_FALSE(alignments.left_edges.empty());
  const training::Point origin = block.truth.lines[3].origin;
  EXPECT_NEAR(alignments.left_edges.front()->at(origin.y), origin.x, 8);
}

// Its figures stand lower than those of the small price, so that the line seems to slope.
TEST(LineMaking, AHugePriceBesideASmallOneTiltsNoPage) {
  POLY_REGN region({0, 0, 600, 300});
  for (const int x : {34, 58, 94, 120}) region.clumps.push_back(box_clump({x, 145, x + 18, 173}));
  for (const int x : {229, 305, 429, 500}) region.clumps.push_back(box_clump({x, 125, x + 60, 210}));
  POLY_BASE_ILIST regions;
  regions.push_back(&region);
  EXPECT_NEAR(make_textlines(regions, 300, {}), 0, 0.01);
}

// As on the page of an open book, where hardly a letter stands on the straight line that is fitted to all.
TEST(LineMaking, ALineThatSlantsAndBendsTiltsThePage) {
  POLY_REGN region({0, 0, 1000, 300});
  for (int x = 20; x < 980; x += 30) {
    const int bottom = 100 + x / 25 + (x - 500) * (x - 500) / 12000;
    region.clumps.push_back(box_clump({x, bottom - 28, x + 20, bottom}));
  }
  POLY_BASE_ILIST regions;
  regions.push_back(&region);
  EXPECT_NEAR(make_textlines(regions, 300, {}), 0.04, 0.003);
}

// They are thin and level, as dashes are.
TEST(BrokenLines, TheMacronsOfALineAreNoBrokenRule) {
  POLY_REGN region({0, 0, 500, 200});
  for (int x = 0; x < 480; x += 24) {
    region.clumps.push_back(box_clump({x, 100, x + 18, 118}));
    region.clumps.push_back(box_clump({x + 1, 94, x + 14, 96}));
  }
  const int clump_count = region.clumps.size();
  POLY_BASE_ILIST regions;
  regions.push_back(&region);
  find_broken_lines(regions, 300);
  EXPECT_EQ(region.clumps.size(), clump_count);
}

TEST(BrokenLines, AColumnOfBarsOrOfTheLetterIIsNoBrokenRule) {
  struct Case {
    int other_height;
    bool dots;
    int kept;
  };
  for (const auto& [other_height, dots, kept] : {Case{36, false, 12}, {36, true, 24}, {46, false, 0}}) {
    TextBlock block(paragraphs(0));
    const int clump_count = block.region.clumps.size();
    for (int i = 0; i < 12; ++i) {
      const int top = 100 + 50 * i;
      block.region.clumps.push_back(box_clump({1900, top, 1903, top + (i % 2 == 0 ? 36 : other_height)}));
      if (dots) block.region.clumps.push_back(box_clump({1900, top - 8, 1903, top - 5}));
    }
    find_broken_lines(block.regions, 300);
    EXPECT_EQ(block.region.clumps.size(), clump_count + kept);
  }
}

TEST(AutoOrientation, TellsATurnedPageAndKeepsItsClumps) {
  for (const bool turned : {false, true}) {
    TextBlock block(paragraphs(0));
    PIXELS& image = block.tree.pixels();
    if (turned) block.region.rotate_left({image.x_size(), image.y_size()}, true);
    for (CLUMP& clump : block.region.clumps)
      std::tie(clump.band_top, clump.band_bottom) = std::pair(clump.box.top, clump.box.bottom);
    float skew = 1;
    EXPECT_EQ(auto_orient(PIXELS(2000, 2000, 1), block.regions, skew, {}), turned);
    EXPECT_NEAR(skew, 0, 0.002);
    EXPECT_FALSE(bk_line(*block.region.textlines.front())->clumps.front()->outlines.empty());
  }
}

}  // namespace
}  // namespace zelk::test
