// Grows trees that each mend what is left of the errors of those before them.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "host/base/decision_trees.h"
#include "reader/mending/look_alikes/doubts.h"

namespace zelk::training {

struct BoostingExample {
  std::vector<float> inputs;    // unknown ones are no numbers
  reader::Likelihoods start{};  // what is known of the readings without the trees
  std::size_t reading = 0;
  float weight = 1;
};

struct BoostingPlan {
  int rounds = 120;  // each grows a tree for every reading
  int leaves = 12;
  float learning_rate = 0.08f;
  float smallest_leaf = 4;  // by how much its examples are in doubt
  float caution = 25;       // draws the answers of small leaves towards 0
};

// The trees of each reading.
std::vector<DecisionTrees> boost(std::span<const BoostingExample> examples, std::size_t readings,
                                 const BoostingPlan& plan);

}  // namespace zelk::training
