/*
 * Follows a page through the style pass: recognized letters become a stream of records, the galley
 * cuts the stream into words, lines and sentences, and the styles found are written back to the
 * page's letters. The tests enter at different stages, with a StyledBatch where the words are
 * needed ready-made and a TypedPage where the conversion or the whole pass is examined. The
 * write-back tests work on the page's own letters, so they compare the style bits before and
 * after.
 */
#include "engine/style/pass/galley.h"

#include <gmock/gmock.h>

#include "engine/style/letters/word_table_debug.h"
#include "engine/style/pass/style_pass.h"
#include "tests/support/styled_batch.h"

namespace zelk::style {
namespace {

using test::StyledBatch;
using enum LetterStyle;

constexpr StyleFields every_result = StyleFields::from_bits(235);
constexpr StyleFields usual_results = StyleFields::from_bits(21);

TEST(Galley, FindsWordsLinesAndSentences) {
  const StyledBatch batch(
      {u"It is, e.g. so. Then a full line runs on", u"and ends", u"A paragraph starts here, and", u"goes", u"on"});
  std::string seen;
  // A bar marks the end of a sentence. The points in "e.g." earn none, while "ends" gets one
  // without a full stop, before a line that opens with a capital. "goes" stands on a short line
  // too but gets none before a small letter.
  for (const GalleyWord& word : batch.analysis.words) {
    seen += text_of(word) + (word.flags.has(WordFlag::ends_sentence) ? "|" : "") + (word.ends_line() ? "\n" : " ");
  }
  EXPECT_EQ(seen, "It is, e.g. so.| Then a full line runs on\nand ends|\nA paragraph starts here, and\ngoes\non|\n");
}

TEST(Galley, ASuperscriptIsAWordOfItsOwnAndAFlatLetterIsLeftOut) {
  test::TypedPage typed;
  typed.type(20, 50, u"ab1 cd");
  typed.page.GetText()[2].style.set(superscript);
  // Index 4 is the c, as the space counts as a letter of the page. At height 3 it is dropped from
  // the stream.
  typed.page.GetText()[4].height = 3;
  std::string codes;
  for (const CPS& record : Letter2CPS(typed.page.GetText(), typed.page, CImage({1600, 1200}, {}, 1))) {
    if (!record.is_control()) codes += shown_as(record.code);
  }
  // The superscript 1 is parted from "ab" although no space was typed there. The pattern allows
  // several spaces in a row, so it does not depend on what the missing c leaves behind.
  EXPECT_THAT(codes, testing::MatchesRegex("ab 1 +d +\n"));
}

TEST(Galley, ObeysOnlyTheOrdersThatAreMeantForIt) {
  StyledBatch batch({u"a"});
  int batches = 0;
  Galley galley(batch.facade, [&](auto) { ++batches; });
  for (const StreamChannel channel : {StreamChannel::template_pass, StreamChannel::galley, StreamChannel::all}) {
    galley.md_fc_put({.control = StreamControl::process_page, .channel = channel, .style = {}});
  }
  // Orders addressed to the galley itself and to all channels each deliver a batch. The one for
  // the template pass is ignored.
  EXPECT_EQ(batches, 2);
}

TEST(Galley, AWalkMergesInTheExtraEntries) {
  StyledBatch batch({u"abc"});
  std::vector<ExtraEntry> extras(3);
  extras[0].position = 1;
  extras[2].position = 9;
  // The second extra keeps its default position. It still comes out right after the first, since
  // extras are taken in list order, and the third, whose position lies past the last letter,
  // follows at the end.
  for (char code = '1'; ExtraEntry & extra : extras) extra.letter.code = ravlin(code++);
  GalleyIterator walk(batch.analysis.words[0].letters, extras);
  std::string seen;
  while (const GalleyLetter* letter = walk.galley_iter_next()) seen += shown_as(letter->code);
  EXPECT_EQ(seen, "a12bc3");
}

TEST(Galley, TellsSmallCapitalsByTheirHeight) {
  StyledBatch batch({u"ROME ROME Rome"});
  // Top and height change by the same 8, so the letters shrink but stay on the baseline. The first
  // letter keeps its full height, which is what tells small capitals from the plain capitals of
  // the second word.
  for (GalleyLetter& letter : batch.analysis.words[0].letters.subspan(1)) letter.top += 8, letter.height -= 8;
  std::vector<CaseMode> modes;
  for (const GalleyWord& word : batch.analysis.words) {
    // The word's letters are a view into the batch's entries, so the pointer difference gives the
    // entry number that the test function expects.
    modes.push_back(small_caps_word_test(batch.entries, static_cast<int>(&word.letters[2] - batch.entries.data())));
  }
  EXPECT_THAT(modes, testing::ElementsAre(CaseMode::small_capitals, CaseMode::unknown, CaseMode::lower_case));
}

TEST(WriteBack, WritesTheFieldsAskedFor) {
  // With every_result the group's findings replace the old styles. With usual_results the old
  // slant, weight and face stay, and a missing face is filled in. Pitch must agree with what was
  // there: a group pitch of -1 adds proportional to a letter without a pitch, but on a fixed_pitch
  // letter both are dropped. A pitch of -30 confirms fixed_pitch, and 30 against proportional
  // again leaves neither.
  const struct {
    StyleFields fields;
    int pitch;
    LetterStyles before, after;
  } cases[] = {
      {every_result, -1, {upright, bold, sans_serif, underlined}, {italic, not_bold, serif, proportional, underlined}},
      {usual_results, -1, {upright, bold, sans_serif}, {upright, bold, sans_serif, proportional}},
      {usual_results, -1, {fixed_pitch, small_capital}, serif},
      {usual_results, -30, fixed_pitch, {serif, fixed_pitch}},
      {usual_results, 30, proportional, serif},
  };
  for (const auto& [fields, pitch, before, after] : cases) {
    StyledBatch batch({u"a b"});
    StyleGroup& group = batch.analysis.groups[1];
    group.letter_pitch = pitch;
    group.slant_class = 4;
    group.tall_height = 0;
    group.x_height = 10;
    const std::span<LETTER> letters = batch.typed.page.GetText();
    letters[0].style = letters[2].style = before;
    // A locked letter must come through with its old style, whatever the group says.
    letters[2].style_lock = 1;

    galley_write_back(batch.analysis, letters, 0, fields);
    EXPECT_EQ(letters[0].style.bits(), after.bits());
    // With no tall height and an x-height of 10 the size comes out as 14, but it is written only
    // when asked for.
    EXPECT_EQ(letters[0].size, fields == every_result ? 14 : test::TypedPage::letter_size);
    // The space takes the style written to the letter before it, except for the underline.
    EXPECT_EQ(letters[1].style.bits(), after.without(underlined).bits());
    EXPECT_EQ(letters[2].style.bits(), before.bits());
  }
}

TEST(StylePass, OnlyFillsTheSpacesOfAPageInAnotherScript) {
  test::TypedPage typed;
  typed.type(20, 50, u"ab жд");
  typed.page.Attach(IMAGEINDEX::recognition, std::make_shared<CImage>(ImageSize{1600, 1200}, Resolution{}, 1));
  const std::span<LETTER> letters = typed.page.GetText();
  letters[1].style = bold;
  ASSERT_EQ(pcon1(&typed.page), RECERR::ok);
  EXPECT_EQ(letters[1].style, LetterStyles(bold));
  // The letters keep their styles in such a script, but the space still takes over bold from the b
  // before it.
  EXPECT_EQ(letters[2].style, LetterStyles(bold));

  // Without the recognition image the pass must report an error, as it must for a null page.
  typed.page.DropImage(IMAGEINDEX::recognition);
  EXPECT_EQ(pcon1(&typed.page), RECERR::no_image);
  EXPECT_EQ(pcon1(nullptr), RECERR::bad_page);
}

}  // namespace
}  // namespace zelk::style
