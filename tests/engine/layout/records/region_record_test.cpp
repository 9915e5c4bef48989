/*
 * Checks the line spacing, justification and skew that a region's BK_REGN record works out from
 * the lines of letters beneath it. The tests build lines with add_line, obtain the record through
 * record_for, call one of its computing methods and read the results back from the record or the
 * region. The skew test needs no lines, as it merges two bare records.
 */
#include "engine/layout/records/region_record.h"

#include <gtest/gtest.h>

#include "tests/support/blocking_lines.h"

namespace zelk::test {
namespace {

BK_REGN& record_for(POLY_REGN& region) {
  BK_REGN& record = ensure_bk_regn(region);
  record.typical_height = 20;
  record.small_limit = 8;
  return record;
}

TEST(RegionRecord, SpacingOfLongSkewedLinesSurvivesAParagraphGap) {
  POLY_REGN region;
  // The baselines step by 42, 42, 66 and 42, so the one wide paragraph gap must not pull the
  // result away from 42. Five lines of 60 letters give the 300 clumps expected below.
  for (const int baseline : {100, 142, 184, 250, 292}) add_line(region, letter_boxes(0, baseline, 60, 20, 0.02));
  BK_REGN& record = record_for(region);
  ASSERT_TRUE(record.estimate_line_spacing(region));
  EXPECT_EQ(record.line_spacing, 42);
  record.compute_line_spacing(region);
  EXPECT_EQ(record.line_spacing, 42);
  EXPECT_EQ(record.line_clump_count, 300);
  EXPECT_EQ(record.first_line->line, region.textlines.front());
  EXPECT_EQ(record.last_line->line, region.textlines.back());
}

TEST(RegionRecord, LoneLineGetsTheDefaultSpacingAndSpecksNone) {
  for (const int height : {20, 4}) {
    POLY_REGN region;
    add_line(region, letter_boxes(0, 100, 10, height));
    BK_REGN& record = record_for(region);
    EXPECT_EQ(record.estimate_line_spacing(region), height == 20);
    EXPECT_EQ(record.line_spacing, 50);
  }
}

TEST(RegionRecord, JustificationFollowsTheLineEnds) {
  using Ends = std::vector<std::pair<int, int>>;  // In letters.
  const std::pair<Ends, JUSTIFICATION> paragraphs[] = {
      {{{0, 30}, {0, 30}}, JUSTIFICATION::undecided},
      {{{0, 30}, {0, 27}, {0, 24}, {0, 29}, {0, 22}}, JUSTIFICATION::left},
      {{{0, 30}, {3, 30}, {6, 30}, {1, 30}, {8, 30}}, JUSTIFICATION::right},
      {{{0, 30}, {0, 30}, {0, 30}, {0, 30}, {0, 10}}, JUSTIFICATION::justified},
      {{{0, 30}, {3, 27}, {6, 24}, {1, 29}, {8, 22}}, JUSTIFICATION::centred},
  };
  for (const auto& [ends, expected] : paragraphs) {
    POLY_REGN region(I2BOX(100, 0, 580, 400));
    int baseline = 0;
    // A letter takes 16 pixels, so {0, 30} runs from 100 to 580, the full width of the region, and
    // {3, 27} leaves 48 free on both sides.
    for (const auto& [from, to] : ends) add_line(region, letter_boxes(100 + 16 * from, baseline += 42, to - from));
    record_for(region).compute_justification(region);
    EXPECT_EQ(region.justification, expected);

    for (BK_LINE& line : bk_lines(region.textlines)) line.height_words.clear();
    bk_regn(region)->compute_justification(region);
    EXPECT_EQ(region.justification, expected) << "without measured heights";
  }
}

TEST(RegionRecord, MergedSkewIsWeightedAndNeverUndefined) {
  const struct {
    int own_clumps, other_clumps;
    // The weights are the clump counts: (10 * 0.01 + 30 * 0.05) / 40 = 0.04. With no clumps at
    // all, or with no_skew on the other side, the record keeps its own 0.01.
    double other_skew, expected;
  } cases[] = {{10, 30, 0.05, 0.04}, {0, 0, 0.05, 0.01}, {10, 30, BK_REGN::no_skew, 0.01}};
  for (const auto& c : cases) {
    BK_REGN own;
    BK_REGN other;
    own.skew = 0.01;
    own.line_clump_count = c.own_clumps;
    other.skew = c.other_skew;
    other.line_clump_count = c.other_clumps;
    own.append_regn(other);
    EXPECT_NEAR(own.skew, c.expected, 1e-9);
  }
}

}  // namespace
}  // namespace zelk::test
