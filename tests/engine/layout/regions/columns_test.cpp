#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/columns/estimate.h"
#include "engine/layout/regions/columns/recursive_cuts.h"
#include "engine/layout/regions/columns/seeding.h"
#include "engine/layout/regions/columns/split_by_column.h"
#include "engine/layout/regions/joins/merge_in_column.h"
#include "engine/layout/regions/tidy_driver.h"
#include "engine/model/clump/candidate.h"
#include "host/image/pixels.h"
#include "tests/support/region_page.h"

namespace zelk::test {
namespace {

struct Columns : testing::Test, RegionPage {
  // Each is 640 pixels wide, and the gutter 60.
  void add_columns(int count, int first_baseline = 500) {
    // A step of 700 is the width of 640 plus the gutter of 60. The twenty baselines run from
    // first_baseline to 950 below it.
    for (int i = 0; i < count; ++i) add_text(paragraph({200 + 700 * i, first_baseline}, 20));
  }
  void estimate() { estimate_column_regions(page, layers, PARSE_CONTROL::decide); }

  POLY_BASE_LIST layers;
};

TEST_F(Columns, AreFoundUnderATitle) {
  add_text({{300, 300, 100, 60}});
  add_columns(3);
  estimate();
  ASSERT_EQ(columns.size(), 3);
  columns.sort(region_left_cmp);
  int left = 200;
  for (const POLY_REGN& column : only<POLY_REGN>(columns)) {
    // Forty letters take 40 * 16 pixels less the gap of 4 after the last one, hence 636. The top
    // is the first baseline less the letter height, 500 - 20, and the bottom is the last baseline,
    // 500 + 19 * 50.
    EXPECT_EQ(column.box, I2BOX(left, 480, left + 636, 1450));
    EXPECT_EQ(column.justification, JUSTIFICATION::justified);
    EXPECT_FLOAT_EQ(column.xheight, 20);
    left += 700;
  }
  EXPECT_FALSE(determine_single_column(columns));
}

TEST_F(Columns, ASingleOneIsNotReported) {
  add_columns(1);
  add_columns(1, 1700);
  estimate();
  EXPECT_TRUE(columns.empty());
  EXPECT_TRUE(layers.empty());
}

TEST_F(Columns, CrossedByThreeRulesCountAsOne) {
  add_columns(2);
  // Each rule runs between two lines of text, for instance at 610 between the baseline at 600 and
  // the letter tops at 630, and crosses the gutter from 836 to 900.
  for (const int y : {610, 810, 1010}) add_rule({200, y, 1500, y + 2}, POLY_SHAPE::horizontal_line);
  estimate();
  EXPECT_EQ(columns.size(), 1);
}

TEST_F(Columns, ALoneNarrowOneIsPartOfATable) {
  add_columns(1);
  // Eight letters make a block only 124 pixels wide beside a full column. It has to turn up in
  // layers and not in columns.
  add_text(paragraph({1500, 500, 8}, 20));
  estimate();
  EXPECT_TRUE(columns.empty());
  ASSERT_EQ(layers.size(), 1);
  EXPECT_EQ(layers.front()->box.left, 1500);
}

TEST_F(Columns, HoldTheEntriesOfAListAndWhatDotsLeadTo) {
  constexpr int rows = 8;
  for (const int left : {200, 900}) {
    add_text(paragraph({left, 500, 12}, rows));
    add_text(paragraph({left + 500, 500, 4}, rows));
    for (int row = 0; row < rows; ++row) {
      const int baseline = 500 + 50 * row;
      // The dots fill the space between an entry, which ends at left + 188, and its number at left
      // + 500. Without them that space could pass for a gutter; with them each half ends as one
      // region of 8 entry lines and 8 number lines.
      add_rule({left + 200, baseline - 4, left + 490, baseline}, POLY_SHAPE::horizontal_line).dash_kind =
          DashKind::dotted;
    }
  }
  estimate();
  merge_in_column(page, layers);
  EXPECT_EQ(columns.size(), 2);
  EXPECT_EQ(line_counts(), (std::vector{2 * rows, 2 * rows}));
}

// Its letters stand below each other, and so do some of its spaces.
TEST_F(Columns, AreNotPartedByTheSpacesOfATypewriter) {
  add_text(paragraph({200, 1500}, 20));
  std::vector<LineSpec> listing;
  for (const LineSpec& line : paragraph({200, 500, 20}, 8)) {
    // One letter cell is left blank after the first 20 letters, so all eight rows have a gap from
    // 516 to 536 in the same place, as a narrow gutter would.
    listing.insert(listing.end(), {line, {200 + 21 * 16, line.baseline, 25}});
  }
  add_text(listing);
  estimate();
  EXPECT_TRUE(columns.empty());
}

// The last line alone reaches under the picture that the others stand beside.
TEST(ColumnSegments, OneSpaceInLineWithAMarginIsNoGutter) {
  constexpr int rows = 10, left = 900, right = 1800, space = 12;
  std::vector<COLUMN> segments;
  const auto add_words = [&](int row, int from, int to) {
    while (from < to) {
      // The widths vary with the number of segments so far, 60, 97, 134, 81 and so on, so that the
      // spaces between words do not line up from row to row.
      const int end = std::min<int>(from + 60 + segments.size() * 37 % 90, to);
      segments.emplace_back(I2BOX(from, 50 * row, end, 50 * row + 30)).line_height = 30;
      from = end + space;
    }
  };
  for (int row = 0; row < rows; ++row) add_words(row, left, right);
  // The last row continues to the left and stops one space short of 900. That space is in line
  // with the margin of the nine rows above, which must not make it a gutter.
  add_words(rows - 1, 200, left - space);
  COLUMN_LIST columns;
  cut_segments_into_columns(columns, segments, {.dpi = 300});
  EXPECT_EQ(columns.size(), 1);
}

TEST_F(Columns, SplitARegionThatSpansTheGutter) {
  std::vector<LineSpec> lines;
  // Both halves of a row go into the same region, giving 40 lines in 20 rows that the split has to
  // share out evenly.
  for (const LineSpec& line : paragraph({200, 500}, 20)) lines.insert(lines.end(), {line, {900, line.baseline}});
  add_text(lines);
  estimate();
  split_by_columns(page);
  EXPECT_EQ(line_counts(), (std::vector{20, 20}));
  for (const POLY_REGN& region : only<POLY_REGN>(text)) {
    EXPECT_LT(region.box.width(), 640);
    for (const BK_LINE& line : bk_lines(region.textlines)) EXPECT_EQ(line.clumps.size(), 40);
  }
}

TEST_F(Columns, GrowFromAWideRegionAcrossSmallGapsOnly) {
  // The second block starts 80 pixels below the end of the first, the third 580 below the second.
  // The first two therefore share a column and the third gets its own.
  for (const int baseline : {300, 650, 1500}) add_text(paragraph({100, baseline, 145}, 6));
  estimate_columns(page.width, text, columns, other);
  ASSERT_EQ(columns.size(), 2);
  move_columns_to_tree(columns, tree);
  const POLY_REGN* upper = parent_region(*text.front());
  EXPECT_EQ(upper->type, REGN_TYPE::CCOLR);
  EXPECT_EQ(upper->children.size(), 2);
}

TEST(ColumnSplit, OnlyNumbersWhollyInTheGutterTakeItFromTheColumns) {
  for (const bool in_gutter : {true, false}) {
    RegionPage p;
    for (const int left : {200, 900})
      p.columns.push_back(std::make_unique<POLY_REGN>(I2BOX(left, 480, left + 636, 1600)));
    // The last two letters on the left stick out into the gutter.
    std::vector<LineSpec> lines;
    // The columns are 200 to 836 and 900 to 1536. Letters 41 and 42 begin at 840 and 856, so they
    // lie in the gutter and are cut off if the gutter belongs to the number.
    for (const LineSpec& line : paragraph({200, 500, 42}, 10)) lines.insert(lines.end(), {line, {900, line.baseline}});
    const POLY_REGN& left_part = p.add_text(lines);
    POLY_REGN& number = p.add_text({in_gutter ? LineSpec{850, 1550, 1} : LineSpec{780, 1550, 5}});
    for (CLUMP& digit : bk_line(*number.textlines.front())->clumps) {
      // The digits need a recognised character before the region can count as a number. At 850 it
      // lies wholly in the gutter; at 780 it starts inside the left column.
      digit.make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, u'7');
    }
    split_by_columns(p.page);
    EXPECT_EQ(bk_line(*left_part.textlines.front())->clumps.size(), in_gutter ? 40 : 42);
  }
}

TEST(ColumnOrder, TheTitleComesFirstAndThenEachColumnDownwards) {
  PIXELS image(2500, 3300, 1);
  for (const int count : {2, 3}) {
    RegionPage p;
    std::vector<I2BOX> expected;
    for (int column = count - 1; column >= 0; --column) {
      for (const int baseline : {1300, 500}) {
        // The blocks are added from the last in reading order to the first, and each is put at the
        // front of expected. The page's list thus starts out reversed and the tidying has to
        // reorder it.
        expected.insert(expected.begin(), p.add_text(paragraph({200 + 700 * column, baseline}, 12)).box);
      }
    }
    expected.insert(expected.begin(), p.add_text({{300, 300, 44 * count - 15, 60}}).box);
    BK_WORD_LIST words;
    float skew = 0;
    tidyup_regions2({image, nullptr, p.tree, p.text, p.other, words, p.columns, nullptr, skew}, {});
    EXPECT_FALSE(p.columns.empty());
    EXPECT_TRUE(std::ranges::equal(p.text, expected, {}, &POLY_BASE::box)) << count;
  }
}

TEST(ColumnCuts, FindAGutterThatOneLineBridges) {
  for (const bool fixed_pitch : {false, true}) {
    std::vector<COLUMN> segments;
    for (int top = 0; top < 1500; top += 50) {
      // The gutter from 790 to 820 is crossed by the row at 500 alone. Cut there, the sides are
      // 690 and 680 wide, so a column wider than 700 means that the gutter was not used, as
      // expected for fixed pitch.
      segments.emplace_back(100, top, top == 500 ? 1500 : 790, top + 30).line_height = 30;
      if (top != 500) segments.emplace_back(820, top, 1500, top + 30).line_height = 30;
    }
    COLUMN_LIST found;
    cut_segments_into_columns(found, segments, {.dpi = 300, .fixed_pitch = fixed_pitch});
    EXPECT_EQ(std::ranges::any_of(found, [](const COLUMN& column) { return column.box.width() > 700; }), fixed_pitch);
  }
}

}  // namespace
}  // namespace zelk::test
