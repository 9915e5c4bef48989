/*
 * Checks the joins of text regions that stand side by side: pieces of a line, labels with values,
 * markers, leaders, specks and final stops. Nearly every case builds a small RegionPage, runs one
 * join and compares its count of joins, the regions left or their boxes. The cases come in pairs
 * that differ in one respect, so each pins down when a join must be refused as well as when it
 * must happen. The last test runs the whole tidying on random pages and checks that no clump is
 * lost.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/joins/horizontal_join.h"
#include "engine/layout/regions/joins/marker_joins.h"
#include "engine/layout/regions/joins/merge_in_column.h"
#include "engine/layout/regions/joins/one_line_joins.h"
#include "engine/layout/regions/joins/overlap_join.h"
#include "engine/layout/regions/joins/rule_adoption.h"
#include "engine/layout/regions/split_join.h"
#include "engine/layout/regions/tidy_driver.h"
#include "engine/model/clump/candidate.h"
#include "host/image/pixels.h"
#include "tests/support/region_page.h"

namespace zelk::test {
namespace {

TEST(HorizontalJoin, JoinsOnlyWhatIsOneBlock) {
  struct Case {
    const char* name;
    std::vector<LineSpec> left;
    std::vector<LineSpec> right;
    bool single_column;
    // The expected count also tells how far the list shrinks, as each join here turns two regions
    // into one.
    int joins;
  };
  // A line spec gives the left edge, baseline, number of letters and, where needed, their height.
  // The second broken line is one pixel off the first baseline and still joins, whereas 9 pixels
  // off or a height of 34 against 20 prevents it.
  const Case cases[] = {
      {"broken line", {{100, 200, 20}}, {{600, 201, 20}}, true, 1},
      {"too far without a column", {{100, 200, 20}}, {{600, 201, 20}}, false, 0},
      {"other baseline", {{100, 200, 20}}, {{600, 209, 20}}, true, 0},
      {"other size", {{100, 200, 20}}, {{600, 200, 20, 34}}, true, 0},
      {"aligned edges", paragraph({100, 200, 20, 26}, 3), paragraph({450, 200, 20, 26}, 3), false, 0},
      {"ragged edges",
       {{100, 200, 20, 26}, {100, 250, 17, 26}, {100, 300, 19, 26}},
       {{450, 200, 20, 26}, {430, 250, 20, 26}, {480, 300, 20, 26}},
       false,
       1},
      {"two short columns", paragraph({100, 200, 40, 26}, 3), paragraph({850, 200, 40, 26}, 3), true, 0},
      {"a line beside a column as wide", {{100, 250, 40, 26}}, paragraph({850, 200, 40, 26}, 3), true, 0},
      {"short paragraphs under a heading",
       {{100, 200, 16, 26}, {100, 250, 40, 26}, {100, 300, 40, 26}, {100, 350, 8, 26}, {100, 400, 40, 26}},
       paragraph({850, 200, 40, 26}, 5),
       true,
       0},
      {"labels and values",
       {{100, 200, 40, 26}, {100, 250, 16, 26}, {100, 300, 40, 26}},
       paragraph({850, 200, 40, 26}, 3),
       true,
       1},
  };
  for (const Case& test : cases) {
    RegionPage p;
    // Three wide lines surround the tested pair and must stay separate themselves. They are added
    // out of order, so the join cannot rely on the list running down the page.
    p.add_text(paragraph({100, 50, 100}, 1));
    p.add_text(paragraph({100, 3000, 100}, 1));
    p.add_text(paragraph({100, 1000, 100}, 1));
    // The braces copy both vectors, so shifting the baselines does not change the case. The shift
    // of 300 puts the pair between the wide lines at 50 and 1000.
    for (std::vector<LineSpec> lines : {test.left, test.right}) {
      for (LineSpec& line : lines) line.baseline += 300;
      p.add_text(lines);
    }
    EXPECT_EQ(join_horizontally(p.page, test.single_column), test.joins) << test.name;
    EXPECT_EQ(p.text.size(), 5 - test.joins) << test.name;
  }
}

TEST(HorizontalJoin, ALabelFindsItsPlaceAmongHundreds) {
  RegionPage p;
  POLY_REGN& labels = p.add_text(paragraph({100, 200, 4}, 400));
  POLY_REGN& label = p.add_text({{600, 200, 4}});
  // The pointer is taken before the join, after which the label should no longer be used. The
  // label shares the baseline of the first of 400 lines, so its line must land at index 1 and not
  // at the end.
  const TEXT_LINE* line = label.textlines.front();
  join_regions(labels, label, p.page);
  EXPECT_EQ(labels.textlines.begin()[1], line);
}

// The tail of the Q in "Q. And then?" lies below the line.
TEST(HorizontalJoin, ALoneLetterMayStandOffItsRow) {
  for (const bool is_lone : {true, false}) {
    RegionPage p;
    POLY_REGN& label = p.add_text({{100, 204, 2}});
    CLUMP& stop = *bk_line(*label.textlines.front())->clumps.back();
    // The label's baseline is 4 pixels below that of the line beside it. Shrinking the second
    // letter to a stop 4 high leaves one full letter, for which the offset is accepted; with two
    // full letters it is not.
    if (is_lone) stop.box.top = stop.box.bottom - 4;
    p.add_text({{200, 200, 40}});
    EXPECT_EQ(join_horizontally(p.page, true), is_lone);
  }
}

TEST(HorizontalJoin, StopsAtARuleOrAGutter) {
  for (const bool by_rule : {true, false}) {
    RegionPage p;
    for (const int left : {100, 500, 900}) p.add_text({{left, 200, 20}});
    if (by_rule) {
      p.add_rule({850, 100, 852, 400}, POLY_SHAPE::vertical_rule);
    } else {
      p.columns.push_back(std::make_unique<POLY_REGN>(I2BOX(90, 100, 830, 900)));
      p.columns.push_back(std::make_unique<POLY_REGN>(I2BOX(890, 100, 1600, 900)));
    }
    EXPECT_EQ(join_horizontally(p.page, by_rule), 1);
    // In both cases only the regions at 100 and 500 join, as the barrier lies between 816 and 900.
    // The region at 900 is then first in the list, and its box starts one pixel earlier.
    EXPECT_EQ(p.text.front()->box.left, 899);
  }
}

TEST(HorizontalJoin, ALabelAdoptsItsBlankButNoBorder) {
  for (const bool boxed : {false, true}) {
    RegionPage p;
    const POLY_REGN& label = p.add_text({{100, 200, 10}});
    const RULE_LINE& blank = p.add_rule({270, 200, 800, 202}, POLY_SHAPE::horizontal_line);
    // The upright line meets the right end of the blank at 800. That makes the blank part of a
    // frame, so the label keeps its own right edge of 257.
    if (boxed) p.add_rule({799, 100, 801, 300}, POLY_SHAPE::vertical_line);
    adopt_underline_rules(p.page);
    EXPECT_EQ(blank.shape, boxed ? POLY_SHAPE::horizontal_border : POLY_SHAPE::adopted_underline);
    EXPECT_EQ(label.box.right, boxed ? 257 : 800);
  }
}

TEST(HorizontalJoin, AnEntryAdoptsARaisedLeaderOnlyOfDashes) {
  for (const DashKind kind : {DashKind::dashed, DashKind::solid}) {
    RegionPage p;
    const POLY_REGN& entry = p.add_text({{100, 200, 10}});
    // The rule runs at half the height of the letters, which span 180 to 200, where no underline
    // would be. A dashed one there is a leader and extends the entry to 800.
    p.add_rule({270, 189, 800, 191}, POLY_SHAPE::horizontal_line).dash_kind = kind;
    adopt_underline_rules(p.page);
    EXPECT_EQ(entry.box.right, kind == DashKind::dashed ? 800 : 257);
  }
}

TEST(MarkerJoins, EveryMarkerNeedsItsLine) {
  for (const int lines : {3, 2}) {
    for (const bool numbers : {true, false}) {
      RegionPage p;
      // Numbers are as tall as the text and share its baselines. The other markers are 12 high and
      // end at 196, which centres them on lines that span 180 to 200.
      POLY_REGN& markers = p.add_text(paragraph({100, numbers ? 200 : 196, 1, numbers ? 20 : 12}, 3));
      for (BK_LINE& line : bk_lines(markers.textlines)) {
        line.clumps.front()->make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, u'7');
      }
      // With two lines, at 200 and 300, the marker at 250 has nothing beside it, and then none of
      // the three may be joined.
      p.add_text(lines == 3 ? paragraph({160, 200}, 3) : std::vector<LineSpec>{{160, 200}, {160, 300}});
      const int joins = numbers ? join_number_column_regions(p.page, false) : join_narrow_marker_regions(p.page);
      EXPECT_EQ(joins, lines == 3 ? 1 : 0) << numbers;
    }
  }
}

TEST(OverlapJoin, JoinsInterlockedLinesAndSwallowsASpeck) {
  RegionPage p;
  p.add_text({{300, 195, 1, 8}});
  CLUMP& speck = *bk_line(*region_at(p.text.begin()).textlines.front())->clumps.front();
  // The speck becomes 8 by 8 pixels and lies inside the first line of the body. The third region
  // interlocks with the body by its first line, which shares the row at 250 and overlaps columns
  // 700 to 736.
  speck.box.right = speck.box.left + 8;
  const POLY_REGN& body = p.add_text(paragraph({100, 200}, 2));
  p.add_text(paragraph({700, 250}, 2));
  // Three regions become one although the count is 1, so the join count alone does not tell how
  // many regions are left.
  EXPECT_EQ(join_by_overlap(p.page), 1);
  EXPECT_EQ(p.root().children.size(), 1);
  EXPECT_EQ(p.text.size(), 1);
  EXPECT_TRUE(bk_line(*body.textlines.front())->clumps.contains(&speck));
}

TEST(OneLineJoins, SiblingsMustFollowClosely) {
  for (const int last_left : {490, 520}) {
    RegionPage p;
    for (const int left : {290, 100, last_left}) p.add_text({{left, 200, 10}});
    // Sorted by position, the gaps are 34 and 44 pixels with 490, but 34 and 74 with 520. The one
    // wide gap stops the close pair from joining too, hence 0 and not 1.
    EXPECT_EQ(join_one_line_siblings(p.page), last_left == 490 ? 2 : 0);
  }
}

TEST(OneLineJoins, AShortLineKeepsItsFinalStop) {
  struct Case {
    LineSpec mark;
    int joins;
  };
  // The text ends at 144. The accepted mark is 16 pixels further on, on the baseline and 4 high;
  // the others are raised by 15, a single pixel high, or 76 pixels away.
  const Case cases[]{{{160, 200, 1, 4}, 1}, {{160, 185, 1, 4}, 0}, {{160, 200, 1, 1}, 0}, {{220, 200, 1, 4}, 0}};
  for (const auto& [mark, joins] : cases) {
    RegionPage p;
    p.add_text({{100, 200, 3}});
    p.add_text({mark});
    EXPECT_EQ(join_final_stops(p.page), joins) << mark.left << " " << mark.baseline;
    EXPECT_EQ(p.text.size(), 2 - joins);
  }
}

TEST(MergeInColumn, JoinsTheLevelPartsOfATable) {
  for (const int offset : {0, 20}) {
    RegionPage p;
    POLY_BASE_LIST layers;
    // Each layer is a new region with a copy of the box, held by the local list, so the merging
    // can work on it apart from the text on the page.
    layers.push_back(std::make_unique<POLY_REGN>(p.add_text(paragraph({100, 200, 10}, 4)).box));
    layers.push_back(std::make_unique<POLY_REGN>(p.add_text(paragraph({350, 200 + offset, 10}, 4)).box));
    merge_in_column(p.page, layers);
    EXPECT_EQ(p.text.size(), offset == 0 ? 1 : 2);
  }
}

int count_clumps(const POLY_BASE& root) {
  int count = 0;
  for_each_in_tree(root, [&](const POLY_BASE& node) {
    const auto* region = node.as<POLY_REGN>();
    if (!region || !bk_regn(node)) return;
    // Tidying may move a clump between the region's own lists, those of its record and those of
    // its lines, so all of them are added up. A list left out here would make such a move look
    // like a loss.
    count += region->clumps.size() + region->noise_clumps.size() + bk_regn(node)->small_clumps.size() +
             bk_regn(node)->big_clumps.size();
    for (const BK_LINE& line : bk_lines(region->textlines)) {
      count += line.clumps.size() + line.aside_flat.size() + line.aside_odd.size();
    }
  });
  return count;
}

TEST(TidyUp, RandomLayoutsKeepTheirClumpsAndLists) {
  PIXELS image(2500, 3300, 1);
  // One generator serves all forty pages, so a page depends on the draws for those before it and
  // cannot be rebuilt from its number alone.
  std::mt19937 random(7);
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  for (int regions = 0; regions < 40; ++regions) {
    RegionPage p;
    for (int i = 0; i < regions; ++i) {
      // Baselines fall on multiples of 25, half the line spacing, so the lines of different
      // regions often share a row or lie exactly between two rows.
      const LineSpec first{50 + below(1500), 100 + 25 * below(60), 1 + below(40), 16 + below(12)};
      p.add_text(paragraph(first, 1 + below(6)));
    }
    const int clumps = count_clumps(p.root());
    BK_WORD_LIST words;
    float skew = 0;
    const BlockingPage page{image, nullptr, p.tree, p.text, p.other, words, p.columns, nullptr, skew};
    tidyup_regions2(page, {.parse_flags = {}, .colour_parse = regions % 5 == 4});
    EXPECT_EQ(count_clumps(p.root()), clumps) << regions;
    // Every child of the root should be in one of the two lists, so a region left behind in the
    // tree or dropped from it upsets this sum.
    EXPECT_EQ(p.text.size() + p.other.size(), p.root().children.size()) << regions;
  }
}

}  // namespace
}  // namespace zelk::test
