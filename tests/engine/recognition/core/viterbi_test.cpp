/*
 * Checks the scoring of three-character contexts by a class model, and the searches that pick the
 * best reading from a lattice of letter choices. The model tests parse bytes, either from the
 * trainer's counts or laid out by hand, and compare single scores. The search tests offer rival
 * letters at chosen scores and look at which string wins. The Viterbi test needs the trained data,
 * so it loads that first.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "engine/recognition/core/viterbi/beam_search.h"
#include "engine/recognition/core/viterbi/top_choice_words.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/probability_tree.h"
#include "tests/engine/recognition/core/lattice.h"
#include "training/viterbi/class_counts.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;
constexpr auto shapes = ViterbiAlphabet::shapes;

TEST(ClassModel, ReadsWhatTheTrainerWritesAndRefusesDamage) {
  training::ClassCounts counts;
  // The share of the zero is 3000 / (3000 + 1000) = 0.75. The question below has a 7 where the
  // tokens have a 2, so digits like these must share a class, while 0 and 1 stay apart.
  counts.add_token(u"20", 3000);
  counts.add_token(u"21", 1000);
  std::vector<std::uint8_t> file = counts.model_file();
  const auto model = ClassModel::parse(file);
  ASSERT_TRUE(model);
  EXPECT_NEAR(std::exp(model->score({u' ', u'7', u'0'}, {}, shapes) / lp_per_nat), 0.75, 0.03);
  // A capital O behind a digit was never counted, so it has to score far below the zero.
  EXPECT_LT(model->score({u' ', u'7', u'O'}, {}, shapes), -200000);

  EXPECT_FALSE(ClassModel::parse(std::span(file).first(file.size() - 1)));
  --file[0];  // one row more than the header allows
  EXPECT_FALSE(ClassModel::parse(file));
}

// Only the row of a space and a capital, with two cells; and English word ends that all score -7.
std::vector<std::uint8_t> sparse_file(std::uint8_t second_column) {
  DataWriter file;
  const auto empty_records = [&](int count) { file.write_all(std::vector<std::int16_t>(count, ClassModel::no_data)); };
  const auto record = [&](std::int16_t value, std::int8_t count) {
    file.write(value);
    file.write(count);
  };
  // The 2 matches the two cells of the sparse row, and the 625 the 25 rows of 25 cells in the
  // language block.
  file.write_all(std::array<std::int32_t, 4>{132, 2, 625, 1});
  empty_records(1);
  record(0, 1);
  file.write(std::uint8_t{2});
  record(-100, 2);
  // The columns of a row must rise and stay below 25. With 2 in front, 3 is accepted, 1 is out of
  // order and 25 lies past the end.
  file.write_all(std::array<std::uint8_t, 2>{2, second_column});
  file.write_all(std::array<std::int16_t, 2>{-20, -3});
  empty_records(23 + 67 + 35);
  file.write(LANGUAGES::english);
  for (int row = 0; row < 25; ++row) {
    record(0, -25);
    file.write_all(std::vector<std::int16_t>(25, -7));
  }
  empty_records(67 + 35 + 4);
  return file.bytes();
}

TEST(ClassModel, ReadsSparseRowsAndLanguageBlocks) {
  const auto model = ClassModel::parse(sparse_file(3));
  ASSERT_TRUE(model);
  // Stored values are tenths of the score: -100 for the row and -3 for its second cell make -103,
  // times 10 is -1030. The row of a small letter is missing altogether.
  EXPECT_EQ(model->score({u' ', u'A', u'b'}, {}, shapes), -1030);
  EXPECT_EQ(model->score({u' ', u'a', u'b'}, {}, shapes), -600000);
  // The English block gives 0 for the row and -7 for the cell, hence -70. German has no block, so
  // the row's -1000 stays and -300000 stands in for the cell.
  EXPECT_EQ(model->score({u' ', u'A', u' '}, LANGUAGES::english, shapes), -70);
  EXPECT_EQ(model->score({u' ', u'A', u' '}, LANGUAGES::german, shapes), -301000);
  EXPECT_FALSE(ClassModel::parse(sparse_file(25)));
  EXPECT_FALSE(ClassModel::parse(sparse_file(1)));
}

TEST(ViterbiSearch, TheTrainedModelSettlesLookAlikes) {
  ASSERT_TRUE(read_vtdata());
  for (const auto& [read, meant] :
       {std::pair(u"2O1O", u"2010"), {u"wi11", u"will"}, {u"heIIo", u"hello"}, {u"lO", u"10"}}) {
    for (const ViterbiWeights weights : {ViterbiWeights{.shape = 0.2f}, ViterbiWeights{.letter = 0.5f}}) {
      Lattice word(read);
      // The loop ends at the terminating zero of the literal. The letters that were read stay in
      // the lattice, so the language has to decide between the two.
      for (int i = 0; meant[i]; ++i) offer(word.group(i), meant[i], -1500);
      WORD_CH_LIST readings;
      ASSERT_EQ(viterbi_search(LANGUAGES::english, weights, word.first(), word.end(), 2, 20, readings), 2);
      EXPECT_EQ(readings.front()->string(), meant);
      const auto value = [&](const WORD_CH* reading) {
        return value_viterbi_word(*reading, LANGUAGES::english, weights, word.first(), word.end());
      };
      EXPECT_GT(value(readings.front()), value(readings.back()));
      // The search hangs its states on the clumps and must take them off again, or a later search
      // would start from them.
      EXPECT_TRUE(word.end()->viterbi_states.empty());
    }
  }
}

TEST(TopChoiceWords, TakeTheBestSegmentationOrNothing) {
  Lattice word(u"rn a", CLUMP_SPACE::possible);
  // The end of a group is the clump behind it, so this one covers the "r" and the "n".
  offer(*word.clump(0).join(word.clump(1).next()), u'm', -500);
  EXPECT_EQ(top_choice_search(word.first(), word.end())->string(), u"ma");
  // A line end inside the stretch leaves no top choice at all, rather than a shorter one.
  word.word_break(0).end_clump->set_flag(CLUMP_FLAGS::line_end);
  EXPECT_FALSE(top_choice_search(word.first(), word.end()));
}

TEST(TopChoiceWords, LetterSearchesAllowFewMarks) {
  Lattice word(u"(A8),");
  EXPECT_FALSE(top_alpha_search(word.first(), word.end()));
  // Clump 2 is the 8. The letter search takes the better "s"; the capital search has to pass over
  // it for the "B".
  offer(word.group(2), u's', -5000);
  offer(word.group(2), u'B', -9000);
  EXPECT_EQ(top_alpha_search(word.first(), word.end())->string(), u"(As),");
  EXPECT_EQ(top_cap_search(word.first(), word.end())->string(), u"(AB),");
  // Three marks are accepted around two letters above, but not in a row behind a single one.
  Lattice three_marks(u"a...");
  EXPECT_FALSE(top_alpha_search(three_marks.first(), three_marks.end()));
}

}  // namespace
}  // namespace zelk::test
