/*
 * Searches the surroundings of clumps and checks which are voted text, which line band they get,
 * and which are taken away as dotted or dashed rules. The pages are mostly rows of plain boxes
 * drawn with repeat_box(), so spacing and size decide rather than letter shapes. block.search()
 * changes the block in place: clumps may disappear from block.clumps and come back as members of a
 * rule in block.lines(). Where the reading of a clump matters, read_all_as() has to be called
 * before the search.
 */
#include <gtest/gtest.h>

#include "engine/layout/clumplines/neighbourhood/text_bands.h"
#include "tests/engine/layout/clumplines/searched_block.h"
#include "tests/support/outlines.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

TEST(NeighbourhoodSearch, LettersOfAParagraphAreVotedText) {
  SearchedBlock block(bilevel_pixels(render_page(sample_text, {.width = 1800})));
  const int count = block.clumps.size();
  EXPECT_FALSE(block.search());
  EXPECT_EQ(block.clumps.size(), count);
  EXPECT_TRUE(block.lines().empty());

  int letters = 0, voted = 0, between_lines = 0, sized = 0;
  for (const CLUMP& clump : block.clumps) {
    EXPECT_EQ(clump.sublines, Sublines{});
    // Dots, commas and other low marks would blur the shares measured below, so only shapes of at
    // least 18 pixels are counted.
    if (clump.box.height() < 18) continue;
    ++letters;
    voted += clump.line_vote > 0;
    between_lines += clump.flags.has_all({CLUMP_FLAGS::line_above, CLUMP_FLAGS::line_below});
    sized += clump.band_quarter >= 5 && clump.band_quarter <= 8;
  }
  EXPECT_GT(voted, 0.98 * letters);
  EXPECT_GT(sized, 0.95 * letters);
  EXPECT_GT(between_lines, 0.3 * letters);
}

TEST(NeighbourhoodSearch, PunctuationGetsTheBandOfItsLineAndSpecksNone) {
  // The first two marks are a full stop and a dash within the middle line. The last two are specks
  // far from the text.
  std::vector<I2BOX> inked{{272, 118, 276, 122}, {440, 110, 450, 113}, {500, 500, 502, 502}, {700, 300, 704, 304}};
  for (int top : {50, 100, 150}) {
    for (int left : {110, 290, 455}) repeat_box(inked, {left, top, left + 16, top + 22}, {20, 0}, 7 + (left == 110));
  }
  SearchedBlock block(inked);
  block.search();
  for (I2COORD mark : {I2COORD{274, 120}, I2COORD{445, 111}}) {
    // The marks are only 4 and 3 high but must take the band of their line, 100 to 122, instead of
    // their own edges.
    EXPECT_NEAR(block.clump_at(mark)->band_top, 100, 2);
    EXPECT_NEAR(block.clump_at(mark)->band_bottom, 122, 3);
  }
  for (I2COORD speck : {I2COORD{501, 501}, I2COORD{702, 302}}) {
    EXPECT_FALSE(has_band(*block.clump_at(speck)));
    EXPECT_EQ(block.clump_at(speck)->line_vote, -1);
  }
}

TEST(NeighbourhoodSearch, TallShapeIsTextOnlyAtTheHeadOfItsLines) {
  for (const bool text_on_left : {false, true}) {
    // The shape is 130 high and stands beside three lines of 22. With text on its right only it is
    // a large initial; with text on both sides it merely interrupts the lines.
    std::vector<I2BOX> inked{{400, 100, 480, 230}};
    for (int top : {112, 154, 196}) {
      repeat_box(inked, {490, top, 506, top + 22}, {20, 0}, 15);
      if (text_on_left) repeat_box(inked, {374, top, 390, top + 22}, {-20, 0}, 15);
    }
    SearchedBlock block(inked);
    block.search();
    EXPECT_EQ(block.clump_at({440, 150})->line_vote > 0, !text_on_left);
  }
}

TEST(NeighbourhoodSearch, BothFiguresOfALargeNumberBesideSmallPrintAreText) {
  // Only the second figure has the small print next to it. The first has to be recognised through
  // its tall neighbour.
  std::vector<I2BOX> inked{{100, 100, 240, 330}, {260, 100, 400, 330}};
  repeat_box(inked, {100, 60, 116, 82}, {20, 0}, 8);  // the month
  for (int top = 90; top < 330; top += 32) repeat_box(inked, {480, top, 496, top + 22}, {20, 0}, 20);
  SearchedBlock block(inked);
  block.search();
  for (const int x : {170, 330}) EXPECT_GT(block.clump_at({x, 200})->line_vote, 0) << x;
}

TEST(NeighbourhoodSearch, KeepsEveryOutlineOfNoiseEvenOutsideTheArea) {
  for (const ParseFlags flags : {ParseFlags{}, asian_parse, ParseFlags{ParseFlag::arabic}}) {
    // The areas are the whole image, a small part of it and an empty one.
    for (const I2BOX area : {I2BOX{0, 0, 300, 300}, I2BOX{140, 140, 160, 160}, I2BOX{150, 150, 150, 150}}) {
      SearchedBlock block(pixels_from_art(random_rows(100, 100, 25, 7), 3));
      int outlines = block.clumps.size();
      search_clump_neighbourhoods(nullptr, {.area = area, .flags = flags}, block.tree.page(), block.clumps, false);
      // The count starts with one outline per clump. Clumps may be joined or turned into rules,
      // but the outlines they hold must add up to the same number.
      for (const CLUMP& clump : block.clumps) outlines -= clump.outlines.size();
      for (const RULE_LINE& line : block.lines()) outlines -= line.members.size();
      EXPECT_EQ(outlines, 0);
    }
  }
}

TEST(DottedLines, LeaderWithAMissingDotBecomesOneLineAndTheWordsStay) {
  std::vector<I2BOX> inked;
  repeat_box(inked, {20, 100, 36, 122}, {20, 0}, 4);
  // Fourteen dots at a pitch of 14 end with the one at 302. The next run begins at 330, so the dot
  // due at 316 is absent.
  repeat_box(inked, {120, 117, 125, 122}, {14, 0}, 14);
  repeat_box(inked, {330, 117, 335, 122}, {14, 0}, 15);
  repeat_box(inked, {560, 100, 576, 122}, {20, 0}, 2);
  SearchedBlock block(inked);
  block.search();
  // The four letters before the leader and the two after it.
  EXPECT_EQ(block.clumps.size(), 6);
  ASSERT_EQ(block.lines().size(), 1);
  const RULE_LINE& line = *block.lines().front();
  EXPECT_EQ(line.shape, POLY_SHAPE::horizontal_line);
  EXPECT_EQ(line.dash_kind, DashKind::dotted);
  // The gap counts as a dash: 14 + 1 + 15 = 30, while just 29 outlines are really there.
  EXPECT_EQ(line.dash_count, 30);
  EXPECT_EQ(line.members.size(), 29);
  EXPECT_EQ(line.box, I2BOX(120, 117, 531, 122));
}

TEST(DottedLines, TellsLinesFromLookAlikes) {
  // The dashed column and the column of ones have the same geometry, so only the reading separates
  // them. The letters in a table fail by their wide gaps, 26 against a height of 24. Three dots
  // are too few, and the slanting ones drift by 19 over the row.
  const struct {
    const char* name;
    I2BOX first;
    I2COORD step;
    int count;
    char16_t read_as;
    std::optional<POLY_SHAPE> line;
  } cases[] = {
      {"dashed rule", {100, 100, 118, 103}, {26, 0}, 12, u'-', POLY_SHAPE::horizontal_line},
      {"dashed column", {100, 100, 103, 118}, {0, 26}, 12, u'|', POLY_SHAPE::vertical_line},
      {"letters between the rules of a table", {100, 100, 103, 124}, {0, 50}, 12, u'l', std::nullopt},
      {"column of ones", {100, 100, 103, 118}, {0, 26}, 12, u'1', std::nullopt},
      {"ellipsis", {100, 100, 105, 105}, {12, 0}, 3, u'.', std::nullopt},
      {"slanting dots", {100, 100, 106, 106}, {14, 1}, 20, u'.', std::nullopt},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    std::vector<I2BOX> inked;
    repeat_box(inked, c.first, c.step, c.count);
    SearchedBlock block(inked);
    block.read_all_as(c.read_as);
    block.search();
    EXPECT_EQ(block.clumps.size(), c.line ? 0 : c.count);
    ASSERT_EQ(block.lines().size(), c.line ? 1 : 0);
    if (!c.line) continue;
    const RULE_LINE& line = *block.lines().front();
    EXPECT_EQ(line.shape, *c.line);
    EXPECT_EQ(line.dash_kind, DashKind::dashed);
    EXPECT_EQ(line.width, 3);
    EXPECT_TRUE(line.box.contains(line.start.rounded()) && line.box.contains(line.end.rounded()));
  }
}

TEST(DottedLines, AColumnOfStrokesIsALineUnlessItKeepsStepWithTheTextBesideIt) {
  // With a pitch of 40 the strokes keep step with the text and are letters, even when they stand
  // far off at 1600. Text at a pitch of 31 falls out of step, and the strokes become a rule.
  for (const auto& [pitch_of_text, strokes, lines] : {std::tuple(40, 300, 0), {40, 1600, 0}, {31, 300, 1}}) {
    std::vector<I2BOX> inked;
    repeat_box(inked, {strokes, 100, strokes + 4, 124}, {0, 40}, 12);
    for (const int left : {100, 120, 140, 400, 420}) {
      repeat_box(inked, {left, 102, left + 14, 124}, {0, pitch_of_text}, 480 / pitch_of_text);
    }
    SearchedBlock block(pixels_from_boxes(1700, 700, inked));
    block.read_all_as(u'l');
    block.search();
    EXPECT_EQ(block.lines().size(), lines);
  }
}

// Another column of the table may break its lines elsewhere.
TEST(DottedLines, FirstLettersThatKeepStepWithTheirWordsAreNoLine) {
  std::vector<I2BOX> inked;
  repeat_box(inked, {100, 100, 104, 124}, {0, 40}, 12);
  for (const int left : {120, 140, 160}) repeat_box(inked, {left, 102, left + 14, 124}, {0, 40}, 12);
  // These rows are out of step and far outnumber the three letters beside each stroke. The nearby
  // words must decide all the same.
  for (int left = 1200; left < 1600; left += 20) repeat_box(inked, {left, 90, left + 14, 112}, {0, 31}, 16);
  SearchedBlock block(pixels_from_boxes(1700, 700, inked));
  block.read_all_as(u'l');
  block.search();
  EXPECT_EQ(block.lines().size(), 0);
}

// As of a coupon.
TEST(DottedLines, DashedColumnsAreNoTextForEachOther) {
  std::vector<I2BOX> inked;
  // Both columns have the same pitch, so each keeps step with the other. If that counted as text,
  // neither would be taken as a rule.
  for (const int left : {100, 900}) repeat_box(inked, {left, 100, left + 4, 124}, {0, 40}, 12);
  repeat_box(inked, {600, 300, 614, 322}, {20, 0}, 10);
  SearchedBlock block(inked);
  block.search();
  EXPECT_EQ(block.lines().size(), 2);
}

TEST(DottedLines, DashedFrameGoesWithItsCornersAndShortSidesAndTheWordInItStays) {
  // At 7 pixels per cell the long sides have nine dashes each, but a short side has a single dash
  // between two corner pieces. The corners belong to two sides at once. The gaps in the short
  // sides are as long as the dashes, and the word is level with the middle dashes.
  SearchedBlock block(pixels_from_art(
      {
          "###   ###   ###   ###   ###   ###   ###   ###   ###",
          "#                                                 #",
          "#                                                 #",
          "",
          "",
          "",
          "#            ## ## ## ##                          #",
          "#            ## ## ## ##                          #",
          "#            ## ## ## ##                          #",
          "",
          "",
          "",
          "#                                                 #",
          "#                                                 #",
          "###   ###   ###   ###   ###   ###   ###   ###   ###",
      },
      7));
  block.search();
  EXPECT_EQ(block.clumps.size(), 4);
  EXPECT_EQ(block.lines().size(), 4);
}

TEST(DottedLines, OnlyTextRightAboveALineOrStruckOutByItMakesItAnUnderline) {
  // The rule covers y 199 to 201 and the letters are 22 high. Starting at 174 they end at 196,
  // just above it; at 191 they are crossed by it; at 206 they lie below, and the rule keeps its
  // shape.
  for (const int top : {174, 191, 206}) {
    std::vector<I2BOX> inked;
    repeat_box(inked, {100, top, 116, top + 22}, {20, 0}, 10);
    SearchedBlock block(inked);
    RULE_LINE* line = block.lines().emplace_back(POLY_SHAPE::horizontal_line, F4COORD{100, 200}, F4COORD{300, 200}, 2);
    line->box = {100, 199, 300, 201};
    block.search();
    EXPECT_EQ(line->shape == POLY_SHAPE::underline, top < 200);
  }
}

}  // namespace
}  // namespace zelk::test
