/*
 * Draws small pages from boxes and checks which strokes under a text line are taken for
 * underlines, which stay as parts of letters, and how rules are given back to the text or marked
 * on the clumps above them. TextPage traces the pixels into outlines and puts one clump for each
 * into a single line with its baseline at 100. remove_underlines and recheck_lines then change the
 * clumps, the set-aside list and the region's rules, and the tests compare these three. Pixels and
 * outlines have to agree unless a test makes them differ on purpose.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "engine/layout/words/underlines/rule_recheck.h"
#include "engine/layout/words/underlines/stroke_profiles.h"
#include "engine/layout/words/underlines/underline_marks.h"
#include "engine/layout/words/underlines/underline_removal.h"
#include "tests/support/blocking_lines.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {
namespace {

using Boxes = std::vector<I2BOX>;

constexpr int baseline = 100;

// A text region of one line with a clump for each outline.
struct TextPage {
  explicit TextPage(const Boxes& ink) : tree(pixels_from_boxes(600, 200, ink)), region(tree.page()) {
    region.type = REGN_TYPE::TEXT;
    ensure_bk_regn(region).typical_height = 20;
    line = bk_line(*region.textlines.push_back(make_text_line(&region)));
    // Marks on the page count as part of this line between 60 and 125; the rule recheck below
    // depends on the upper edge.
    line->line->box = {20, 60, 580, 125};
    for (POLY_STEP* outline : tree.outlines()) line->add_clump(std::make_unique<CLUMP>(outline));
    line->bottom_offset = baseline;
    regions.push_back(&region);
  }

  // Declared before region, since members are initialised in this order and region refers into the
  // tree.
  OutlineTree tree;
  POLY_REGN& region;
  BK_LINE* line = nullptr;
  POLY_BASE_ILIST regions;
};

// Keeps the order of the list, so expected boxes have to be given in that order too.
Boxes boxes_of(const CLUMP_LIST& clumps) {
  Boxes boxes;
  for (const CLUMP& clump : clumps) boxes.push_back(clump.box);
  return boxes;
}

TEST(Underlines, AreCutOffDescendersWhichKeepTheirHoles) {
  const I2BOX underline(50, 104, 250, 107);
  // The underline joins all the ink into one piece. The last four boxes form a p whose bowl
  // encloses a hole from 155 to 166 across and from 82 to 94 down.
  TextPage page(
      {underline, {80, 78, 85, 115}, {150, 78, 155, 115}, {150, 78, 170, 82}, {166, 78, 170, 98}, {150, 94, 170, 98}});
  remove_underlines(page.tree.pixels(), nullptr, page.regions, {});

  // Both stems still reach 115, below the underline's lower edge at 107: the cut takes out the bar
  // and leaves the ink that crosses it.
  EXPECT_EQ(boxes_of(page.line->clumps), (Boxes{{80, 78, 85, 115}, {150, 78, 170, 115}}));
  // The hole of the bowl has to survive the cut.
  EXPECT_EQ(page.line->clumps.back()->holiness_metric(), 1);
  EXPECT_EQ(boxes_of(page.line->aside_flat), Boxes{underline});
  ASSERT_EQ(page.region.lines.size(), 1);
  EXPECT_EQ(page.region.lines.front()->shape, POLY_SHAPE::underline);
  EXPECT_NEAR(page.region.lines.front()->width, 3, 0.3);
}

// At low resolution its upper edge seems to go on inside the bowl.
TEST(Underlines, OfOneWordAreCutOffAGThatTheyRunInto) {
  constexpr std::string_view lower_half_of_g = R"(
..#####...........
..###############.
..################
...#################
...#####....#.######
...##...........####
..###...........####
######..##......#####
######..####...######
######....###########
#######...##########.
..#################..
...##############....
.....##########......
)";
  Boxes ink{{50, 104, 165, 107}, {165, 79, 182, 83}, {165, 83, 170, 96}, {177, 83, 181, 92}, {167, 91, 179, 94}};
  // The drawing opens with a line break, which moves on to row 96 before the first sign is read;
  // there it meets the upper half of the letter, drawn with boxes.
  I2COORD pixel(163, 95);
  for (const char sign : lower_half_of_g) {
    if (sign == '#') ink.emplace_back(pixel, pixel + I2COORD(1, 1));
    pixel = sign == '\n' ? I2COORD(163, pixel.y + 1) : pixel + I2COORD(1, 0);
  }
  TextPage page(ink);
  remove_underlines(page.tree.pixels(), nullptr, page.regions, {});
  EXPECT_EQ(page.region.lines.size(), 1);
  ASSERT_EQ(page.line->clumps.size(), 1);
  // The g begins at column 163, so no more than three columns of the underline may be left on it.
  EXPECT_GE(page.line->clumps.front()->box.left, 160);
}

TEST(Underlines, AStrokeAboveTheBaselineStays) {
  // The stroke lies 9 to 12 pixels above the baseline and crosses the stem, so the two are one
  // clump, which must come back whole.
  TextPage page({{50, 88, 250, 91}, {80, 78, 85, 110}});
  remove_underlines(page.tree.pixels(), nullptr, page.regions, {});
  EXPECT_EQ(page.line->clumps.size(), 1);
  EXPECT_TRUE(page.region.lines.empty());
}

TEST(Underlines, TheFreeTailOfAQIsNone) {
  const I2BOX bowl(50, 70, 78, 101);
  // The three steps touch and make one outline that slopes down from 103 to 109. It begins 6
  // pixels inside the bowl's left edge and runs 4 past the right one.
  const Boxes tail{{56, 103, 64, 105}, {62, 105, 72, 107}, {70, 107, 82, 109}};
  TextPage page({bowl, tail[0], tail[1], tail[2]});
  remove_underlines(page.tree.pixels(), nullptr, page.regions, {});
  EXPECT_EQ(boxes_of(page.line->clumps), (Boxes{bowl, {56, 103, 82, 109}}));

  // Slopes like the tail but reaches from 48 to 79 and so passes under the whole bowl, from 50 to
  // 78. The other case spans the same columns as the tail but is flat. Both count as underlines.
  const Boxes drawn_by_pen{bowl, {48, 103, 60, 105}, {58, 105, 70, 107}, {68, 107, 79, 109}};
  for (const Boxes& ink : {Boxes{bowl, {56, 103, 82, 106}}, drawn_by_pen}) {
    TextPage underlined(ink);
    remove_underlines(underlined.tree.pixels(), nullptr, underlined.regions, {});
    EXPECT_EQ(boxes_of(underlined.line->clumps), Boxes{bowl});
  }
}

TEST(Underlines, HangingMarksAreSetAsideUnlessACharacterReachesThem) {
  // The tail and the stray mark have the same size and height; they differ in that the tail hangs
  // one pixel below a letter.
  const I2BOX letter(50, 80, 62, 106), tail(54, 107, 58, 111), stray(150, 107, 154, 111), bar(200, 104, 260, 107);
  for (const bool arabic : {false, true}) {
    TextPage page({letter, tail, stray, bar});
    remove_underlines(page.tree.pixels(), nullptr, page.regions, arabic ? ParseFlags(ParseFlag::arabic) : ParseFlags());
    EXPECT_EQ(boxes_of(page.line->clumps), (Boxes{letter, tail}));
    EXPECT_EQ(boxes_of(page.line->aside_flat), (Boxes{stray, bar}));
    EXPECT_EQ(page.region.removed_underline_pieces.total, 2);
    // The flag does not change which pieces are set aside, but a rule is recorded only when it is
    // given.
    EXPECT_EQ(page.region.lines.size(), arabic ? 1 : 0);
  }
}

// As that of a 2 whose hairline is lost. The second bar lies under a whole letter.
TEST(Underlines, TheFootOfABrokenLetterStays) {
  // The hook ends at 94, short of the baseline, so the foot below it completes a letter. The other
  // letter reaches the baseline at 100 by itself, which makes the bar under it an underline.
  const I2BOX hook(58, 76, 66, 94), foot(50, 99, 65, 102), letter(100, 80, 114, 100), bar(100, 101, 115, 104);
  TextPage page({hook, foot, letter, bar});
  remove_underlines(page.tree.pixels(), nullptr, page.regions, {});
  EXPECT_EQ(boxes_of(page.line->aside_flat), Boxes{bar});
}

TEST(StrokeProfiles, FindDoubleBarsAndRunTogetherDots) {
  // The page lives until the end of the expression, so the lambda returns the answer and not the
  // clump.
  const auto double_bar = [](const Boxes& ink) { return has_double_bar(*TextPage(ink).line->clumps.front()); };
  EXPECT_TRUE(double_bar({{50, 90, 150, 94}, {50, 104, 150, 107}, {60, 80, 64, 107}}));
  EXPECT_FALSE(double_bar({{50, 90, 150, 94}, {60, 80, 64, 107}}));
  const auto pinched = [](const Boxes& ink) { return is_pinched_stroke(TextPage(ink).tree.outline(), 24); };
  // Two dots 6 pixels high are joined by a neck 2 high; the solid bar below has the same extent
  // without the neck.
  EXPECT_TRUE(pinched({{50, 104, 56, 110}, {56, 106, 59, 108}, {59, 104, 65, 110}}));
  EXPECT_FALSE(pinched({{50, 104, 65, 110}}));
}

// Turns the line's first clump into an upright rule along the middle of its box. The clump leaves
// the line, as the recheck must find its ink only among the rule's members.
RULE_LINE& make_rule_of_first_clump(TextPage& page) {
  const std::unique_ptr<CLUMP> clump = page.line->clumps.pop_front();
  const I2BOX& box = clump->box;
  RULE_LINE& rule = *page.region.lines.emplace_back(POLY_SHAPE::vertical_rule, F4COORD(box.centre_x(), box.top),
                                                    F4COORD(box.centre_x(), box.bottom), 4.0f);
  rule.box = box;
  rule.members.push_back(clump->first_outline());
  return rule;
}

TEST(RuleRecheck, ReturnsAnUprightRuleOnlyIfItFitsTheLine) {
  // The line's box begins at 60: a stroke from 62 fits inside, while one from 40 sticks out by 20
  // and stays a rule.
  for (const auto& [top, returned] : {std::pair(62, true), {40, false}}) {
    TextPage page({{50, top, 54, 100}});
    make_rule_of_first_clump(page);
    recheck_lines(page.tree.pixels(), nullptr, page.tree.list(), page.regions, {});
    EXPECT_EQ(page.region.lines.empty(), returned);
    EXPECT_EQ(page.line->clumps.size(), returned ? 1 : 0);
  }
}

TEST(RuleRecheck, RetracesALetterThatLostItsStem) {
  const I2BOX stem(50, 62, 54, 96), foot(51, 97, 75, 100), tip(71, 90, 75, 100);
  TextPage page({stem, foot, tip});
  // The outlines leave row 96 empty between stem and foot, but in these pixels the stem runs from
  // 60 to 98 and meets the foot. Only tracing the pixels again can give one whole letter.
  page.tree.pixels() = pixels_from_boxes(600, 200, {stem.grown(0, 2), foot, tip});
  make_rule_of_first_clump(page).box = stem.grown(0, 2);
  recheck_lines(page.tree.pixels(), nullptr, page.tree.list(), page.regions, {});
  EXPECT_EQ(boxes_of(page.line->clumps), (Boxes{{50, 60, 75, 100}}));
  // The new outline replaces that of the foot and does not stand beside it.
  EXPECT_EQ(page.region.children.size(), 1);
}

TEST(UnderlineMarks, GoToTheClumpsAboveARuleAndAnIdleRuleBecomesPlain) {
  POLY_REGN page(I2BOX(0, 0, 600, 300));
  POLY_REGN& region = *page.add_child(std::make_unique<POLY_REGN>(I2BOX(20, 20, 500, 250), REGN_TYPE::TEXT));
  BK_LINE& line = add_line(region, letter_boxes(50, baseline, 5));
  region.clumps.splice_back(line.clumps);
  for (CLUMP& clump : region.clumps) clump.sublines = Sublines::from_heights(baseline, 20, 28, 8);
  line.line->first_clump = region.clumps.front();
  line.line->end_clump = region.clumps.back();
  // The rules belong to the page, the parent of the text region, so the marks must be found from
  // there.
  const RULE_LINE* near = page.lines.emplace_back(POLY_SHAPE::underline, F4COORD(64, 104), F4COORD(96, 104), 2.5f);
  const RULE_LINE* far = page.lines.emplace_back(POLY_SHAPE::underline, F4COORD(50, 112), F4COORD(110, 112), 2.5f);
  POLY_BASE_ILIST regions;
  regions.push_back(&region);
  set_underline_flags(regions);

  std::vector<int> thicknesses;
  for (const CLUMP& clump : region.clumps) thicknesses.push_back(clump.underline_thickness);
  // The near rule runs from 64 to 96 and marks the second and third letters; its width of 2.5 is
  // stored as 2.
  EXPECT_EQ(thicknesses, (std::vector{0, 2, 2, 0, 0}));
  // The rule at 104 less the baseline at 100.
  EXPECT_EQ(region.clumps.front()->next()->underline_offset, 4);
  EXPECT_EQ(near->shape, POLY_SHAPE::underline);
  // Lying 12 below the baseline, this rule marks no clump and loses its underline shape.
  EXPECT_EQ(far->shape, POLY_SHAPE::horizontal_line);
}

}  // namespace
}  // namespace zelk::test
