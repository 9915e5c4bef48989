/*
 * Checks how letter heights measured in words are pooled in a list of records, so that like sizes
 * share a record and the best supported one stands first. A record holds an x-height and a cap
 * height, each with a count and a sum of squares; a negative count means that it is still open
 * which of the two heights was measured. The tests build records with word(), feed them in through
 * add_height_evidence() and read the counts back to see where the evidence went. The rest match,
 * prune or measure records directly.
 */
#include "engine/layout/records/height_word.h"

#include <gtest/gtest.h>

#include "host/base/histogram.h"

namespace zelk {
namespace {

BK_WORD word(double xheight, int x_count, double capheight, int cap_count) {
  BK_WORD result;
  result.xheight = xheight;
  result.xheight_count = x_count;
  // The sum fits samples of exactly one height, so they have no spread. The count may be negative,
  // and abs keeps the sum positive: 3 open samples of 20 give 1200.
  result.xheight_sumsq = std::abs(x_count) * xheight * xheight;
  result.capheight = capheight;
  result.capheight_count = cap_count;
  result.capheight_sumsq = std::abs(cap_count) * capheight * capheight;
  return result;
}

std::pair<int, int> counts(const BK_WORD* word) { return {word->xheight_count, word->capheight_count}; }

TEST(HeightWord, LikeSizesPoolAndOthersQueueByEvidence) {
  BK_WORD_LIST list;
  word(20, 6, 28, 2).add_height_evidence(list);
  word(40, 20, 56, 9).add_height_evidence(list);
  word(21, 2, 28, 2).add_height_evidence(list);
  ASSERT_EQ(list.size(), 2);
  EXPECT_EQ(list.front()->xheight, 40);
  // The mean is weighted by counts: (6 * 20 + 2 * 21) / 8 = 20.25.
  EXPECT_EQ(list.back()->xheight, 20.25);
  EXPECT_EQ(counts(list.back()), std::pair(8, 4));
  EXPECT_EQ(find_word_by_xheight(list, 19), list.back());
  EXPECT_EQ(find_word_by_xheight(list, 23), nullptr);
}

TEST(HeightWord, UnresolvedHeightJoinsWhicheverHeightItMatches) {
  const std::pair<BK_WORD, std::pair<int, int>> cases[] = {
      {word(20, -3, 0, 0), {13, 10}}, {word(28, -3, 0, 0), {10, 13}},   {word(0, 0, 20, -3), {13, 10}},
      {word(0, 0, 28, -3), {10, 13}}, {word(20, -3, 28, -2), {13, 12}}, {word(14, -1, 20, -3), {13, 10}},
      {word(50, -3, 0, 0), {10, 10}},
  };
  for (const auto& [unresolved, expected] : cases) {
    BK_WORD_LIST list;
    word(20, 10, 28, 10).add_height_evidence(list);
    unresolved.add_height_evidence(list);
    ASSERT_EQ(list.size(), 1);
    EXPECT_EQ(counts(list.front()), expected);
  }
}

TEST(HeightWord, WordWithBothHeightsUnitesTheirTwoRecords) {
  BK_WORD_LIST list;
  word(20, 5, 0, 0).add_height_evidence(list);
  word(0, 0, 28, 4).add_height_evidence(list);
  // Fits the first record by its x-height and the second by its cap height, which shows that they
  // belong together.
  word(20, 1, 28, 1).add_height_evidence(list);
  ASSERT_EQ(list.size(), 1);
  EXPECT_EQ(counts(list.front()), std::pair(6, 5));
}

TEST(HeightWord, HeightThatFitsBothWaysResolvesTheWord) {
  BK_WORD_LIST list;
  word(20, 9, 28, 9).add_height_evidence(list);
  word(14, 5, 20, 5).add_height_evidence(list);
  // The 20 alone would fit the x-height of the first record or the cap height of the second. The
  // 27 is near 28 only, which decides for the first and turns the counts positive.
  BK_WORD unresolved = word(20, -4, 27, -1);
  EXPECT_EQ(match_height_word_in_list(unresolved, list), list.front());
  EXPECT_EQ(counts(&unresolved), std::pair(4, 1));
}

TEST(HeightWord, PruningNeverEmptiesAList) {
  BK_WORD_LIST list;
  list.push_back(word(20, -3, 27, -1).copy());
  list.push_back(word(20, -2, 0, 0).copy());
  prune_height_words(list);
  ASSERT_EQ(list.size(), 1);
  // With nothing but open records in the list, their counts are pooled, 3 + 2 and 1, and taken as
  // settled.
  EXPECT_EQ(counts(list.front()), std::pair(5, 1));
}

TEST(HeightWord, ClassedSamplesWeighMore) {
  HISTOGRAM all(0, 50);
  HISTOGRAM classed(0, 50);
  for (const int height : {19, 21, 30}) all.add(height);
  classed.add(21);
  BK_WORD measured;
  measured.compute_xheight_in_range(20, &classed, all, 0.1);
  measured.compute_capheight_in_range(40, nullptr, all, 0.1);
  EXPECT_EQ(counts(&measured), std::pair(6, 0));
  // The range of 10 percent around 20 admits 19 and 21. The classed 21 weighs five times: (19 + 5
  // * 21) / 6 = 124 / 6.
  EXPECT_NEAR(measured.xheight, 124.0 / 6, 1e-9);
  // No sample is near 40, so the count is 0 and the height keeps the value asked for.
  EXPECT_EQ(measured.capheight, 40);
}

}  // namespace
}  // namespace zelk
