// Grows a probability tree that answers as a given estimate does, wherever that matters.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "engine/recognition/langpack/probability_tree.h"
#include "training/langpack/samples.h"

namespace zelk::training {

struct TreePlan {
  TreeId tree;
  std::span<const int> dims;
  int tables = 1;
  int default_table = 0;   // stands in for those that were seldom asked
  std::vector<int> kin{};  // tables so alike that a seldom asked one answers as the others do on average
  double word_cost = 0;    // the log-likelihood, in nats, that each word of the tree must gain
  int neighbours = 0;      // of each key that came up, so many that differ in one digit are answered as well
};

using Estimate = std::function<double(const Question&)>;

// The samples say how often each question comes up. Those of other trees with the same keys count a little.
TREE_PROB grow_tree(const TreePlan& plan, std::span<const Sample> samples, const Estimate& probability);

}  // namespace zelk::training
