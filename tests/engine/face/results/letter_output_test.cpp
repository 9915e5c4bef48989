/*
 * Turns a line of recognised words into the flat list of letters that a page hands out. The
 * fixture builds three words with a reading each; a test then changes flags, choices or sources
 * and calls text(), which writes the letters afresh and spells them as a string. Box, line-end,
 * error and language checks read the letters of the latest such call.
 */
#include "engine/face/results/letter_output.h"

#include <gtest/gtest.h>

#include "engine/model/word/word_path.h"
#include "host/page/page.h"
#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

constexpr Sublines lines{.baseline = 50, .x_line = 30, .cap_line = 20, .descender_line = 60};

// Three words of two clumps, each read as its top choices.
class LetterOutput : public testing::Test {
 protected:
  LetterOutput() {
    line.read_as(u"abcd13");
    // Boxes within a word are 2 apart and those between words 28, so a limit of 15 gives three
    // words of two.
    line.break_words(15);
    for (int i = 0; i < 3; ++i) {
      WORD_CH* reading = line.word(i).hypotheses.emplace_back();
      reading->setup(std::array{pair(2 * i), pair(2 * i + 1)});
      line.region().para().push_back({&line.word(i), reading});
      CLUMP& space = *line.word(i).end_clump();
      if (space.groups.empty()) space.make_clumpgrp(space.next());
      space.groups.front()->choices.emplace_back(CLASSIFIER_NAME::SYSTEM, 0, u' ');
    }
  }

  static I2BOX at(int left) { return {left, 20, left + 10, 50}; }
  GRPNCH pair(int index) { return {&line.group(index), line.group(index).top_choice}; }
  static CLASS_CH* add_combined(CLUMPGRP& group, char16_t ch, int lp) {
    // Adds at the front, so a later call puts its choice ahead of an earlier one.
    return group.choices.push_front(std::make_unique<CLASS_CH>(ch, CLASSIFIER_NAME::RCOMB, lp));
  }

  std::u16string text() {
    letters = {};
    make_lc(line.regions(), page, letters);
    std::u16string result;
    for (const LETTER& letter : letters.GetText()) {
      // A line end is tested first and becomes a newline. Other spaces are repeated by their
      // count, which makes a wide space visible as two.
      result += letter.ends_line() ? u"\n" : std::u16string(letter.is_space() ? letter.count : 1, letter.code);
    }
    return result;
  }

  ClumpLine line = ClumpLine::of_boxes({at(10), at(22), at(60), at(72), at(110), at(122)}, lines);
  CPage page;
  CLetterCont letters;
};

TEST_F(LetterOutput, WritesWordsSpacesAndLineEnds) {
  EXPECT_EQ(text(), u"ab cd 13\n");
  EXPECT_EQ(letters.GetText()[3].rect(), to_rect(at(60)));
  EXPECT_TRUE(letters.GetText()[4].ends.has(LetterEnd::word));
  EXPECT_TRUE(letters.back().ends.has(LetterEnd::page));

  line.word(0).end_clump()->set_flag(CLUMP_FLAGS::wide_space);
  line.word(1).end_clump()->set_flag(CLUMP_FLAGS::line_end);
  line.group(0).top_choice->set_string(u"ffi");
  line.group(3).top_choice->set_ch(reject_char);
  EXPECT_EQ(text(), u"ffib  c\n13\n");
  // The three characters of "ffi" come from one clump, so the third still has the box of the
  // first.
  EXPECT_EQ(letters.GetText()[2].rect(), to_rect(at(10)));

  line.word(1).set_flag(WORDGRP_FLAGS::noise);
  // A noise word loses its letters but not its line end, so "13" still starts a new line.
  EXPECT_EQ(text(), u"ffib\n13\n");
}

TEST_F(LetterOutput, PassesOnEstimatesAlternativesAndTheDictionary) {
  WORD_CH& reading = *line.word(0).hypotheses.front();
  add_combined(line.group(0), u'e', -90000);
  reading[0].choice = add_combined(line.group(0), u'a', -35580);
  reading.source = WordSource::SYS_DICT;
  reading.language = LANGUAGES::french;
  reading.set_flag(WORD_CH_FLAGS::valued);
  text();

  const LETTER& letter = letters.GetText().front();
  EXPECT_EQ(letter.error, 62);
  EXPECT_EQ(letter.language, number_of(LANGUAGES::french));
  ASSERT_EQ(letters.alternatives(letter).size(), 1u);
  // The chosen "a" is not listed among its own alternatives.
  EXPECT_EQ(letters.alternatives(letter).front(), u"e");
  EXPECT_TRUE(letters.GetText()[3].in_suspect_word());
}

}  // namespace
}  // namespace zelk::test
