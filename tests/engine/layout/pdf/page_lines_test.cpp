// Merging, doubling and snapping of page lines.
#include "engine/layout/pdf/page_lines.h"

#include <gtest/gtest.h>

#include "engine/geometry/region/trace_page.h"
#include "engine/layout/pdf/lines/tree_rules.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/image/pixels.h"
#include "host/page/page_lines.h"

namespace zelk::test {
namespace {

// A slanted stroke gets the vertical flag too, since the test is just y1 == y2; a caller that
// wants one has to clear the flags.
RLINE stroke(int x1, int y1, int x2, int y2, int width = 2, Colour colour = black_colour) {
  return {x1,
          y1,
          x2,
          y2,
          width,
          LineStyle::single,
          colour,
          LineKind::plain,
          y1 == y2 ? LineFlag::horizontal : LineFlag::vertical};
}

// Runs the step on a fresh page and returns a copy of its lines in the page's order, so
// comparisons depend on order as well as content.
template <class Step>
std::vector<RLINE> lines_after(const std::vector<RLINE>& lines, Step step) {
  CPage page;
  replace_page_lines(page, lines);
  step(page);
  return {page.lines().begin(), page.lines().end()};
}

TEST(PageLines, PiecesThatNearlyMeetAreMerged) {
  // Gaps of 4 and 5 close although the pieces come out of order, and strokes 4 apart sideways join
  // across 15 but not across 16, keeping the first one's x. Overlapping pieces stay separate,
  // while an exact duplicate goes.
  const struct {
    std::vector<RLINE> before, after;
  } cases[] = {
      {{stroke(205, 9, 300, 9), stroke(0, 9, 100, 9), stroke(104, 9, 200, 9)}, {stroke(0, 9, 300, 9)}},
      {{stroke(0, 9, 100, 9), stroke(50, 9, 200, 9)}, {stroke(0, 9, 100, 9), stroke(50, 9, 200, 9)}},
      {{stroke(9, 0, 9, 100), stroke(13, 115, 13, 200)}, {stroke(9, 0, 9, 200)}},
      {{stroke(9, 0, 9, 100), stroke(13, 116, 13, 200)}, {stroke(9, 0, 9, 100), stroke(13, 116, 13, 200)}},
      {{stroke(0, 9, 100, 9), stroke(0, 9, 100, 9)}, {stroke(0, 9, 100, 9)}},
  };
  for (const auto& [before, after] : cases) {
    // A failure is labelled with the second stroke's x1, so a case needs at least two strokes.
    EXPECT_EQ(lines_after(before, [](CPage& page) { merge_page_lines(page, 300); }), after) << before[1].x1;
  }
}

TEST(PageLines, TwoCloseStrokesAreOneDoubleLineAndOthersStay) {
  RLINE slanted = stroke(0, 0, 50, 50);
  slanted.flags = {};
  // Strokes at 100 and 105 become one at 102, half way rounded down; its width of 7 is the
  // distance of 5 plus a stroke's 2.
  RLINE doubled = stroke(0, 102, 500, 102, 7);
  doubled.style = LineStyle::doubled;
  EXPECT_EQ(lines_after({slanted, stroke(7, 0, 7, 90), stroke(0, 100, 500, 100), stroke(0, 105, 500, 105),
                         stroke(0, 20, 500, 20)},
                        join_double_page_lines),
            (std::vector{stroke(0, 20, 500, 20), doubled, stroke(7, 0, 7, 90), slanted}));
}

TEST(PageLines, EndsSnapOnlyToTheirOwnColour) {
  POLY_BASE_LIST tree;
  make_master_outline(900, 900, tree)
      ->add_child(std::make_unique<POLY_REGN>(I2BOX(402, 49, 480, 80), REGN_TYPE::BOXR))
      ->set_color(0);
  const auto snap = [&](CPage& page) { snap_page_line_ends(PIXELS(1, 1, 8), page, tree); };
  const RLINE crossing = stroke(97, 0, 97, 200, 4);
  // The left end goes from 100 to 96, at the stroke around x = 97, and the right one from 400 to
  // the region's far side, 480.
  EXPECT_EQ(lines_after({stroke(100, 50, 400, 50), crossing}, snap)[0], stroke(96, 50, 480, 50));
  const RLINE white = stroke(100, 50, 400, 50, 2, white_colour);
  EXPECT_EQ(lines_after({white, crossing}, snap)[0], white);
}

TEST(PageLines, ALineAlongATextZoneIsAnUnderline) {
  POLY_BASE_LIST tree;
  POLY_REGN& root = *make_master_outline(900, 900, tree);
  const RULE_LINE& within =
      *root.lines.emplace_back(POLY_SHAPE::horizontal_line, F4COORD(95, 150), F4COORD(400, 150), 2.0f);
  const RULE_LINE& beyond =
      *root.lines.emplace_back(POLY_SHAPE::horizontal_line, F4COORD(95, 170), F4COORD(800, 170), 2.0f);
  CPage page;
  // The zone spans x 100 to 500: a line that starts 5 before it still counts as within, one that
  // runs on to 800 does not.
  page.InsertOCRZone(-1, CZone(ZONETYPE::text, {100, 100, 500, 200}));
  mark_text_span_rule_lines(page, tree);
  EXPECT_EQ(within.shape, POLY_SHAPE::underline);
  EXPECT_EQ(beyond.shape, POLY_SHAPE::horizontal_line);
}

}  // namespace
}  // namespace zelk::test
