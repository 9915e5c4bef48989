/*
 * Checks the steps around the cutting of lines, each on a few hand-made outlines. They nest loose
 * pieces, split an outline, judge whether a cut is acceptable, join or delete the scraps at line
 * ends and corners, and clean up the tree afterwards. Lists own their outlines and pass them on by
 * move, while a rule line only points to its members. Most of the tests therefore check both the
 * result and where the pieces have gone.
 */
#include <gtest/gtest.h>

#include "engine/layout/outlines/outline_nesting.h"
#include "engine/layout/rules/shapes/line_end_pieces.h"
#include "engine/layout/rules/shapes/removal_acceptance.h"
#include "engine/layout/rules/shapes/reparent_children.h"
#include "engine/layout/rules/tables/box_cells.h"
#include "engine/layout/rules/tables/outline_splitting.h"
#include "tests/support/outline_trees.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

// Moves a whole tree into one flat list and leaves the source empty. Children go first, so a hole
// precedes the outline around it. The parent is cleared because the nesting has to be found anew
// from the shapes alone.
void flatten(POLY_BASE_LIST& from, POLY_BASE_LIST& to) {
  while (std::unique_ptr<POLY_BASE> outline = from.pop_front()) {
    flatten(outline->children, to);
    outline->set_parent(nullptr);
    to.push_back(std::move(outline));
  }
}

TEST(OutlineNesting, RebuildsRingsWithinRings) {
  OutlineTree tree({"#########", "#.......#", "#.#####.#", "#.#...#.#", "#.#####.#", "#.......#", "#########"}, 3);
  POLY_BASE_LIST pieces;
  flatten(tree.page().children, pieces);
  nest_outline_pieces(1, pieces);
  std::vector<int> widths;
  // The walk stops at the first level that does not hold exactly one outline. A ring put beside
  // another instead of inside it therefore shortens the list. The widths are 9, 7, 5 and 3 cells
  // of three pixels.
  for (const POLY_BASE_LIST* level = &pieces; level->has_one_member(); level = &level->front()->children) {
    widths.push_back(level->front()->box.width());
  }
  EXPECT_EQ(widths, (std::vector{27, 21, 15, 9}));
}

TEST(OutlineNesting, MidPointLiesInAnArm) {
  EXPECT_EQ(outline_mid_point(*rectangle_outline({10, 10, 20, 30})), I2COORD(15, 20));
  // The middle of the cup's box, (10, 8), lies in the white opening, so the plain centre would be
  // wrong here.
  OutlineTree cup({"#...#", "#...#", "#...#", "#####"}, 4);
  EXPECT_EQ(cup.outline().winding_number(outline_mid_point(cup.outline())), -1);
}

TEST(OutlineSplitting, SlantedCutKeepsAllInk) {
  const auto block = rectangle_outline({100, 50, 300, 150});
  for (const bool horizontal : {true, false}) {
    const auto parts = split_outline_by_line(*block, horizontal, {110, 130});
    ASSERT_TRUE(parts[0].has_one_member() && parts[1].has_one_member());
    EXPECT_EQ(parts[0].front()->area + parts[1].front()->area, block->area);
    // The cut runs from 110 at one end to 130 at the other. Lying flat, it leaves 60 to 80 rows
    // above it, 70 on average over 200 columns. Upright, it leaves 10 to 30 columns, 20 on average
    // over 100 rows.
    EXPECT_NEAR(parts[0].front()->area, horizontal ? 200 * 70 : 100 * 20, 200);
  }
}

// The text of a cell that a piece covers would be lost.
TEST(RemovalAcceptance, NoPieceMayCoverTheCellsOfATable) {
  const std::vector<I2BOX> sides{{0, 0, 200, 4}, {0, 196, 200, 200}, {0, 4, 4, 196}, {196, 4, 200, 196}};
  for (const bool covers_cell : {false, true}) {
    OutlineTree frame(pixels_from_boxes(200, 200, sides));
    CutPieces cut;
    cut.used_holes.push_back(frame.outline().children.pop_front());
    for (const I2BOX& side : sides) cut.strokes.push_back(rectangle_outline(side));
    // The top side is replaced by a piece of 100 rows, which covers the upper half of the hole.
    if (covers_cell) {
      cut.strokes.pop_front();
      cut.remains.push_back(rectangle_outline({0, 0, 200, 100}));
    }
    EXPECT_EQ(line_removal_failed(frame.outline(), cut, {}), covers_cell);
  }
}

// Cut off, it would be lost.
TEST(RemovalAcceptance, ADashThatTouchesAFigureIsNoLine) {
  // The figure is 36 rows high. A dash at row 18 starts at half its height and is refused as a
  // line, while those at 26 and 32 lie low enough for an underline.
  for (const int dash_top : {18, 26, 32}) {
    const I2BOX dash(0, dash_top, 44, dash_top + 4);
    const I2BOX figure(44, 0, 60, 36);
    OutlineTree both(pixels_from_boxes(60, 36, {dash, figure}));
    CutPieces cut;
    cut.strokes.push_back(rectangle_outline(dash));
    cut.remains.push_back(rectangle_outline(figure));
    EXPECT_EQ(line_removal_failed(both.outline(), cut, {}), dash_top == 18) << "an underline is cut off";
  }
}

// A rule above a number rises above the characters beside it.
TEST(RemovalAcceptance, TheJoinedBarsOfCapitalsAreNoLine) {
  const I2BOX bar(20, 4, 80, 8);
  const std::vector<I2BOX> stems{{33, 8, 38, 40}, {63, 8, 68, 40}};
  for (const int top_of_next : {4, 12}) {
    // The neighbour is four white columns away and stays an outline of its own. With its top at
    // row 4 it is level with the bar, as capitals are. At row 12 the bar rises eight rows above
    // it.
    std::vector<I2BOX> ink{{0, top_of_next, 16, 40}, bar};
    ink.insert(ink.end(), stems.begin(), stems.end());
    OutlineTree word(pixels_from_boxes(90, 44, ink));
    CutPieces cut;
    cut.strokes.push_back(rectangle_outline(bar));
    for (const I2BOX& stem : stems) cut.remains.push_back(rectangle_outline(stem));
    EXPECT_EQ(line_removal_failed(word.outline(1), cut, {}), top_of_next == bar.top);
  }
}

// Heavy letters touch with their feet. An underline that runs through them is whole in at least one row.
TEST(RemovalAcceptance, ARowOfSerifsIsNoUnderline) {
  const std::vector<I2BOX> stems{{4, 0, 10, 24}, {34, 0, 40, 24}, {80, 0, 86, 24}};
  const std::vector<I2BOX> feet{{0, 24, 14, 28}, {30, 24, 44, 28}, {76, 24, 90, 28}};
  // The row of feet spans columns 0 to 90. The first joint reaches from 3 to 87, so no row is
  // whole. The second fills two rows from end to end, the third all six.
  const std::pair<I2BOX, bool> joints[] = {{{3, 28, 87, 30}, true}, {{0, 28, 90, 30}, false}, {{0, 24, 90, 30}, false}};
  for (const auto& [joint, are_serifs] : joints) {
    std::vector<I2BOX> row = feet;
    row.push_back(joint);
    std::vector<I2BOX> ink = stems;
    ink.insert(ink.end(), row.begin(), row.end());
    OutlineTree word(pixels_from_boxes(90, 30, ink));
    OutlineTree rule(pixels_from_boxes(90, 30, row));
    CutPieces cut;
    cut.strokes.push_back(rule.page().children.pop_front());
    for (const I2BOX& stem : stems) cut.remains.push_back(rectangle_outline(stem));
    EXPECT_EQ(line_removal_failed(word.outline(), cut, {}), are_serifs);
  }
}

TEST(LineEndPieces, LengthenLineOnlyWhenAttached) {
  POLY_REGN page({0, 0, 500, 100});
  RULE_LINE_LIST rules;
  RULE_LINE& rule = *rules.emplace_back(POLY_SHAPE::horizontal_line, F4COORD(100, 50), F4COORD(300, 50), 2.0f);
  rule.members.push_back(page.add_child(rectangle_outline({100, 49, 300, 51})));
  POLY_BASE_LIST pieces;
  // The pieces end at 101, 170, 319 and 340. The second lies wholly within the line. The last does
  // not touch the line, whose end is 300, but it begins one pixel after the third, so the line can
  // grow to 340 through both.
  for (const int left : {81, 150, 299, 320}) pieces.push_back(rectangle_outline({left, 50, left + 20, 51}));

  std::vector<EndPiece> taken = take_end_pieces(pieces, rules);
  // Taking the pieces leaves the line as it is. Its ends move when they are attached, and then the
  // page owns its first child and the three pieces.
  EXPECT_EQ(pieces.size(), 1);
  EXPECT_EQ(rule.end.x, 300);
  attach_end_pieces_to_rule_lines(std::move(taken));
  EXPECT_EQ(rule.start.x, 81);
  EXPECT_EQ(rule.end.x, 340);
  EXPECT_EQ(page.children.size(), 4);
}

TEST(LineEndPieces, BurrsOnALineAreDeletedButNoLetterBesideIt) {
  RULE_LINE_LIST rules;
  rules.emplace_back(POLY_SHAPE::vertical_line, F4COORD(200, 100), F4COORD(200, 900), 6.0f);
  POLY_BASE_LIST pieces;
  // The line covers x from 197 to 203. The first piece sticks out one pixel on either side and the
  // second lies against the left edge. The third begins at the right edge and is five pixels wide,
  // enough for a letter.
  for (const I2BOX& piece : {I2BOX(196, 300, 204, 304), I2BOX(196, 400, 197, 404), I2BOX(203, 500, 208, 505)}) {
    pieces.push_back(rectangle_outline(piece));
  }
  delete_line_end_debris(pieces, rules);
  ASSERT_EQ(pieces.size(), 1);
  EXPECT_EQ(pieces.front()->box.top, 500);
}

TEST(LineEndPieces, RoundCornersAreDeletedButNoLetterThatTouchesTheLine) {
  // The corner ends where the line below it begins, and so does the "r".
  constexpr int radius = 60;
  constexpr int width = 6;
  InkRows corner(radius, std::string(radius, '.'));
  InkRows letter(radius, std::string(width, '#') + std::string(radius / 2, '.'));
  for (int y = 0; y < radius; ++y) {
    for (int x = 0; x < radius; ++x) {
      // The centre is the lower right corner of the picture, so the arc runs from the bottom left
      // to the top right. Like the stem of the letter, it meets the line within its six columns,
      // and only the shape tells them apart.
      const double distance = std::hypot(radius - x, radius - y);
      if (distance <= radius && distance >= radius - width) corner[y][x] = '#';
    }
    if (y < width) letter[y].assign(letter[y].size(), '#');
  }
  RULE_LINE_LIST rules;
  POLY_BASE_LIST pieces;
  for (const InkRows& shape : {corner, letter}) {
    const int left = 200 * pieces.size() + 100;
    pieces.push_back(trace_shape(shape, {left, 100}));
    RULE_LINE& rule =
        *rules.emplace_back(POLY_SHAPE::vertical_line, F4COORD(left + 3, 160), F4COORD(left + 3, 900), 6.0f);
    rule.box = {left, 160, left + 6, 900};
  }
  delete_round_corners(pieces, rules);
  ASSERT_EQ(pieces.size(), 1);
  EXPECT_EQ(pieces.front()->box.left, 300);
}

TEST(CornerPieces, GoWhereTheyJoinTwoSides) {
  RULE_LINE_LIST rules;
  rules.emplace_back(POLY_SHAPE::horizontal_border, F4COORD(120, 101), F4COORD(400, 101), 2.0f);
  rules.emplace_back(POLY_SHAPE::vertical_border, F4COORD(101, 120), F4COORD(101, 300), 2.0f);
  POLY_BASE_LIST pieces;
  // The first square touches the start of both borders. The second touches only the right end of
  // the horizontal one. Both carry the same flag, so the joints alone decide.
  for (const int left : {100, 400}) {
    pieces.push_back(rectangle_outline({left, 100, left + 20, 120}))->set_flag(POLY_FLAGS::square_piece);
  }
  EXPECT_EQ(delete_corner_pieces(pieces, rules), 1);
  EXPECT_EQ(pieces.front()->box.left, 400);
}

TEST(ReparentLineChildren, DissolvesRingOfCellAndForgetsLostMembers) {
  POLY_REGN page({0, 0, 500, 500});
  POLY_REGN& cell = *page.add_child(std::make_unique<POLY_REGN>(I2BOX(100, 100, 300, 200), REGN_TYPE::CELL));
  cell.unit_width = 2;
  POLY_STEP& ring = *cell.add_child(rectangle_outline({101, 101, 299, 199}));
  ring.set_color(7);
  const POLY_STEP* letter = ring.add_child(rectangle_outline({120, 120, 130, 140}));
  POLY_STEP& seam = *page.add_child(rectangle_outline({0, 400, 300, 402}));
  seam.set_flags({POLY_FLAGS::rule_piece, POLY_FLAGS::colorless});
  page.lines.emplace_back()->members.push_back(&seam);

  // The ring and the seam may be gone after this call, so the references to them are not used
  // again. The letter has to survive with its address unchanged, and the line must drop its
  // pointer to the seam.
  reparent_line_children(page.children);
  EXPECT_EQ(letter->parent, &cell);
  EXPECT_EQ(cell.color(), 7);
  EXPECT_TRUE(page.lines.front()->members.empty());
}

}  // namespace
}  // namespace zelk::test
