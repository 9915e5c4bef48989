#include "training/pcc/perceptron.h"

#include <gtest/gtest.h>

namespace zelk::training {
namespace {

// No single layer can tell whether two inputs have the same sign, so the errors must flow back correctly.
TEST(Learner, LearnsWhatNeedsAHiddenLayer) {
  constexpr int batch_size = 64;
  Random random(1);
  Learner learner(random_perceptron(std::vector{64, 192, 64}, random), 2, batch_size);
  std::vector<int> labels(batch_size);
  float loss = 0;
  for (int step = 0; step < 200; ++step) {
    for (int example = 0; example < batch_size; ++example) {
      float* inputs = learner.inputs().row(example);
      inputs[3] = random.chance(0.5f) ? 1 : -1;
      inputs[60] = random.chance(0.5f) ? 1 : -1;
      labels[example] = inputs[3] == inputs[60];
    }
    loss = learner.step(labels, 0.005f);
  }
  EXPECT_LT(loss, 0.02);
}

}  // namespace
}  // namespace zelk::training
