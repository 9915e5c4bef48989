// Baselines of awkward lines, and what is done to lines once they have their sublines.

#include <gtest/gtest.h>

#include "engine/layout/blocking/core_setup.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/layout/textlines/repair/line_repair.h"
#include "engine/layout/words/noise/small_regions.h"
#include "engine/model/clump/candidate.h"
#include "tests/support/blocking_lines.h"
#include "tests/support/outline_trees.h"
#include "tests/support/region_page.h"

namespace zelk::test {
namespace {

class Lines : public testing::Test {
 protected:
  Lines() {
    BK_REGN& info = ensure_bk_regn(region);
    info.typical_height = 20;
    info.small_limit = 9;
    info.line_spacing = 50;
    regions.push_back(&region);
  }

  // Every clump is read as `letter`, and has the sublines of a line on the bottom of the first.
  BK_LINE& line_of(const std::vector<I2BOX>& boxes, char16_t letter = u'n') {
    BK_LINE& line = add_line(region, boxes);
    for (CLUMP& clump : line.clumps) {
      clump.make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, letter);
      const int height = boxes[0].height();
      clump.set_sublines(Sublines::from_heights(boxes[0].bottom, height, height * 7 / 5, height * 2 / 5));
    }
    line.simply_create_baseboxes();
    return line;
  }

  static std::vector<I2BOX> joined(std::vector<I2BOX> boxes, const std::vector<I2BOX>& more) {
    boxes.insert(boxes.end(), more.begin(), more.end());
    return boxes;
  }

  POLY_REGN region{{0, 0, 2000, 500}, REGN_TYPE::TEXT};
  POLY_BASE_ILIST regions;
};

TEST_F(Lines, TheBaselineFollowsABowAndIgnoresDescenders) {
  const auto bow = [](int x) { return 200 + 12 * std::sin(x * 3.1416 / 1280); };
  std::vector<I2BOX> boxes = letter_boxes(0, 0, 80);
  for (int i = 0; I2BOX & box : boxes) {
    box.move({0, static_cast<int>(std::lround(bow(box.left)))});
    if (i++ % 4 == 2) box.bottom += 9;
  }
  const BK_LINE& line = line_of(boxes, u'.');
  fit_baselines(regions);
  for (int x = 0; x < 1260; x += 60) EXPECT_NEAR(line.line->baseline.evaluate(x), bow(x), 1) << x;
}

TEST_F(Lines, AStepInTheBaselineSplitsTheLine) {
  const BK_LINE& line = line_of(joined(letter_boxes(0, 100, 30), letter_boxes(500, 112, 30)));
  fit_baselines(regions);
  ASSERT_EQ(region.textlines.size(), 2);
  EXPECT_EQ(line.clumps.size(), 30);
  EXPECT_NEAR(region.textlines.back()->baseline.evaluate(900), 112, 0.1);
}

TEST_F(Lines, AChangeOfSizeSplitsTheLine) {
  const BK_LINE& line = line_of(joined(letter_boxes(0, 100, 8, 20), letter_boxes(170, 100, 8, 34)));
  fit_each_line_baseline(regions, false);
  EXPECT_EQ(region.textlines.size(), 2);
  EXPECT_EQ(line.clumps.size(), 8);
}

TEST_F(Lines, WhatHangsInAShortLineDoesNotLowerItsBaseline) {
  for (const std::u16string_view text : {u"22.44", u"(8.78)", u"3.79", u"p.m."}) {
    std::vector<I2BOX> boxes;
    for (const char16_t ch : text) {
      const int left = 16 * static_cast<int>(boxes.size());
      const bool hangs = is_one_of(ch, u"34579()p");
      boxes.push_back(ch == u'.' ? I2BOX(left, 95, left + 5, 100) : I2BOX(left, 80, left + 14, hangs ? 108 : 100));
    }
    BK_LINE& line = line_of(boxes);
    for (auto ch = text.begin(); CLUMP & clump : line.clumps) {
      clump.groups.front()->choices.front()->set_ch(*ch++);
    }
    line.simply_create_baseboxes();
    line.baseboxes.erase_if([](const BASEBOX& box) { return box.box.height() < 9; });  // as of points in print
    line.slope = 0;
    line.fit_constrained_line(9);
    fit_baselines(regions);
    EXPECT_NEAR(line.line->baseline.evaluate(40), 100, 0.5) << line.clumps.size();
  }
}

TEST_F(Lines, AWeakLineBorrowsTheBaselineBesideIt) {
  line_of(letter_boxes(0, 100, 20));
  const BK_LINE& weak = line_of(letter_boxes(500, 101, 1), u'M');
  weak.baseboxes.front()->clump->groups.front()->choices.front()->set_ch(u'm');
  fit_baselines(regions);
  ASSERT_TRUE(weak.line->flag(TEXTLINE_FLAGS::weak_baseline));
  borrow_neighbour_baselines(regions);
  EXPECT_NEAR(weak.line->baseline.evaluate(500), 100, 0.01);
}

TEST_F(Lines, RepairMergesPiecesAndAdoptsIndexes) {
  const BK_LINE& pieces = line_of(letter_boxes(0, 100, 10));
  line_of(letter_boxes(170, 101, 10));
  const BK_LINE& formula = line_of(letter_boxes(0, 200, 7));
  line_of(letter_boxes(112, 211, 1, 13), u'2');
  line_of(letter_boxes(0, 250, 10));
  EXPECT_EQ(repair_broken_textlines(regions), 2);
  EXPECT_EQ(region.textlines.size(), 3);
  EXPECT_EQ(pieces.clumps.size(), 20);
  EXPECT_TRUE(formula.clumps.back()->flag(CLUMP_FLAGS::subscript));
}

// The hanging "$" of "$367" gives it a slope by which it would cross the left edge far below the next row.
TEST_F(Lines, RepairKeepsASlopingAmountAboveTheNextRow) {
  BK_LINE& amount = line_of(letter_boxes(1900, 100, 4));
  amount.slope = -0.05;
  amount.fit_constrained_line(9);
  amount.line->baseline.set_line(amount.right, amount.slope * amount.right, amount.bottom_offset);
  line_of(letter_boxes(0, 140, 10));
  line_of(letter_boxes(170, 141, 10));
  const BK_LINE& next_amount = line_of(letter_boxes(1900, 140, 4));
  EXPECT_EQ(repair_broken_textlines(regions), 1);
  EXPECT_EQ(amount.clumps.size(), 4);
  EXPECT_EQ(next_amount.clumps.size(), 4);
  EXPECT_EQ(region.textlines.front(), amount.line);
}

TEST_F(Lines, CoreSetUpChainsTheClumpsInReadingOrder) {
  const BK_LINE& first = line_of(letter_boxes(0, 100, 2));
  const BK_LINE& second = line_of(letter_boxes(0, 150, 1));
  setup_core_structures(regions);
  const std::vector<CLUMP*> clumps = region.clumps.pointers();
  ASSERT_EQ(clumps.size(), 5u);
  EXPECT_EQ(first.line->end_clump, clumps[2]);
  EXPECT_EQ(second.line->first_clump, clumps[3]);
  EXPECT_EQ(clumps[3]->groups.front()->end, clumps[4]);
  EXPECT_TRUE(clumps[4]->flag(CLUMP_FLAGS::line_end));
}

// In small type, the macron of "ā" is as flat as a piece of a rule.
TEST(Baseboxes, AMacronStaysWithItsLetterAndARuleDoesNot) {
  const I2BOX macron(11, 73, 21, 75);
  const I2BOX rule(40, 73, 80, 75);
  OutlineTree tree(pixels_from_boxes(200, 200, {macron, rule, {10, 80, 22, 100}, {52, 80, 64, 100}}));
  BK_LINE& line = *bk_line(*tree.page().textlines.push_back(make_text_line(&tree.page())));
  for (POLY_STEP* outline : tree.outlines()) line.add_clump(std::make_unique<CLUMP>(outline));
  line.create_baseboxes(tree.pixels(), nullptr, 20, {});
  EXPECT_EQ(line.clumps.front()->box, I2BOX(10, 73, 22, 100));
  ASSERT_EQ(line.aside_odd.size(), 1);
  EXPECT_EQ(line.aside_odd.front()->box, rule);
}

TEST(Baseboxes, ALargePriceAmidSmallPrintKeepsItsFigures) {
  const std::u16string_view text = u"8.49";
  OutlineTree tree(
      pixels_from_boxes(400, 200, {{10, 20, 70, 120}, {90, 96, 114, 120}, {130, 20, 190, 120}, {210, 20, 270, 120}}));
  BK_LINE& line = *bk_line(*tree.page().textlines.push_back(make_text_line(&tree.page())));
  for (POLY_STEP* outline : tree.outlines()) line.add_clump(std::make_unique<CLUMP>(outline));
  for (auto ch = text.begin(); CLUMP & clump : line.clumps)
    clump.make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, *ch++);
  line.create_baseboxes(tree.pixels(), nullptr, 20, {});
  EXPECT_EQ(line.baseboxes.size(), 4);
}

TEST(Restore, CutsADescenderOffTheNextLineAndSortsOutWhatWasSetAside) {
  const std::vector<I2BOX> underline_and_speck{{10, 103, 90, 105}, {60, 40, 62, 41}};
  std::vector<I2BOX> ink = underline_and_speck;
  ink.insert(ink.end(), {{10, 80, 22, 100}, {100, 80, 112, 140}, {10, 120, 22, 140}, {120, 120, 132, 140}});
  OutlineTree tree(pixels_from_boxes(200, 200, ink));
  POLY_REGN& region = tree.page();
  BK_LINE& upper = *bk_line(*region.textlines.push_back(make_text_line(&region)));
  BK_LINE& lower = *bk_line(*region.textlines.push_back(make_text_line(&region)));
  upper.line->baseline.set_line(200, 0, 100);
  lower.line->baseline.set_line(200, 0, 140);
  for (POLY_STEP* outline : tree.outlines()) {
    auto clump = std::make_unique<CLUMP>(outline);
    const bool in_lower = clump->box.top >= 120;
    clump->make_clumpgrp();
    clump->set_sublines(Sublines::from_heights(in_lower ? 140 : 100, 20, 28, 8));
    (in_lower ? lower : upper).add_clump(std::move(clump));
  }
  for (BK_LINE* line : {&upper, &lower}) line->create_baseboxes(tree.pixels(), nullptr, 20, {});
  for (BK_LINE* line : {&upper, &lower}) {
    line->restore_and_remerge(tree.pixels(), nullptr, region, 20);
  }

  EXPECT_EQ(upper.clumps.back()->box, I2BOX(100, 80, 112, 110));
  ASSERT_EQ(lower.clumps.size(), 3);
  EXPECT_EQ(lower.clumps.front()->next()->box, I2BOX(100, 110, 112, 140));
  EXPECT_EQ(upper.aside_flat.size(), 1);
  EXPECT_EQ(region.removed_on_restore.by_area[1], 1);
}

// Old-style figures may break it, and take small sublines from their low neighbours.
TEST(Restore, LeavesTheOtherHalfOfABrokenLineAlone) {
  OutlineTree tree(pixels_from_boxes(200, 140, {{10, 80, 22, 100}, {40, 80, 52, 100}, {80, 72, 92, 100}}));
  POLY_REGN& region = tree.page();
  BK_LINE& left = *bk_line(*region.textlines.push_back(make_text_line(&region)));
  BK_LINE& right = *bk_line(*region.textlines.push_back(make_text_line(&region)));
  for (POLY_STEP* outline : tree.outlines()) {
    auto clump = std::make_unique<CLUMP>(outline);
    const bool is_figure = clump->box.left == 80;
    clump->make_clumpgrp();
    clump->set_sublines(is_figure ? Sublines::from_heights(100, 15, 20, 8) : Sublines::from_heights(100, 20, 28, 8));
    (is_figure ? right : left).add_clump(std::move(clump));
  }
  for (BK_LINE* line : {&left, &right}) {
    line->band_top = 70;
    line->band_bottom = 110;
    line->line->baseline.set_line(200, 0, 100);
    line->create_baseboxes(tree.pixels(), nullptr, 20, {});
  }
  right.restore_and_remerge(tree.pixels(), nullptr, region, 20);
  EXPECT_EQ(right.clumps.front()->box, I2BOX(80, 72, 92, 100));
  EXPECT_EQ(left.clumps.size(), 2);
}

// Unlike the accent on a letter, or one over the underline that hangs from a "p".
TEST(Restore, JoinsNoLetterToTheTailOfAQ) {
  constexpr I2BOX tail(30, 108, 75, 112);
  constexpr I2BOX underline(10, 108, 75, 112);
  const std::tuple<I2BOX, int, int> cases[] = {{tail, 100, 2}, {tail, 84, 1}, {underline, 100, 1}};
  for (const auto& [stroke, foot, clumps] : cases) {
    OutlineTree tree(pixels_from_boxes(200, 140, {{10, 72, 40, 100}, {30, 100, 34, 112}, stroke, {50, 72, 62, foot}}));
    POLY_REGN& region = tree.page();
    BK_LINE& line = *bk_line(*region.textlines.push_back(make_text_line(&region)));
    for (POLY_STEP* outline : tree.outlines()) {
      CLUMP& clump = *line.add_clump(std::make_unique<CLUMP>(outline));
      clump.make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, 40, outline->box.left == 10 ? u'Q' : u'I');
    }
    line.merge_overlapping_clumps(tree.pixels(), nullptr, 20);
    EXPECT_EQ(line.clumps.size(), clumps);
  }
}

TEST(SmallRegions, AreAbsorbedDissolvedOrTurnedIntoNoise) {
  POLY_REGN page({0, 0, 2000, 2000});
  POLY_BASE_ILIST text;
  POLY_BASE_ILIST other;
  const auto add = [&](POLY_BASE_ILIST& list, const I2BOX& box, REGN_TYPE type) {
    POLY_REGN* region = page.add_child(std::make_unique<POLY_REGN>(box, type));
    list.push_back(region);
    return region;
  };
  const POLY_REGN* column = add(text, {100, 100, 900, 900}, REGN_TYPE::TEXT);
  add(text, {1000, 100, 1001, 200}, REGN_TYPE::TEXT);
  const POLY_REGN* initial = add(other, {100, 50, 200, 150}, REGN_TYPE::PICT);
  const POLY_REGN* narrow = add(other, {1500, 100, 1590, 400}, REGN_TYPE::PICT);
  add(other, {1200, 100, 1349, 249}, REGN_TYPE::BOXR);
  add(other, {1200, 400, 1350, 549}, REGN_TYPE::BOXR);

  absorb_small_pictures(text, other, 300, 300);
  EXPECT_EQ(initial->parent, column);
  EXPECT_EQ(column->box.top, 50);
  EXPECT_EQ(cleanup_small_regions(text, other, 300, 300, false), 1);
  EXPECT_EQ(text.size(), 1);
  EXPECT_EQ(other.size(), 2);
  EXPECT_EQ(narrow->type, REGN_TYPE::NOIS);
}

TEST(SmallRegions, AThinColumnStaysIfItKeepsToTheRows) {
  struct Case {
    int above;
    int below;
    bool stays;
  };
  for (const auto& [above, below, stays] : {Case{0, 0, true}, Case{8, 8, true}, Case{0, 8, false}}) {
    RegionPage p;
    p.add_text(paragraph({100, 200, 10}, 4));
    POLY_REGN& strokes = p.add_other({600, 180 - above, 606, 350 + below}, REGN_TYPE::TEXT);
    p.other.clear();
    p.text.push_back(&strokes);
    for (const int baseline : {200, 250, 300, 350}) {
      add_line(strokes, {{600, baseline - 20 - above, 606, baseline + below}});
    }
    remove_narrow_regions(p.text, 300, 300);
    EXPECT_EQ(p.text.size(), stays ? 2 : 1) << above << " " << below;
  }
}

}  // namespace
}  // namespace zelk::test
