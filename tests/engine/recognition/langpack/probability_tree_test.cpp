/*
 * Checks that log-probability tables still answer correctly after serialization and that damaged
 * trees cannot mislead a lookup. The lookup tests build a model, pass it through through_a_stream
 * and query the copy, so writing, reading and lookup are tested together. sample_tree supplies the
 * shared tree, which is also the input for the bit flips and for the set of trees.
 */
#include "engine/recognition/langpack/probability_tree.h"

#include <gtest/gtest.h>

#include "engine/recognition/langpack/probability_tables.h"
#include "host/base/bit_serial.h"

namespace zelk {
namespace {

// Digits (4, 3, 5). Table 1 branches on the first digit and, under its value 2, on the second; table 2 shares it.
TREE_PROB sample_tree() {
  // The 60 features are 4 * 3 * 5 digit combinations, first digit most significant: 37 = 2 * 15 +
  // 1 * 5 + 2 has digits (2, 1, 2).
  TREE_PROB tree(3, 60, std::vector{4, 3, 5}, 1e-6);
  tree.setup(0, std::vector<TreeWord>{2, lp_leaf(-1), lp_leaf(-2), lp_leaf(-3), lp_leaf(-4), lp_leaf(-5)});
  // The 5 is the index of the second node in this vector. Feature 37 takes it for its first digit
  // 2, and its second digit 1 then selects -21.
  tree.setup(1, std::vector<TreeWord>{0, lp_leaf(-10), lp_leaf(-11), 5, lp_leaf(-13),  //
                                      1, lp_leaf(-20), lp_leaf(-21), lp_leaf(-22)});
  tree.setup(2, 1);
  tree.allocate_subtrees(1);
  // Index 2 is the leaf -11, reached by features 15 to 29.
  tree.subtreeize_leaf(1, 2, 0);
  SUB_TREE_PROB& refinement = tree.access_subtree(0);
  refinement.create(2, 1, std::vector{1}, 1e-6);
  refinement.setup(0, std::vector<TreeWord>{0, lp_leaf(-100)});
  refinement.setup(1, std::vector<TreeWord>{0, lp_leaf(-101)});
  return tree;
}

template <class Model>
Model through_a_stream(const Model& model) {
  BIT_SERIAL out;
  model.serialize(out);
  BIT_SERIAL in(out.bytes());
  Model copy;
  EXPECT_TRUE(copy.deserialize(in));
  return copy;
}

TEST(ProbabilityTree, LooksUpDigitsDefaultsAndRefinements) {
  TREE_PROB tree = through_a_stream(sample_tree());
  const struct {
    // Out-of-range features are clamped, so 1000 acts as 59 and ends at -5.
    int table, feature, table2, lp;
  } cases[] = {{0, 37, 0, -3},  {1, 37, 0, -21},  {2, 37, 0, -21},  {-1, 37, 0, -21},
               {3, -5, 0, -10}, {0, 1000, 0, -5}, {1, 15, 1, -101}, {1, 15, 7, -100}};
  for (const auto& test : cases) EXPECT_EQ(tree.ch_to_lp(test.table, test.feature, test.table2), test.lp);
  EXPECT_EQ(tree.access_subtree(0).old_leaf, -11);
  tree.set_default(0);
  tree.limit_tables(1);
  EXPECT_EQ(tree.ch_to_lp(1, 37), -3);
  EXPECT_EQ(through_a_stream(TREE_PROB()).ch_to_lp(1, 37), 0);
}

TEST(ProbabilityTree, ADamagedFileIsRefusedOrHarmless) {
  BIT_SERIAL out;
  sample_tree().serialize(out);
  int refused = 0;
  for (std::size_t bit = 0; bit < out.bytes().size() * 8; ++bit) {
    std::vector<std::uint8_t> bytes = out.bytes();
    bytes[bit / 8] ^= 1 << bit % 8;
    BIT_SERIAL in(bytes);
    TREE_PROB tree;
    refused += !tree.deserialize(in);
    for (int feature = 0; feature <= 60; ++feature) ASSERT_LE(tree.ch_to_lp(feature % 4, feature, 1), 0);
  }
  EXPECT_GT(refused, 0);

  TREE_PROB circular(1, 1, std::vector{1}, 0);
  // The child 0 points back to the root, so a lookup would never reach a leaf.
  circular.setup(0, std::vector<TreeWord>{0, 0});
  BIT_SERIAL circular_out;
  circular.serialize(circular_out);
  BIT_SERIAL in(circular_out.bytes());
  EXPECT_FALSE(circular.deserialize(in));
}

TEST(ProbabilityTables, DenseTableMapsSpecialScores) {
  LOG_PROB built(1, 2, 4, 0.25);
  // 0.001 is raised to the floor 0.25. Each halving costs 24660, hence -49320 for score 126.
  built.setup(1, 0, std::vector{1.0, 0.75, 0.5, 0.001});
  built.setup(0, 0, 1);
  const LOG_PROB table = through_a_stream(built);
  const std::pair<int, int> cases[] = {{-3, 0}, {90, -10235}, {125, -24660}, {126, -49320}, {127, -262144}};
  for (const auto& [score, lp] : cases) EXPECT_EQ(table.ch_to_lp(9, score, 5), lp);
}

TEST(ProbabilityTables, UnknownKeysTakeTheDefaultTree) {
  TREE_PROB_SET built(3, 2);
  built.setup(0, TREE_PROB());
  built.setup(1, sample_tree());
  built.setup(2, 1);
  const TREE_PROB_SET set = through_a_stream(built);
  EXPECT_EQ(set.ch_to_lp(0, 1, 37), 0);
  EXPECT_EQ(set.ch_to_lp(9, 1, 37), -21);
}

}  // namespace
}  // namespace zelk
