#include <gtest/gtest.h>

#include "engine/layout/axis.h"
#include "engine/layout/rules/page_lines/erase_searched_lines.h"
#include "engine/layout/rules/page_lines/mark_line_clumps.h"
#include "engine/layout/rules/shapes/page_line_hints.h"
#include "engine/model/clump/clump.h"
#include "host/services/settings.h"
#include "tests/support/outline_trees.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

void add_line(CPage& page, I2BOX ends, int width, bool vertical) {
  page.InsertLine(-1, {.x1 = ends.left,
                       .y1 = ends.top,
                       .x2 = ends.right,
                       .y2 = ends.bottom,
                       .width = width,
                       .flags = vertical ? LineFlag::vertical : LineFlag::horizontal});
}

// Which of the solid clumps remain beside a line from 300 to 700, at 500. All is mirrored for a vertical one.
std::vector<bool> survivors(const std::vector<I2BOX>& boxes, bool vertical, int width = 3) {
  CPage page;
  page.Attach(IMAGEINDEX::bilevel, std::make_shared<CImage>(ImageSize{1000, 1000}, Resolution{}, 1));
  add_line(page, along_line(I2BOX(300, 500, 700, 500), vertical), width, vertical);
  POLY_REGN block({0, 0, 1000, 1000});
  for (const I2BOX& box : boxes)
    block.clumps.emplace_back(block.add_child(rectangle_outline(along_line(box, vertical))));

  mark_clumps_by_lines(block, page);
  std::vector<bool> kept;
  for (const POLY_BASE& outline : block.children) kept.push_back(!outline.flag(POLY_FLAGS::rule_piece));
  EXPECT_EQ(block.clumps.size(), std::ranges::count(kept, true));
  return kept;
}

I2BOX dash(int left) { return {left, 499, left + 20, 502}; }

TEST(MarkLineClumps, RemovesChainOfDashesButNotFarOnesOrLetters) {
  const std::vector boxes{dash(160), dash(231), dash(301), dash(680), dash(750), dash(821), I2BOX(500, 480, 520, 515)};
  for (const bool vertical : {false, true}) {
    EXPECT_EQ(survivors(boxes, vertical), (std::vector{true, false, false, false, false, true, true}));
    EXPECT_EQ(survivors({dash(400)}, vertical, 6), std::vector{true});
  }
}

TEST(MarkLineClumps, RemovesTheSideOfALowBoxInOnePiece) {
  const I2BOX side(299, 499, 701, 502);
  const I2BOX longer(280, 499, 701, 502);
  EXPECT_EQ(survivors({side}, true), std::vector{false});
  EXPECT_EQ(survivors({longer}, true), std::vector{true});
  EXPECT_EQ(survivors({side}, false), std::vector{true});
}

TEST(MarkLineClumps, GivesStrokeBackToTheCharacterBesideIt) {
  const I2BOX character(400, 505, 420, 535);
  const I2BOX accent(398, 497, 420, 502);
  EXPECT_EQ(survivors({accent}, false), std::vector{false});
  EXPECT_EQ(survivors({accent, character}, false), (std::vector{true, true}));
}

TEST(MarkLineClumps, SparesStemBetweenTwoGapsOfVerticalLine) {
  const I2BOX character(450, 505, 480, 520);
  const I2BOX stem(450, 499, 480, 502);
  EXPECT_EQ(survivors({dash(400), stem, dash(520)}, true), (std::vector{false, false, false}));
  EXPECT_EQ(survivors({dash(400), stem, dash(520), character}, true), (std::vector{false, true, false, true}));
}

TEST(SearchedLines, ErasesFreeTicksOnly) {
  const I2BOX free_tick(200, 160, 203, 200), stem(400, 160, 403, 200), bowl(406, 175, 416, 190);
  const I2BOX floating(500, 100, 503, 140);
  PIXELS image = pixels_from_boxes(800, 300, {{100, 200, 700, 203}, free_tick, stem, bowl, floating});
  CPage page;
  add_line(page, {100, 201, 700, 201}, 3, false);
  CImage cleaned = *image.get_cimage();
  remove_searched_lines_from_image(page, *image.get_cimage(), cleaned);
  EXPECT_EQ(cleaned.GetPixel(201, 180), 0);
  EXPECT_EQ(cleaned.GetPixel(201, 201), 1);
  EXPECT_EQ(cleaned.GetPixel(401, 180), 1);
  EXPECT_EQ(cleaned.GetPixel(501, 120), 1);
}

TEST(PageLineHints, ColumnBarNeedsBothCaps) {
  const SettingsScope settings{{sts_DecompTableFlags, find_column_bars}};
  const auto bar = rectangle_outline({398, 102, 402, 198});
  CPage page;
  add_line(page, {400, 100, 400, 200}, 4, true);
  add_line(page, {100, 100, 700, 100}, 4, false);
  EXPECT_FALSE(is_table_column_bar(*bar, &page, {}));
  add_line(page, {100, 200, 402, 200}, 4, false);
  EXPECT_TRUE(is_table_column_bar(*bar, &page, {}));
}

}  // namespace
}  // namespace zelk::test
