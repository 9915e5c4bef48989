/*
 * Trains a small network on two inputs hidden in noise, whose label depends on whether they agree,
 * and checks that it still works after rounding to integers.
 */
#include <gtest/gtest.h>

#include "training/corpus/random.h"
#include "training/zpx/networks.h"

namespace zelk::training {
namespace {

TEST(ZpxNetworkTraining, TheIntegerNetworkLearnsWhatNoLineSeparatesAndScoresItHighly) {
  Random random(1);
  std::vector<NetExample> examples(2000);
  for (NetExample& example : examples) {
    for (std::uint8_t& input : example.inputs) input = random.below(40);
    const bool first = random.chance(0.5f);
    const bool second = random.chance(0.5f);
    // Noise below 40 plus 200 stays under 240 and so fits in a byte.
    example.inputs[3] += 200 * first;
    example.inputs[90] += 200 * second;
    example.code = first == second ? 'a' : 'b';
  }
  TrainedNet trained = train_zpx_net(examples, {.epochs = 80});
  EXPECT_GT(trained.right, 99);
  EXPECT_GT(trained.same_winner_after_rounding, 99);
  ASSERT_TRUE(zpx_net_eval(examples[0].inputs, trained.net));
  // The sums are ordered by letter from 'a', and the evaluation above must have filled them.
  EXPECT_GT(zpx_score_from_net(trained.net.sums()[examples[0].code - 'a']), 700);
}

}  // namespace
}  // namespace zelk::training
