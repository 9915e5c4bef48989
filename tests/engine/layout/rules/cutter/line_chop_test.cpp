/*
 * Takes small drawn pictures through the line cutter and checks what comes loose. A test lists
 * boxes of ink, traced turns them into outlines, and Cut leads one outline through the cutter's
 * steps in one direction. The rules, their bars, the dead outlines and the remaining pieces are
 * then compared with the drawn boxes. The last test leaves the cutter aside and checks the profile
 * code of bars with teeth.
 */
#include "engine/layout/rules/cutter/line_chop.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <vector>

#include "engine/layout/rules/cutter/outline_shape_tests.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {
namespace {

constexpr int page_size = 700;
constexpr int min_length = 37;

using Boxes = std::vector<I2BOX>;

OutlineTree traced(const Boxes& ink) { return OutlineTree(pixels_from_boxes(page_size, page_size, ink)); }

// Transposes boxes written for a horizontal line when the direction is vertical, so that one set
// of numbers serves both directions.
Boxes facing(int direction, Boxes boxes) {
  for (I2BOX& box : boxes) box = is_vertical(direction) ? box.transposed() : box;
  return boxes;
}

struct Cut {
  Cut(const PIXELS& image, POLY_STEP& outline, int direction) {
    LINE_CHOP cutter(image);
    CrossingLines lines;
    cutter.find_lines(outline, min_length, lines);
    const I2COORD step = POLY_STEP::step_from_chain(direction);
    // The callback returns true to drop a line. Only lines that gave a rule stay in
    // lines[direction], and extract_non_ul_outlines reads that list afterwards.
    lines[direction].erase_if([&](CROSSING_LINE& line) {
      CROSSING_LINE& partner = *line.partner;
      EXPECT_EQ(partner.partner, &line);
      // The two edges of a bar are followed in opposite directions, hence the reversed one for the
      // partner. Each step is done on both edges before the next begins.
      const auto on_both = [&](auto tidy) {
        tidy(line, direction);
        tidy(partner, reversed(direction));
      };
      on_both([&](CROSSING_LINE& edge, int way) { cutter.cleanup_line_membership(way, edge, outline); });
      on_both([&](CROSSING_LINE& edge, int way) { cutter.remove_overlapping_segments(edge, way); });
      on_both([&](CROSSING_LINE& edge, int way) { cutter.match_ends(way, edge); });
      cutter.improve_touching_characters(direction, outline, line, partner);
      on_both([&](CROSSING_LINE& edge, int way) { cutter.remove_overlapping_segments(edge, way); });
      cutter.remove_out_of_order_segments(line);
      for (const LINE_SEGMENT& segment : line.segments) EXPECT_TRUE(segment.segmentConsistencyCheck());

      POLY_BASE_LIST bar;
      // Whatever is put into bar reaches bars only together with a rule. Otherwise it goes with
      // the local list when the callback returns.
      auto rule = cutter.repair_underline(outline, line, partner, step, bar)
                      ? cutter.convert_line_list(line, partner, bar)
                      : nullptr;
      if (!rule) return true;
      rules.push_back(std::move(rule));
      bars.splice_back(bar);
      return false;
    });
    if (!rules.empty()) cutter.extract_non_ul_outlines(lines[direction], step, outline, dead, pieces);
    // Sorted along the line, so that tests can compare the pieces with strokes listed in that
    // order.
    pieces.sort_by([&](const POLY_BASE& piece) { return along(direction, piece.box.min_corner()); });
  }
  Cut(OutlineTree& tree, int direction) : Cut(tree.pixels(), tree.outline(), direction) {}

  Boxes piece_boxes() const {
    Boxes boxes;
    for (const POLY_BASE& piece : pieces) boxes.push_back(piece.box);
    return boxes;
  }

  RULE_LINE_LIST rules;
  POLY_BASE_LIST bars, dead, pieces;
};

Boxes skewed_bar(double degrees) {
  Boxes columns;
  for (int x = 50; x < 650; ++x) {
    // Neighbouring columns differ by one row at most at these angles, so the bar stays one
    // outline. At 1.5 degrees the top goes from 101 at x = 50 to 117 at x = 649.
    const int top = 100 + static_cast<int>(std::lround(x * std::tan(degrees / 57.296)));
    columns.emplace_back(x, top, x + 1, top + 5);
  }
  return columns;
}

TEST(LineChop, ABarBecomesOneRuleAndLeavesNothing) {
  for (const int direction : {EAST, NORTH}) {
    const Boxes bar = facing(direction, {{50, 100, 350, 106}});
    OutlineTree tree = traced(bar);
    const Cut cut(tree, direction);
    ASSERT_EQ(cut.rules.size(), 1);
    const RULE_LINE& rule = *cut.rules.front();
    EXPECT_NEAR(rule.width, 6, 0.3);
    EXPECT_NEAR(along(direction, rule.start), 50, 1);
    EXPECT_NEAR(across(direction, rule.end), 103, 0.5);
    EXPECT_EQ(rule.is_vertical(), is_vertical(direction));
    EXPECT_EQ(rule.box, bar[0]);
    EXPECT_EQ(cut.bars.front()->area, 1800);
    EXPECT_TRUE(cut.pieces.empty());
  }
}

TEST(LineChop, AWhiteBarInBlackIsCutToo) {
  // The black boxes enclose a white bar from (50, 100) to (350, 106). Its outline is a child of
  // the black one, and its 300 by 6 pixels count as negative area.
  OutlineTree tree = traced({{20, 50, 400, 100}, {20, 106, 400, 150}, {20, 50, 50, 150}, {350, 50, 400, 150}});
  const Cut cut(tree.pixels(), *tree.outline().children.front()->as<POLY_STEP>(), EAST);
  ASSERT_EQ(cut.rules.size(), 1);
  EXPECT_EQ(cut.bars.front()->area, -1800);
}

TEST(LineChop, TakesSlightSkewAndRefusesMore) {
  for (const auto& [degrees, rules] : {std::pair(1.5, 1), {-1.5, 1}, {0.3, 1}, {3.0, 0}}) {
    OutlineTree tree = traced(skewed_bar(degrees));
    EXPECT_EQ(Cut(tree, EAST).rules.size(), rules) << degrees;
  }
}

TEST(LineChop, StrokesThatCrossOrTouchComeOutWhole) {
  for (const int direction : {EAST, NORTH}) {
    // The first stroke crosses the bar in rows 100 to 104, the second ends on its upper edge and
    // the third hangs from its lower edge.
    const Boxes strokes = facing(direction, {{100, 70, 106, 120}, {200, 70, 206, 100}, {300, 104, 306, 130}});
    Boxes ink = strokes;
    ink.push_back(facing(direction, {{50, 100, 450, 104}})[0]);
    OutlineTree tree = traced(ink);
    const Cut cut(tree, direction);
    ASSERT_EQ(cut.rules.size(), 1);
    EXPECT_EQ(cut.bars.front()->area, 1600);
    EXPECT_EQ(cut.piece_boxes(), strokes);
  }
}

TEST(LineChop, AFootThatShowsBelowTheStrokeStaysWithItsLetter) {
  Boxes ink = skewed_bar(0.5);
  // At x = 300 the bar has sunk three rows and covers 103 to 108. The stroke ends at 110, which
  // leaves a foot of two rows below the bar.
  ink.emplace_back(300, 70, 310, 110);
  OutlineTree tree = traced(ink);
  const Cut cut(tree, EAST);
  ASSERT_EQ(cut.pieces.size(), 1);
  EXPECT_EQ(cut.pieces.front()->box.top, 70);
  EXPECT_EQ(cut.pieces.front()->box.bottom, 110);
}

TEST(LineChop, AGridGivesAllItsLines) {
  Boxes grid;
  for (int at = 50; at <= 500; at += 150) grid.insert(grid.end(), {{50, at, 504, at + 4}, {at, 50, at + 4, 504}});
  for (const int direction : {EAST, NORTH}) {
    OutlineTree tree = traced(grid);
    EXPECT_TRUE(LINE_CHOP(tree.pixels()).check_grid_shape(tree.outline(), 4));
    const Cut cut(tree, direction);
    EXPECT_EQ(cut.rules.size(), 4);
    for (const RULE_LINE& rule : cut.rules) EXPECT_GT(rule.length, 440);
    EXPECT_EQ(cut.dead.size(), 9);
    int rest = 0;
    for (const POLY_BASE& piece : cut.pieces) rest += piece.area;
    // Four uprights, four pixels wide. Each is 454 long if the crossings stay with it and 438 if
    // they go with the bars. 446 is the middle, and the tolerance admits both.
    EXPECT_NEAR(rest, 4 * 4 * 446, 200);
  }
}

TEST(LineChop, AStoutShapeIsNoLine) {
  OutlineTree tree = traced({{50, 50, 58, 110}, {50, 102, 95, 110}, {50, 50, 140, 58}, {130, 20, 140, 200}});
  tree.outline().set_shape(POLY_SHAPE::smooth);
  EXPECT_TRUE(Cut(tree, EAST).rules.empty());
}

TEST(LineChop, RaggedRulesKeepTheirSegmentsConsistent) {
  std::mt19937 random(7);
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  int rules = 0;
  for (int round = 0; round < 60; ++round) {
    Boxes ink = skewed_bar((below(30) - 15) / 10.0);
    for (int blot = below(120); blot > 0; --blot) {
      // The index stays below 600, so it picks a column of the bar and not an earlier blot. A
      // shift of six rows clears the five rows of the column, so a blot may become an outline of
      // its own.
      ink.push_back(ink[below(600)].moved({0, below(13) - 6}).grown(below(4), below(3) * below(5)));
    }
    const int direction = round % 2;
    OutlineTree tree = traced(facing(direction, ink));
    for (POLY_STEP* outline : tree.outlines()) rules += Cut(tree.pixels(), *outline, direction).rules.size();
  }
  // The check of the segments is inside Cut. This count makes sure that it had lines to work on.
  EXPECT_GE(rules, 50);
}

TEST(OutlineShapes, ABarNeedsTeethAllAlong) {
  const auto profile = [](const Boxes& ink) { return short_dash_profile_code(traced(ink).outline()); };
  Boxes comb{{50, 80, 170, 86}, {60, 56, 65, 80}};
  EXPECT_EQ(profile({{50, 50, 170, 61}}), DashProfile::wrong_height);
  EXPECT_EQ(profile({{50, 50, 170, 70}}), DashProfile::no_low_bar);
  EXPECT_EQ(profile({{50, 80, 170, 81}, comb[1].grown(0, 8)}), DashProfile::thin_bar);
  EXPECT_EQ(profile(comb), DashProfile::few_teeth);
  comb.insert(comb.end(), {{100, 60, 105, 80}, {140, 60, 145, 80}});
  EXPECT_EQ(profile(comb), DashProfile::toothed_bar);
}

}  // namespace
}  // namespace zelk::test
