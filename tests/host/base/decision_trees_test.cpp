/*
 * Checks that the answers of several decision trees, stored one after another, are added up.
 */
#include "host/base/decision_trees.h"

#include <gtest/gtest.h>

#include <limits>

namespace zelk {
namespace {

TEST(DecisionTrees, WalksFromTreeToTree) {
  constexpr std::uint16_t height = 0;
  // Input 0 gives -3 + 8 = 5. An input equal to a limit goes to the upper leaf: 0.25 gives -3 +
  // 16. NaN goes up in the first tree and down in the second, whose flag says so: 2 + 8.
  const DecisionTrees trees{
      {.value = 0.5f, .input = height, .distance = 2},
      {.value = -3, .distance = 2},
      {.value = 2},
      {.value = 0.25f, .input = height | TreeNode::unknown_is_below, .distance = 2},
      {.value = 8, .distance = 2},
      {.value = 16},
  };
  const auto answer_for = [&](float input) { return answer_of(trees, {&input, 1}); };
  EXPECT_EQ(answer_for(0), 5);
  EXPECT_EQ(answer_for(0.25f), 13);
  EXPECT_EQ(answer_for(0.5f), 18);
  EXPECT_EQ(answer_for(std::numeric_limits<float>::quiet_NaN()), 10);
}

}  // namespace
}  // namespace zelk
