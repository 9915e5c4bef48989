// The language model's trainer: its trees say what the samples say, and its labels follow the ink.

#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "engine/face/zelk.h"
#include "training/langpack/page_truth.h"
#include "training/langpack/sampler.h"
#include "training/langpack/smooth_estimate.h"
#include "training/langpack/tree_grower.h"

namespace zelk::training {
namespace {

// The tree must repeat its samples almost exactly, while the smooth estimate needs only to come
// near them. Both are built from the same questions, and the tree must also answer for a table and
// a neighbour that no sample has.
TEST(TreeGrower, AnswersAsItsSamplesDoAndGeneralisesBeyondThem) {
  // The key packs three digits with 3, 2 and 2 values, hence 12 keys. key / 4 is the first digit
  // and key % 2 the last: key 6 gives 1 and 0, so its truth is 0.5, and key 7 gives 0.2.
  constexpr std::array dims{3, 2, 2};
  constexpr int unseen_table = 3;
  constexpr int odd_neighbour = 2;
  const auto truth = [](const Question& question) {
    // One exception that depends on the neighbour, in table 1 only, forces the tree to ask about
    // table2 as well.
    if (question.table == 1 && question.table2 == odd_neighbour) return 0.05;
    return question.key / 4 == 0 ? 0.9 : question.key % 2 == 0 ? 0.5 : 0.2;
  };
  std::vector<Sample> samples;
  for (std::int16_t table = 1; table < unseen_table; ++table) {
    for (int key = 0; key < 12; ++key) {
      for (int table2 = 0; table2 < 4; ++table2) {
        const Question question{{}, table, key, table2};
        samples.push_back({question, {1000, static_cast<float>(1000 * truth(question))}});
      }
    }
  }
  const TREE_PROB exact = grow_tree({.tree = {}, .dims = dims, .tables = 4, .word_cost = 0.1}, samples, truth);
  const auto answer = [&](int table, int key, int table2) {
    // The tree answers with a scaled logarithm; dividing by the scale gives natural units, which
    // exp turns into a probability.
    return std::exp(exact.ch_to_lp(table, key, table2) / lp_per_nat);
  };
  const SmoothEstimate smooth(dims, samples);
  for (const auto& [question, tally] : samples) {
    EXPECT_NEAR(answer(question.table, question.key, question.table2), truth(question), 0.001);
    EXPECT_NEAR(probability_of(smooth.log_odds(question)), truth(question), 0.08);
  }
  // Both seen tables have 0.9 at key 0 when the neighbour is not the odd one, and the unseen table
  // must take that over.
  EXPECT_NEAR(answer(unseen_table, 0, 0), 0.9, 0.001);
  // An unknown neighbour must get the usual 0.9 and not the 0.05 of the exception.
  EXPECT_GT(answer(1, 0, 99), 0.5);
}

TEST(TreeGrower, JudgesASeldomSeenLetterByOthersOfItsKind) {
  constexpr std::array dims{2, 2};
  // table_count is 5, one past the last table, and serves below as a table number out of range.
  enum { unknown, first_letter, second_letter, rare_letter, rare_sign, table_count };
  const auto truth = [](const Question& question) {
    const double likely = question.table == unknown ? 0.1 : question.table == first_letter ? 0.9 : 0.95;
    return question.key == 0 ? likely : likely / 2;
  };
  std::vector<Sample> samples;
  // Neither rare table gets a sample, so its answers can come only from other tables.
  for (const std::int16_t table : {unknown, first_letter, second_letter}) {
    // The tallies count no right answers: the tree gets its probabilities from truth, and the
    // tallies only say how often each question was asked.
    for (int key = 0; key < 4; ++key) samples.push_back({{{}, table, key}, {1000, 0}});
  }
  // rare_sign is left out of the kin, so it may not borrow from the letters.
  const std::vector<int> letters{first_letter, second_letter, rare_letter};
  const TREE_PROB tree =
      grow_tree({.tree = {}, .dims = dims, .tables = table_count, .kin = letters, .word_cost = 0.001}, samples, truth);
  const auto answer = [&](int table, int key) { return std::exp(tree.ch_to_lp(table, key) / lp_per_nat); };
  // The two sampled letters have 0.9 and 0.95, with a mean of 0.925; at the other keys, half of
  // that is about 0.46.
  EXPECT_NEAR(answer(rare_letter, 0), 0.93, 0.01);
  EXPECT_NEAR(answer(rare_letter, 1), 0.46, 0.02);
  // A table without kin, or beyond the last one, is answered like unknown.
  for (const int stranger : {int{rare_sign}, int{table_count}}) EXPECT_NEAR(answer(stranger, 0), 0.1, 0.01);
}

TEST(PageTruth, CountsErrorsButNotMattersOfTaste) {
  // Two single quotes count as one double quote, and blanks at the ends, around the dash and
  // before the semicolon do not count.
  EXPECT_EQ(plain_form(u" ‘‘Well — yes ;” "), u"\"Well—yes;\"");
  // Reading rn as m costs two edits, one replacement and one deletion.
  EXPECT_EQ(edit_distance(u"modern", u"modem"), 2);
  EXPECT_EQ(edit_distance(u"", u"abc"), 3);
}

// The engine is started and stopped within each call, so the pages of one test do not share a
// running engine. The lesson is returned by value after the shutdown.
PageLesson lesson_of(const PageDesign& design) {
  PracticePage page;
  page.printed = render_page(
      u"The morning train was late again, and the summer visitors stood about the platform with their trunks, "
      u"wondering among themselves whether the mountain road might not have been the quicker way home.",
      design);
  page.scan.Create({page.printed.grey.width, page.printed.grey.height}, {}, 8);
  for (int y = 0; y < page.scan.height(); ++y)
    std::copy_n(page.printed.grey.row(y), page.scan.width(), page.scan.row(y));
  InitTarvo();
  InitRecognition();
  PageLesson lesson = learn_from(page);
  ShutdownRecognition();
  QuitTarvo();
  return lesson;
}

// Tallies are summed before dividing, so a question asked often weighs more than a rare one.
double share_right(const PageLesson& lesson, TreeId tree) {
  Tally sum;
  for (const auto& [question, tally] : lesson.samples)
    if (question.tree == tree) sum += tally;
  return sum.right / sum.asked;
}

// The same text is printed three times, and only tracking and degradation differ, so a change in
// the shares comes from the ink. The clean page sets the level that the other two must fall below.
TEST(Sampler, TellsWholeLettersFromTouchingAndBrokenOnes) {
  const PageLesson clean = lesson_of({.width = 1300, .tracking = 0.03f});
  EXPECT_EQ(clean.errors, 0);
  EXPECT_GT(share_right(clean, SEGP_TYPES::pre_joined), 0.9);
  EXPECT_GT(share_right(clean, SEGP_TYPES::pre_broken), 0.9);
  EXPECT_LT(share_right(clean, TreeId()), 0.01);

  // Tighter tracking and spread ink make neighbours touch, so fewer of the joined pieces are whole
  // letters.
  const PageLesson touching = lesson_of({.width = 1300, .tracking = -0.06f, .degradation = {.ink_spread = 0.5f}});
  EXPECT_LT(share_right(touching, SEGP_TYPES::pre_joined), 0.85);
  EXPECT_GT(share_right(touching, TreeId()), 0.1);

  // Wide tracking keeps the letters apart while thinned and blurred ink breaks them, so here the
  // broken pieces are less often right.
  const PageLesson broken = lesson_of(
      {.width = 1300, .tracking = 0.03f, .degradation = {.ink_spread = -0.5f, .blur = 0.8f, .threshold = 0.68f}});
  EXPECT_LT(share_right(broken, SEGP_TYPES::pre_broken), 0.8);
}

}  // namespace
}  // namespace zelk::training
