/*
 * Checks how ruled tables are found, split into cells, read and put in reading order, mostly on a
 * synthetic page drawn pixel by pixel. The fixture rules and prints on a bitmap in memory, and
 * each call that makes a page works from the bitmap as it stands, so a test may add rules and look
 * again. Table finding runs the line search first and then the grid search on the same page. Tests
 * of whole reading go through zone location, recognition and post-processing in that order, and
 * compare the letters as one string per zone. The grid and zone order tests skip the bitmap and
 * pass in rules or boxes directly.
 */
#include <gmock/gmock.h>

#include "engine/face/zelk.h"
#include "host/page/page_lines.h"
#include "host/page/page_loader.h"
#include "host/page/rule_grid.h"
#include "host/page/tables/ruled/table_finder.h"
#include "host/page/tables/table_order.h"
#include "tests/support/rendered_text.h"

namespace zelk {
namespace {

using ::testing::ElementsAre;

// A grey page to rule and print on.
class Tables : public ::testing::Test {
 protected:
  // The bitmap is declared last in the class but is still built before this body runs, so it can
  // be filled here.
  Tables() { fill(paper.bounds(), 255); }

  void fill(const tagRECT& rect, int shade = 0) { paper.FillRect(&rect, shade); }
  // Rules are four pixels thick, centred on the given coordinate. The default ends match the box
  // drawn by the frame helper, 200 to 1400 across and 400 to 800 down.
  void rule_across(int y, int left = 200, int right = 1400) { fill({left, y - 2, right, y + 2}); }
  void rule_down(int x, int top = 400, int bottom = 800) { fill({x - 2, top, x + 2, bottom}); }
  void frame() {
    for (const int y : {400, 800}) rule_across(y);
    for (const int x : {200, 1400}) rule_down(x);
  }

  // The given point is the top left corner of the line's ink box, not a baseline. Only ink pixels
  // are copied, so text on the shaded header leaves the shade around it.
  void print(int left, int top, std::u16string_view text) {
    const test::RenderedPage line = test::render_line(text);
    const CImage ink = *test::bilevel_pixels(line).get_cimage();
    const auto& box = line.lines.front().box;
    for (int y = box.top; y < box.bottom; ++y) {
      for (int x = box.left; x < box.right; ++x) {
        if (ink.GetPixel(x, y)) paper.SetPixel(left + x - box.left, top + y - box.top, 0);
      }
    }
  }

  // A shaded header, one cell over two columns, one over two rows, an empty one, and a dashed rule.
  void print_table() {
    fill({200, 400, 1400, 500}, 205);
    frame();
    rule_across(500);
    rule_across(700, 600, 1400);
    // Dashes of 20 pixels with gaps of 10 make the rule between the rows at 500 and 600.
    for (int x = 200; x < 1400; x += 30) rule_across(600, x, x + 20);
    rule_down(600);
    // Starting at 500 leaves the header undivided here, so its second cell covers the columns from
    // 600 to 1400.
    rule_down(1000, 500, 800);
    print(230, 430, u"Harbour");
    print(830, 430, u"Goods landed there");
    print(230, 530, u"Northern");
    print(630, 530, u"timber");
    print(1030, 530, u"4625");
    print(230, 640, u"Southern and");
    // This line lies across the level of the rule at 700, which starts only at 600. It stays whole
    // because the left cell runs from 600 to 800.
    print(230, 695, u"the islands");
    print(630, 630, u"leather");
    print(630, 730, u"black tea");
    print(1030, 730, u"837");
  }

  std::unique_ptr<CPage> page() const { return make_page(prepare_page(paper, {.dpi = 300, .turn_upright = false})); }

  int table_count(PageDescriptor descriptor = automatic_page) const {
    const std::unique_ptr<CPage> ruled = page();
    DecompSearchLines(*ruled);
    // The grid search works on the lines found by the call before it. The count returned below
    // takes in zones of every type, so zero means that nothing at all was added.
    EXPECT_EQ(FindGriddedTables(*ruled, descriptor, true), RECERR::ok);
    return ruled->OCRZoneCount();
  }

  CImage paper{{1600, 1200}, Resolution{}, 8};
};

// The text of each zone, with a bar between cells and a slash after each line.
std::vector<std::u16string> zone_texts(const CPage& page) {
  std::vector<std::u16string> texts;
  const LETTER* previous = nullptr;
  for (const LETTER& letter : page.GetText()) {
    const bool starts_zone = !previous || letter.zone != previous->zone;
    if (starts_zone) texts.emplace_back();
    // The number of bars is the step in cell index, so an empty cell shows as a doubled bar: from
    // leather in cell 6 to black tea in cell 8 gives two. The first letter of a zone counts from
    // cell 0. Letters must already be in cell order within a zone, since a negative step would
    // turn into a huge repeat count.
    texts.back().append(letter.cell - (starts_zone ? 0 : previous->cell), u'|');
    texts.back() += letter.ends_line() ? u'/' : letter.code;
    previous = &letter;
  }
  return texts;
}

TEST_F(Tables, ARuledTableIsReadCellByCellBetweenItsParagraphs) {
  print(200, 200, u"The ships of the season are listed in the table below.");
  print_table();
  print(200, 950, u"No other harbour took any goods in that year.");
  const std::unique_ptr<CPage> read = page();
  ASSERT_EQ(LocateTarvoZones(read.get(), automatic_page.bits(), 0, nullptr, nullptr), RECERR::ok);
  ASSERT_EQ(TarvoRecognize(read.get(), nullptr, nullptr, nullptr, &read->GetLetters(), 0), RECERR::ok);
  ASSERT_EQ(TarvoPostProcess(0, read.get(), false, false, false, 0), RECERR::ok);

  EXPECT_THAT(zone_texts(*read),
              ElementsAre(u"The ships of the season are listed in the table below./",
                          u"Harbour/|Goods landed there/|Northern/|timber/|4625/|Southern and/the islands/|leather/||"
                          u"black tea/|837/",
                          u"No other harbour took any goods in that year./"));
  const auto zone = std::ranges::find(read->ocr_zones(), ZONETYPE::table, &CZone::type);
  ASSERT_NE(zone, read->ocr_zones().end());
  // Two header cells, three in the next row, three beside and including the high left cell, and
  // two in the last row make ten. The empty one is counted.
  EXPECT_EQ(zone->table->GetCellNumber(), 10);
  std::vector<LineStyle> styles;
  for (const Splitter& splitter : zone->table->horizontal_splitters()) styles.push_back(splitter.style);
  EXPECT_THAT(styles, ElementsAre(LineStyle::single, LineStyle::dashed, LineStyle::single));
}

TEST_F(Tables, ASidewaysCellIsMarkedAndAColumnOfFiguresIsNot) {
  print(300, 100, u"Hours worked");
  const tagRECT words{295, 95, 600, 150};
  for (int y = words.top; y < words.bottom; ++y) {
    for (int x = words.left; x < words.right; ++x) {
      // The words are copied twice, each turned by a quarter. This copy runs upwards in the first
      // cell, from y 720 to 416, and the next runs downwards in the second, from 410 to 714.
      paper.SetPixel(300 + y - words.top, 720 - (x - words.left), paper.GetPixel(x, y));
      paper.SetPixel(750 - (y - words.top), 410 + (x - words.left), paper.GetPixel(x, y));
    }
  }
  frame();
  rule_across(730);
  for (const int x : {600, 1000}) rule_down(x);
  // Seven single figures stand below each other in the third cell, as high and narrow as a turned
  // line, yet the cell must stay plain text.
  for (int top = 420; top < 700; top += 42) print(1100, top, u"8");
  for (const int left : {230, 630, 1030}) print(left, 745, u"some words");

  for (const bool turned_cells : {true, false}) {
    const std::unique_ptr<CPage> ruled = page();
    DecompSearchLines(*ruled);
    FindGriddedTables(*ruled, automatic_page, turned_cells);
    ASSERT_EQ(ruled->OCRZoneCount(), 1);
    std::vector<ZONETYPE> types;
    for (const CELL_INFO& cell : ruled->OCRZone(0).table->cells()) types.push_back(cell.type);
    std::vector expected(6, ZONETYPE::text);
    // Only the first two cells change type, and only when turned cells are asked for. Otherwise
    // all six are plain text on the same paper.
    if (turned_cells) std::tie(expected[0], expected[1]) = std::pair(ZONETYPE::left_text, ZONETYPE::right_text);
    EXPECT_EQ(types, expected);
  }
}

TEST_F(Tables, NoneIsFoundWhereNoneIsExpected) {
  print_table();
  EXPECT_EQ(table_count(), 1);
  EXPECT_EQ(table_count(text_only_page), 0);
}

TEST_F(Tables, OuterRulesMayBeMissingAndInnerOnesDouble) {
  // The rules at 500 and 508 leave a gap of four pixels and must count as one double rule, not as
  // a thin row. With the rule at 650 and one upright at 800 that gives three rows by two columns,
  // open on the outside.
  for (const int y : {500, 508, 650}) rule_across(y);
  rule_down(800);
  for (const int top : {430, 560, 700}) {
    for (const int left : {230, 830}) print(left, top, u"some words");
  }
  const std::unique_ptr<CPage> ruled = page();
  DecompSearchLines(*ruled);
  FindGriddedTables(*ruled, automatic_page, true);
  ASSERT_EQ(ruled->OCRZoneCount(), 1);
  EXPECT_EQ(ruled->OCRZone(0).table->GetCellNumber(), 6);
  EXPECT_EQ(ruled->OCRZone(0).table->GetCellInfo(0).bottom.style, LineStyle::doubled);
}

// A spreadsheet may have its own pale lines between its black ones.
TEST(RuleGrid, ACellBesideSeveralRowsKeepsItsShapeWhereTheRuleNextToItIsTooPale) {
  const auto rule = [](int x1, int y1, int x2, int y2) {
    RLINE line;
    std::tie(line.x1, line.y1, line.x2, line.y2) = std::tuple(x1, y1, x2, y2);
    line.flags.set(x1 == x2 ? LineFlag::vertical : LineFlag::horizontal);
    return line;
  };
  // No upright stands at x 300 between 100 and 400. Joining the areas on both sides of that gap
  // would give an L shape, because the rule at 400 cuts off only the right part. The expected
  // cells are therefore split at 300 all the way down, and each stays a rectangle.
  const RLINE lines[] = {rule(0, 0, 900, 0),     rule(0, 100, 900, 100),  rule(300, 400, 900, 400),
                         rule(0, 500, 900, 500), rule(0, 0, 0, 500),      rule(900, 0, 900, 500),
                         rule(300, 0, 300, 100), rule(300, 400, 300, 500)};
  std::vector<tagRECT> cells;
  for (const CELL_INFO& cell : cells_between(lines, {0, 0, 900, 500}, 300)) cells.push_back(cell.rect);
  EXPECT_THAT(cells, ElementsAre(tagRECT{0, 0, 300, 100}, tagRECT{300, 0, 900, 100}, tagRECT{0, 100, 300, 500},
                                 tagRECT{300, 100, 900, 400}, tagRECT{300, 400, 900, 500}));
}

TEST_F(Tables, FramesAndChartsAreNoTables) {
  frame();
  print(230, 430, u"A notice in a frame");
  EXPECT_EQ(table_count(), 0);

  rule_across(500);
  // A curve climbing from y 743 at the left to 508 at the right, so it stays between the rule at
  // 500 and the bottom of the frame.
  for (int x = 210; x < 1390; ++x) fill({x, 785 - x / 5, x + 1, 790 - x / 5});
  EXPECT_EQ(table_count(), 0);

  // The added rules make a full grid under the curve. The drawing builds up from step to step, and
  // the curve crossing the cells still keeps it from being a table.
  for (const int y : {600, 700}) rule_across(y);
  for (int x = 400; x < 1400; x += 200) rule_down(x, 500, 800);
  EXPECT_EQ(table_count(), 0);
}

TEST_F(Tables, HighColumnsAreATableWhereEachHasAHeading) {
  for (const int y : {100, 200, 1150}) rule_across(y);
  for (const int x : {200, 1400}) rule_down(x, 100, 1150);
  for (const int x : {600, 1000}) rule_down(x, 200, 1150);
  for (const int x : {230, 630, 1030}) {
    for (const int y : {130, 250, 600, 1000}) print(x, y, u"timber");
  }
  // The top row is one undivided cell here, although three words stand in it above the columns.
  // Carrying the two uprights through that row is the only change before the second count.
  EXPECT_EQ(table_count(), 0) << "below one title";
  for (const int x : {600, 1000}) rule_down(x, 100, 200);
  EXPECT_EQ(table_count(), 1);
}

TEST_F(Tables, LinesBreakAtTheRulesColumnsSettleDigitsAndTitlesGoFirst) {
  print_table();
  const std::unique_ptr<CPage> ruled = page();
  DecompSearchLines(*ruled);
  ruled->InsertOCRZone(0, CZone(ZONETYPE::table, {195, 395, 1405, 805}));
  // A bar stands for the paper beside a rule.
  const auto add_line = [&](int left, int top, std::u16string_view text) {
    // Letters are 46 wide and set 50 apart. In the line starting at 450, the space ends at 596 and
    // the next word starts at 600, right at the rule, so the line breaks there. In the line with
    // the bar, the digit 3 starts at 1020, past the rule at 1000.
    for (const char16_t code : text) {
      if (code == u'|') {
        left += 20;
        continue;
      }
      LETTER letter;
      letter.code = code;
      letter.set_rect({left, top, left + 46, top + 30});
      if (code == u'O') ruled->GetLetters().insertAltern(letter, u"0");
      ruled->GetLetters().AddLetter(letter);
      left += 50;
    }
    ruled->GetLetters().AddLineEnd();
  };
  add_line(300, 730, u"low");
  add_line(450, 630, u"up across");
  add_line(900, 530, u"12|34");
  add_line(450, 530, u"long");
  // The first digit lies left of the rule at 1000 and the other four right of it. The number is
  // expected whole in the right column.
  add_line(950, 630, u"67890");
  add_line(300, 530, u"O");
  // This letter has a zero as its alternative and stands below figures, so it is expected as a
  // zero. The same letter in the first column stands among words and stays as it is.
  add_line(1100, 730, u"O");
  add_line(300, 100, u"title");
  // The last six entries are the five letters of the title and its line end. The title is added
  // last and put in zone 1, yet must come out as zone 0, with the table moved to 1.
  for (LETTER& letter : ruled->GetText().last(6)) letter.zone = 1;
  ruled->InsertOCRZone(1, CZone(ZONETYPE::text, {300, 100, 550, 130}));
  ASSERT_EQ(TableParse(*ruled, false), RECERR::ok);
  SortLettersByCells(*ruled);
  EXPECT_THAT(zone_texts(*ruled), ElementsAre(u"title/", u"||O/long/|12/|34/|up/low/|across/|67890/||0/"));
  EXPECT_EQ(ruled->OCRZone(1).type, ZONETYPE::table);
}

// The box for a number in the first row makes a column that the second row does not have.
TEST_F(Tables, ASentenceRunsOnWhereNoRuleStands) {
  frame();
  rule_down(1100);
  rule_down(700, 400, 600);
  // With the rule at 700 ending at this level, the lower left area is open from 200 to 1100. The
  // sentence belongs to the cell where it starts, and the box to its right stays as an empty cell,
  // hence the two bars before 48.
  rule_across(600, 700);
  print(230, 480, u"Interest");
  print(730, 480, u"12");
  print(230, 680, u"The rent of houses, fields and boats");
  print(1130, 480, u"625");
  print(1130, 680, u"48");
  const std::unique_ptr<CPage> read = page();
  ASSERT_EQ(LocateTarvoZones(read.get(), automatic_page.bits(), 0, nullptr, nullptr), RECERR::ok);
  ASSERT_EQ(TarvoRecognize(read.get(), nullptr, nullptr, nullptr, &read->GetLetters(), 0), RECERR::ok);
  ASSERT_EQ(TarvoPostProcess(0, read.get(), false, false, false, 0), RECERR::ok);
  EXPECT_THAT(zone_texts(*read), ElementsAre(u"Interest/The rent of houses, fields and boats/|12/|625/||48/"));
}

// Labels in a chart may stand level with short lines beside its frame, and would be read in turn with them.
TEST(TableOrder, WhatStandsInAFrameIsReadInOneGo) {
  CPage page;
  const std::vector<tagRECT> boxes{{30, 30, 140, 40}, {30, 100, 100, 110}, {170, 30, 230, 40}, {190, 100, 260, 110}};
  // The zones go in row by row, alternating between the inside and outside of the frame. The
  // result must match the list above, with both framed boxes first.
  for (const int index : {0, 2, 1, 3}) page.InsertOCRZone(-1, CZone(ZONETYPE::text, boxes[index]));
  const tagRECT frame{20, 20, 150, 120};
  sort_zones_for_reading(page, {&frame, 1});
  EXPECT_TRUE(std::ranges::equal(page.ocr_zones(), boxes, {}, &CZone::bounds));
}

TEST(TableOrder, AnUnreadTableStandsBetweenTheTextAboveAndBelow) {
  CPage page;
  page.InsertOCRZone(-1, CZone(ZONETYPE::table, {600, 400, 1000, 700}));
  for (const tagRECT& column : {tagRECT{100, 100, 500, 900}, {600, 100, 1000, 300}, {600, 800, 1000, 900}}) {
    page.InsertOCRZone(-1, CZone(ZONETYPE::text, column));
  }
  page.InsertOCRZone(-1, CZone(ZONETYPE::graphic, {600, 310, 1000, 390}));
  move_tables_into_reading_order(page);
  // The table goes in first and must end up after the left column and the text above it, but
  // before the text below.
  EXPECT_EQ(page.OCRZone(2).type, ZONETYPE::table);
  // The graphic stays last although it lies between the upper text and the table, so only the
  // table is moved.
  EXPECT_EQ(page.OCRZone(4).type, ZONETYPE::graphic);
}

}  // namespace
}  // namespace zelk
