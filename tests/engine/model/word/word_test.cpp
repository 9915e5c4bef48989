#include <gtest/gtest.h>

#include "engine/model/word/viterbi_mapping.h"
#include "tests/support/clump_line.h"

namespace zelk::test {
namespace {

class Words : public testing::Test {
 protected:
  Words() { line.read_as(u"a-20l0"); }

  std::vector<GRPNCH> first_choices(CLUMP* first, const CLUMP* end) {
    std::vector<GRPNCH> pairs;
    for (CLUMP& clump : ClumpRun(first, end)) {
      CLUMPGRP* group = clump.groups.front();
      pairs.push_back({group, group->choices.back()});
    }
    return pairs;
  }

  ClumpLine line{{"#.#...#.#...#.#"}, 2};
};

TEST_F(Words, SpanTheSpacesBelowTheLimit) {
  line.break_words(4, CLUMP_SPACE::possible);
  WORDBRK& first = line.word_break(0);
  EXPECT_EQ(first.make_wordgrp(CLUMP_SPACE::possible), &line.word(0));
  const WORDGRP* whole = first.make_wordgrp(CLUMP_SPACE::definite);
  EXPECT_EQ(whole->break_count, 3);
  EXPECT_EQ(whole->box, I2BOX(0, 0, 30, 2));
  EXPECT_EQ(whole->end_break, &line.word_break(3));
  EXPECT_EQ(total_word_weight(whole->first_clump(), whole->end_clump()), 6 * 8);

  make_default_wordgrps(CLUMP_SPACE::probable, line.regions());
  EXPECT_EQ(first.words.size(), 2);
  EXPECT_TRUE(first.end_clump->groups.front()->choices.back()->flag(CLASS_CH_FLAGS::optimal)) << "read as no space";
  EXPECT_TRUE(whole->end_clump()->first_choice()->flag(CLASS_CH_FLAGS::optimal));

  set_numeric_flags(line.regions());
  EXPECT_FALSE(line.word(0).flag(WORDGRP_FLAGS::numeric));
  EXPECT_TRUE(line.word(1).flag(WORDGRP_FLAGS::numeric));
  EXPECT_FALSE(line.word(2).flag(WORDGRP_FLAGS::numeric));
}

TEST_F(Words, ADestroyedBreakTakesItsClumpsAndOneSpace) {
  line.break_words(4);
  line.word_break(1).destroy(line.region());
  EXPECT_EQ(line.region().wordbrks.size(), 3);
  EXPECT_EQ(line.clumps().size(), 6);
  EXPECT_EQ(line.region().children.size(), 4);
  EXPECT_EQ(line.word(0).end_break, &line.word_break(1));
  EXPECT_EQ(line.word_break(0).end_clump->single_group()->end, line.word_break(1).first_clump);

  line.clump(3).destroy(line.region(), -1);
  const CLUMP* closing = line.clump(2).destroy(line.region(), -1);
  EXPECT_EQ(line.word_break(0).end_clump, closing);
  EXPECT_EQ(line.text_line().end_clump, closing);
  EXPECT_EQ(line.text_line().last_word, &line.word_break(0));
  EXPECT_TRUE(line.word_break(0).assert_integrity());
}

TEST_F(Words, AHypothesisCrossesALineEndOnlyAfterAHyphen) {
  line.break_words(4, CLUMP_SPACE::possible);
  line.word_break(0).end_clump->set_flag(CLUMP_FLAGS::line_end);
  line.word_break(1).end_clump->set_flag(CLUMP_FLAGS::line_end);
  WORD_CH word;
  EXPECT_FALSE(word.setup(first_choices(&line.clump(2), line.word(2).end_clump())));

  std::vector<GRPNCH> pairs = first_choices(&line.clump(0), line.word(1).end_clump());
  CLASS_CH joint(CLASSIFIER_NAME::SYSTEM, 0, u'|');
  pairs.insert(pairs.begin() + 1, {nullptr, &joint});
  EXPECT_TRUE(word.setup(pairs));
  EXPECT_EQ(word.string(), u"a-20");
  EXPECT_EQ(word.compound_string(), u"a|-20");
  EXPECT_EQ(word.grp_count(), 5);
  EXPECT_EQ(word[5].group, nullptr);
  EXPECT_TRUE(word.setup_str());
  EXPECT_EQ(word.compound_string(), u"a-20");
}

TEST_F(Words, ValuedHypothesesComeFirst) {
  WORD_CH_LIST list;
  const auto insert = [&](int clump, int score, bool valued) {
    auto word = std::make_unique<WORD_CH>();
    word->setup(first_choices(&line.clump(clump), line.clump(clump).next()));
    word->class_lp = score;
    word->set_flag(WORD_CH_FLAGS::valued, valued);
    return insert_word_into_poset(std::move(word), list);
  };
  WORD_CH* unvalued = insert(0, 0, false);
  WORD_CH* repeat = insert(0, -9, true);
  WORD_CH* best = insert(0, -5, true);
  WORD_CH* equal = insert(2, -5, true);
  EXPECT_EQ(list.pointers(), (std::vector{best, equal, repeat, unvalued}));
  for (const WORD_CH& word : list) EXPECT_EQ(word.flag(WORD_CH_FLAGS::duplicate), &word == repeat);
}

TEST(ViterbiMapping, SortsLettersAndSigns) {
  const std::pair<char16_t, VITCHMAP> cases[] = {
      {u'A', {2, 3, 2, 2}},   {u'l', {18, 14, 3, 2}}, {u'ä', {3, 33, 3, 2}},
      {u'Ü', {2, 55, 2, 2}},  {u'ß', {3, 56, 3, 2}},  {u'ż', {3, 66, 3, 2}},
      {u'Ā', {2, 3, 2, 2}},   {u'ĸ', {3, 13, 3, 2}},  {u'Ň', {2, 16, 2, 2}},
      {u'Œ', {2, 17, 2, 2}},  {u'š', {3, 21, 3, 2}},  {u'Ŵ', {2, 23, 2, 2}},
      {u'Ÿ', {2, 27, 2, 2}},  {u'Ω', {2, 0, 2, 2}},   {u'€', {8, 0, 8, 0}},
      {u'–', {19, 0, 20, 0}}, {u'\'', {5, 2, 5, 3}},  {u'×', {}},
  };
  for (const auto& [ch, classes] : cases) EXPECT_EQ(viterbi_mapping(ch), classes) << int{ch};
}

}  // namespace
}  // namespace zelk::test
