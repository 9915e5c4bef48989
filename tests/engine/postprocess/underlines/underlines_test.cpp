/*
 * Checks how rules and rows of dots become underlines, strikes, underscores or leaders in the
 * text. A test types words, adds rules or dots in page coordinates, runs the whole stage and
 * compares the resulting text, in which brackets enclose marked letters and names such as <solid>
 * stand for leaders. Typed characters are 20 apart and 18 wide, so the end of a word follows from
 * its position in the string. Zones and table cells are replaced where the outcome depends on
 * them.
 */
#include <gtest/gtest.h>

#include "engine/postprocess/underlines/stage.h"
#include "host/image/pixels.h"
#include "tests/support/typed_page.h"

namespace zelk {
namespace {

class Underlines : public ::testing::Test, public test::TypedPage {
 protected:
  // The stage changes the page's letters in place, so a second call in one test starts from the
  // result of the first. The image passed in is empty; rules and dots reach the stage through the
  // tree and the page.
  std::string run(UnderlineOptions options = {}) {
    find_underlines_and_leaders(page, PIXELS(), &tree, options);
    return text();
  }
};
using Leaders = Underlines;

TEST_F(Underlines, MarkTheirWordsAndTheirPageLine) {
  type(100, 200, u"one two six ten");
  type(100, 250, u"the next line");
  // The rule spans exactly "two six": the fifth character starts at 180 and the eleventh ends at
  // 318. Of the two page lines, the one 1 below the rule becomes an underline and the one 11 below
  // stays plain.
  add_rule({180, 205}, {318, 205});
  add_page_line({180, 206}, {318, 206});
  add_page_line({180, 216}, {318, 216});
  EXPECT_EQ(run(), "one [two six] ten\nthe next line\n");
  EXPECT_EQ(page.Line(0).kind, LineKind::underline);
  EXPECT_EQ(page.Line(1).kind, LineKind::plain);
}

TEST_F(Underlines, HoldForWholeWordsOrNotAtAll) {
  type(100, 200, u"first other");
  // This rule covers two letters of five and marks the whole word, while the next covers one of
  // five and marks nothing.
  add_rule({98, 205}, {140, 205});
  add_rule({218, 205}, {240, 205});
  EXPECT_EQ(run(), "[first] other\n");
}

TEST_F(Underlines, StayPartialInAForm) {
  type(100, 200, u"first");
  add_rule({98, 205}, {140, 205});
  // Form mode keeps the mark to the two letters above the rule.
  EXPECT_EQ(run({.form_mode = true}), "[fi]rst\n");
}

TEST_F(Underlines, ThatOutrunTheirWordGetASpace) {
  type(100, 200, u"name     date");
  // The word ends at 178 and the rule at 230, so an underlined blank fills the difference and a
  // plain blank follows it.
  add_rule({100, 205}, {230, 205});
  add_rule({280, 205}, {500, 205});
  EXPECT_EQ(run(), "[name ] [date \n]");
  EXPECT_EQ(page.GetText()[4].right(), 230);
  EXPECT_EQ(page.GetText()[10].right(), 500);
}

// The last words of the zone have no descenders.
TEST_F(Underlines, MayHangBelowTheirZone) {
  // The zone ends at 201, above the rule at 208.
  page.OCRZone(0) = CZone(ZONETYPE::text, {90, 100, 790, 201});
  type(100, 200, u"Mara Lind");
  add_rule({100, 208}, {600, 208});
  EXPECT_EQ(run(), "[Mara Lind \n]");
}

TEST_F(Underlines, AreToldFromStrikesAndFromStrokesOfTheLetters) {
  type(100, 200, u"keep gone stroke");
  // Both rules lie 12 above the baseline. This one sticks out 5 on either side of "gone", which
  // runs from 200 to 278, and so strikes it through. The next lies within "stroke", from 300 to
  // 418, and is taken for part of its letters.
  add_rule({195, 188}, {283, 188});
  add_rule({322, 188}, {395, 188});
  THRESHOLD& as_underline = *THRESHOLD::find("underline_strikethrough2underline").at(0);
  as_underline.set_from_text("0");
  EXPECT_EQ(run(), "keep gone stroke\n");
  EXPECT_EQ(text(LetterStyle::struck_through), "keep [gone] stroke\n");
  // The threshold outlives this test, so it has to be reset for those that follow. The checks
  // above use EXPECT, which lets a failing test still get here.
  as_underline.reset();
}

TEST_F(Underlines, AreNotMadeOfRowRulesAndEndAtColumnRules) {
  std::vector<CELL_INFO> cells(4);
  // Cell rectangles count from the corner of the zone, so the inner column edge lies at 290 and
  // the inner row edge at 205.
  for (int cell = 0; cell < 4; ++cell) cells[cell].rect = tagRECT{0, 0, 200, 105}.moved(cell % 2 * 200, cell / 2 * 105);
  CZone& zone = page.OCRZone(0) = CZone(ZONETYPE::table, {90, 100, 490, 310});
  zone.table.emplace(cells);
  type(100, 200, u"cell      text");
  type(200, 260, u"left right");
  add_rule({90, 205}, {490, 205});
  // The rule crosses the column edge at 290, and the mark goes no further than the blank before
  // it.
  add_rule({200, 265}, {400, 265});
  EXPECT_EQ(run(), "cell text\n[left ] right\n");
}

TEST_F(Underlines, ThatALetterBringsAlongStayInATableOnlyOnAPdfPage) {
  page.OCRZone(0).type = ZONETYPE::table;
  type(100, 200, u"link");
  for (LETTER& letter : page.GetText().first(4)) letter.style.set(LetterStyle::underlined);
  add_rule({100, 600}, {400, 600});
  // The order matters: the run without the PDF option removes the style that this one needs to
  // find.
  EXPECT_EQ(run({.textual_pdf = true}), "[link]\n");
  EXPECT_EQ(run(), "link\n");
}

TEST_F(Leaders, JoinTheEntriesOfATableOfContentsToTheirNumbers) {
  type(100, 100, u"One   ...............  1");
  type(100, 200, u"Two.                   7");
  type(100, 300, u"Six                    9");
  type(100, 400, u"Ten  ................  12");
  type(100, 500, u"End ...");
  // Seventeen dots end at 504 here. The typed full stop after "Two" continues them to the left,
  // which makes the count 18.
  add_dots(180, 504, 198, 17);
  add_dots(164, 504, 298, 18);
  EXPECT_EQ(run(), "One <dots> 1\nTwo <dots> 7\nSix<dots> 9\nTen <dots> 12\nEnd ...\n");
  EXPECT_EQ(page.GetText()[12].count, 18) << "the full stop is one of the dots";
}

TEST_F(Leaders, FollowAnUnderlinedBlankOnlyOnAPdfPage) {
  for (const bool textual_pdf : {false, true}) {
    test::TypedPage typed;
    typed.type(100, 200, u"name");
    // The last record on the line plays the underlined blank. A fresh page per round keeps the
    // first run from affecting the second.
    LETTER& blank = typed.page.GetText().back();
    blank.width = 200;
    blank.style.set(LetterStyle::underlined);
    typed.add_dots(400, 700, 198, 15);
    find_underlines_and_leaders(typed.page, PIXELS(), &typed.tree, {.textual_pdf = textual_pdf});
    EXPECT_EQ(typed.text().find("<dots>") != std::string::npos, textual_pdf) << typed.text();
  }
}

TEST_F(Leaders, MayPrecedeAWordAndShortOnesAreUnderscores) {
  type(600, 100, u"total");
  add_rule({200, 100}, {570, 100});
  type(100, 200, u"a  b");
  // A width of 22 gives one underscore and the 55 after "d" gives two. The two rules of 38 differ
  // in their place: the first nearly touches both neighbours and becomes an underscore, the second
  // leaves gaps of 7 and 17 and becomes a leader.
  add_rule({120, 203}, {142, 203});
  type(100, 300, u"gs  in   out");
  add_rule({139, 303}, {177, 303});  // as wide as in Computer Modern
  add_rule({225, 303}, {263, 303});
  type(100, 400, u"d");
  add_rule({120, 403}, {175, 403});
  EXPECT_EQ(run(), "<solid> total\na_ b\ngs_in<solid>out\nd__\n");
}

TEST_F(Leaders, FillBlanksThatCrossAColumnOrHangBelowTheirZone) {
  std::vector<CELL_INFO> cells(2);
  // The column edge falls at 215 on the page, inside the rule from 190 to 310. In the other zone
  // the rule lies 5 below the bottom edge.
  cells[0].rect = {0, 0, 125, 210};
  cells[1].rect = {125, 0, 400, 210};
  CZone table(ZONETYPE::table, {90, 100, 490, 310});
  table.table.emplace(cells);
  for (const CZone& zone : {table, CZone(ZONETYPE::text, {90, 100, 490, 201})}) {
    test::TypedPage form;
    form.page.OCRZone(0) = zone;
    form.type(100, 200, u"name        of");
    form.add_rule({190, 206}, {310, 206});
    find_underlines_and_leaders(form.page, PIXELS(), &form.tree, {});
    EXPECT_EQ(form.text(), "name<solid> of\n");
  }
}

TEST_F(Leaders, FillTheLastBlankOfAList) {
  page.OCRZone(0) = CZone(ZONETYPE::table, {90, 100, 490, 205});
  std::vector<CELL_INFO> cells(1);
  cells[0].rect = {0, 0, 400, 105};
  page.OCRZone(0).table.emplace(cells);
  type(100, 200, u"name        of");
  add_rule({190, 202}, {310, 202});
  EXPECT_EQ(run(), "name<solid> of\n");
}

TEST_F(Leaders, AreNotMadeOfTheRulesCloseUnderTheTextOfALedger) {
  std::vector<CELL_INFO> cells(2);
  cells[0].rect = {0, 0, 225, 105};
  // Text and rule are the same as in the list above; the second column and its drawn border at 315
  // turn the result round.
  cells[0].right.style = LineStyle::single;
  cells[1].rect = {225, 0, 400, 105};
  page.OCRZone(0) = CZone(ZONETYPE::table, {90, 100, 490, 205});
  page.OCRZone(0).table.emplace(cells);
  type(100, 200, u"name        of");
  add_rule({190, 202}, {310, 202});
  EXPECT_EQ(run(), "name of\n");
}

TEST_F(Leaders, AreNotMadeOfTheLinesOfAChart) {
  type(100, 100, u"2.40");
  add_rule({190, 90}, {470, 90});  // at half the height of the number
  type(100, 200, u"Name");
  add_rule({190, 200}, {470, 200});
  EXPECT_EQ(run(), "2.40\nName<solid>\n");
}

TEST_F(Leaders, AreFoundByTheirColumnWhenTheyStartFarFromTheWord) {
  type(100, 100, u"One                        1");
  type(100, 200, u"Two                        2");
  // This leader starts 6 after its word, the next 242 after. Both end at 540, which is what they
  // have in common as a column.
  add_dots(164, 540, 98, 19);
  add_dots(400, 540, 198, 8);
  for (LETTER& letter : page.GetText()) {
    if (letter.is_space() && letter.baseline == 200 && !letter.ends_line()) letter.width = 400;
  }
  EXPECT_EQ(run(), "One<dots> 1\nTwo<dots> 2\n");
}

TEST_F(Leaders, NeedNeitherRegionsNorLettersNorZones) {
  find_underlines_and_leaders(page, PIXELS(), nullptr, {});
  type(100, 200, u"word");
  add_rule({100, 205}, {400, 205});
  // Without zones the rule leaves the word unmarked, although it lies right under it.
  page.FreeOCRZoneBuffer();
  EXPECT_EQ(run(), "word\n");
}

}  // namespace
}  // namespace zelk
