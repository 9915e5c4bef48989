/*
 * Checks what regions carry along when they are merged or turned, how they judge their
 * justification, and how a baseline curve is evaluated. Regions are built directly from boxes,
 * lines and words, without an image. Several tests keep raw pointers or references to children and
 * lines, which also shows that these objects survive the operation and are not replaced by copies.
 */
#include "engine/geometry/region/region.h"

#include <gmock/gmock.h>

#include "engine/model/word/word_break.h"

namespace zelk {
namespace {

TEST(Region, MergeFollowsTheRegionWithMoreText) {
  POLY_REGN small(I2BOX(0, 0, 10, 10), REGN_TYPE::GRPH);
  POLY_REGN large(I2BOX(20, 0, 50, 30), REGN_TYPE::TEXT);
  large.text_tally = 5;
  large.tiny_outline_rate = 0.5;
  large.set_region_flag({REGN_FLAGS::inverse, REGN_FLAGS::vertical_text});
  const TEXT_LINE* line = large.textlines.emplace_back();
  const POLY_BASE* child = large.add_child(std::make_unique<POLY_REGN>(I2BOX(25, 5, 30, 10)));

  // The larger text tally decides the flags and the rate, although the other region is the one
  // that goes on. Of the two flags only inverse comes over. The child and the text line must point
  // back to their new owner.
  small.append_regn(large);
  EXPECT_EQ(small.region_flags, Flags<REGN_FLAGS>(REGN_FLAGS::inverse));
  EXPECT_EQ(small.tiny_outline_rate, 0.5);
  EXPECT_EQ(small.box, I2BOX(0, 0, 50, 30));
  EXPECT_EQ(child->parent, &small);
  EXPECT_EQ(line->region, &small);
}

TEST(Region, TurningAPageTurnsTheRulesOfNestedRegions) {
  POLY_REGN page(I2BOX(0, 0, 100, 50));
  POLY_REGN& block = *page.add_child(std::make_unique<POLY_REGN>(I2BOX(0, 0, 60, 30)));
  const RULE_LINE& rule = *block.lines.emplace_back(POLY_SHAPE::horizontal_line, F4COORD(10, 20), F4COORD(40, 20), 2);

  // A left turn maps (x, y) to (y, 100 - x), so (10, 20) becomes (20, 90) and (40, 20) becomes
  // (20, 60). The ends are then swapped, which keeps the upper one as the start.
  page.rotate_left({100, 50}, true);
  EXPECT_EQ(rule.shape, POLY_SHAPE::vertical_line);
  EXPECT_EQ(rule.start, F4COORD(20, 60));
  EXPECT_EQ(rule.end, F4COORD(20, 90));
  // The size passed is that of the page as it now lies, 50 by 100.
  page.rotate_right({50, 100}, true);
  EXPECT_EQ(rule.shape, POLY_SHAPE::horizontal_line);
  EXPECT_EQ(rule.start, F4COORD(10, 20));
}

TEST(Region, JustificationFollowsTheLineEnds) {
  using Ends = std::vector<std::pair<int, int>>;
  // Two lines are too few to decide. The justified paragraph may end in a short line, and in the
  // centred one left and right add up to 500 on each line.
  const std::pair<Ends, JUSTIFICATION> paragraphs[] = {
      {{{0, 500}, {0, 500}}, JUSTIFICATION::undecided},
      {{{0, 500}, {0, 470}, {0, 440}, {0, 485}, {0, 420}}, JUSTIFICATION::left},
      {{{0, 500}, {30, 500}, {60, 500}, {15, 500}, {80, 500}}, JUSTIFICATION::right},
      {{{0, 500}, {0, 500}, {0, 500}, {0, 500}, {0, 100}}, JUSTIFICATION::justified},
      {{{0, 500}, {30, 470}, {60, 440}, {15, 485}, {80, 420}}, JUSTIFICATION::centred},
  };
  for (const auto& [ends, expected] : paragraphs) {
    POLY_REGN region(I2BOX(0, 0, 500, 300));
    int top = 0;
    for (const auto& [left, right] : ends) {
      TEXT_LINE& line = *region.textlines.emplace_back();
      line.box = I2BOX(left, top, right, top + 30);
      line.xheight = 16;
      line.first_word = region.wordbrks.emplace_back();
      line.first_word->box = I2BOX(left, top, left + 100, top + 30);
      top += 40;
    }
    region.compute_justification();
    EXPECT_EQ(region.justification, expected);
  }
}

TEST(Curves, SplineIsSolvedForXAndGoesOnAlongItsTangents) {
  BSPLINE spline;
  spline.set_line(100, 10, 50);
  EXPECT_DOUBLE_EQ(spline.evaluate(50), 55);
  // The line climbs 10 over 100 from y 50, and x -100 lies before its start, where it goes on to
  // 40.
  EXPECT_DOUBLE_EQ(spline.evaluate(-100), 40);

  spline.count = 2;
  spline.segments[1] = {3, {F4COORD(100, 60), F4COORD(110, 60), F4COORD(130, 64), F4COORD(300, 81)}};
  const F4COORD on_curve = spline.segments[1].evaluate(0.5);
  // A segment is evaluated by curve parameter but the spline by x, so this checks the search for
  // the parameter.
  EXPECT_NEAR(spline.evaluate(on_curve.x), on_curve.y, 0.15);
  // The last two points rise 17 over 170. Going 100 past the end at (300, 81) therefore adds 10.
  EXPECT_NEAR(spline.evaluate(400), 91, 1e-4);
}

}  // namespace
}  // namespace zelk
