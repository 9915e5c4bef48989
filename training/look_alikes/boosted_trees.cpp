/*
 * Boosts decision trees for a choice among several readings, with one sequence of trees for each.
 * The inputs are sorted into bins once, and all rounds share them. A round first derives every
 * example's slopes and bends from the running sums of all readings, and then grows one tree per
 * reading in parallel. Each tree adds its answers to its own reading's sums, so the trees of one
 * round don't see each other, while those of the next see them all.
 */
#include "training/look_alikes/boosted_trees.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numeric>

#include "training/corpus/parallel.h"

namespace zelk::training {
namespace {

// At most 62 limits are made, so the known values use bins 1 to 63 and a bin fits in a byte.
constexpr int bins = 64;  // the first is for unknown values

// An input of all examples, by the bins that its values fall in.
struct BinnedInput {
  std::vector<float> limits;  // bin n + 1 holds what lies below limit n and not below the one before
  std::vector<std::uint8_t> bin_of;
};

BinnedInput binned(std::span<const BoostingExample> examples, std::size_t input) {
  std::vector<float> values;
  for (const BoostingExample& example : examples)
    if (!std::isnan(example.inputs[input])) values.push_back(example.inputs[input]);
  std::ranges::sort(values);
  BinnedInput result;
  for (std::size_t part = 1; part < bins - 1 && !values.empty(); ++part) {
    // The limits are quantiles, so the bins hold about equally many examples: of 630 values, the
    // first limit is the one at index 10.
    const float limit = values[values.size() * part / (bins - 1)];
    // A limit equal to the lowest value would have nothing below it. Dropping repeats keeps the
    // limits strictly rising, as the binary search below requires.
    if (limit > values.front() && (result.limits.empty() || limit > result.limits.back()))
      result.limits.push_back(limit);
  }
  for (const BoostingExample& example : examples) {
    const float value = example.inputs[input];
    // A value equal to a limit goes above it: with limits 2 and 5, the values 1, 2 and 5 fall in
    // bins 1, 2 and 3.
    const auto below = std::ranges::upper_bound(result.limits, value) - result.limits.begin();
    result.bin_of.push_back(std::isnan(value) ? 0 : static_cast<std::uint8_t>(below + 1));
  }
  return result;
}

// How the loss changes with the answer: its slope and its bend.
struct Pull {
  double slope = 0;
  double bend = 0;

  Pull& operator+=(const Pull& other) {
    slope += other.slope;
    bend += other.bend;
    return *this;
  }
  friend Pull operator-(Pull a, const Pull& b) { return {a.slope - b.slope, a.bend - b.bend}; }
};

struct Split {
  double gain = 0;
  std::size_t input = 0;
  std::size_t limit = 0;  // its number
  bool unknown_is_below = false;
};

struct Branch {
  std::vector<std::uint32_t> examples;
  Pull pull;
  Split split;
  // Indices rather than pointers, because the list of branches moves as it grows.
  int below = -1;  // the branches that it has been split into
  int above = -1;
};

class TreeGrower {
 public:
  TreeGrower(std::span<const BinnedInput> inputs, std::span<const Pull> pulls, const BoostingPlan& plan)
      : inputs_(inputs), pulls_(pulls), plan_(plan) {}

  // Appends the tree, and adds its answers to the sums of the examples.
  void grow(DecisionTrees& trees, std::span<float> sums) {
    std::vector<std::uint32_t> all(pulls_.size());
    std::iota(all.begin(), all.end(), 0);
    add_branch(std::move(all));
    // Always splits the leaf that gains most, wherever it is in the tree. Each split turns one
    // leaf into two, so the count rises by one.
    for (int leaves = 1; leaves < plan_.leaves; ++leaves) {
      const auto best = std::ranges::max_element(
          branches_, {}, [](const Branch& branch) { return branch.below < 0 ? branch.split.gain : 0; });
      // Branches already split count as 0 in the search, so finding one of them means that no leaf
      // has anything left to gain.
      if (best->below >= 0 || best->split.gain <= 0) break;
      part(best - branches_.begin());
    }
    const std::size_t start = trees.size();
    write(0, trees, sums);
    // The distance of an answer leads just past the end of its tree, where the next one will
    // start: an answer at 4 in a tree that ends before 7 gets 3. This has to wait until the whole
    // tree is written. It relies on new nodes being marked as answers by default, since write sets
    // the input of branches alone.
    for (std::size_t at = start; at < trees.size(); ++at)
      if (trees[at].input == TreeNode::answer) trees[at].distance = static_cast<std::uint16_t>(trees.size() - at);
  }

 private:
  // Twice the loss that the best single answer saves, to second order. The caution shrinks it
  // where there is little evidence: slope 4 and bend 2 with a caution of 1 give 16 / 3 = 5.3.
  double worth(const Pull& pull) const { return pull.slope * pull.slope / (pull.bend + plan_.caution); }

  int add_branch(std::vector<std::uint32_t> examples) {
    Branch branch{.examples = std::move(examples), .pull = {}, .split = {}};
    for (const std::uint32_t example : branch.examples) branch.pull += pulls_[example];
    branch.split = best_split(branch);
    branches_.push_back(std::move(branch));
    return static_cast<int>(branches_.size()) - 1;
  }

  Split best_split(const Branch& branch) const {
    // A split must gain more than this to be taken at all.
    Split best{.gain = 1e-3};
    bool is_found = false;
    // Leaf size is measured in bend, not in examples. With less than twice the minimum, one side
    // would always be too small.
    if (branch.pull.bend < 2 * plan_.smallest_leaf) return {};
    for (std::size_t input = 0; input < inputs_.size(); ++input) {
      // Summing by bin first means that the examples are visited once per input and not once per
      // limit.
      std::array<Pull, bins> sums{};
      const std::uint8_t* bin_of = inputs_[input].bin_of.data();
      for (const std::uint32_t example : branch.examples) sums[bin_of[example]] += pulls_[example];
      Pull known_below;
      for (std::size_t limit = 0; limit < inputs_[input].limits.size(); ++limit) {
        known_below += sums[limit + 1];
        // Examples with an unknown value are tried on both sides. On equal gain the first choice
        // stays, so without unknown values they go above.
        for (const bool unknown_is_below : {false, true}) {
          Pull below = known_below;
          if (unknown_is_below) below += sums[0];
          // What is not below is above, so no second sum is needed.
          const Pull above = branch.pull - below;
          if (below.bend < plan_.smallest_leaf || above.bend < plan_.smallest_leaf) continue;
          const double gain = worth(below) + worth(above) - worth(branch.pull);
          if (gain <= best.gain) continue;
          best = {.gain = gain, .input = input, .limit = limit, .unknown_is_below = unknown_is_below};
          is_found = true;
        }
      }
    }
    return is_found ? best : Split{};
  }

  void part(std::size_t number) {
    const Split split = branches_[number].split;
    std::vector<std::uint32_t> below;
    std::vector<std::uint32_t> above;
    for (const std::uint32_t example : branches_[number].examples) {
      const std::size_t bin = inputs_[split.input].bin_of[example];
      // Must agree with best_split, where limit n has bins 1 to n + 1 below it.
      const bool is_below = bin == 0 ? split.unknown_is_below : bin <= split.limit + 1;
      (is_below ? below : above).push_back(example);
    }
    const int first = add_branch(std::move(below));
    const int second = add_branch(std::move(above));
    // The links are set after both additions and through the index, since add_branch may move the
    // list.
    branches_[number].below = first;
    branches_[number].above = second;
  }

  void write(int number, DecisionTrees& trees, std::span<float> sums) const {
    const Branch& branch = branches_[number];
    const std::size_t at = trees.size();
    // The node is addressed by its index from here on, as the recursion appends to the same list.
    trees.emplace_back();
    if (branch.below < 0) {
      // A Newton step against the slope, shortened by the caution and the learning rate.
      const auto answer =
          static_cast<float>(-plan_.learning_rate * branch.pull.slope / (branch.pull.bend + plan_.caution));
      trees[at].value = answer;
      // The leaf still knows its examples, so their sums are updated without running the tree.
      for (const std::uint32_t example : branch.examples) sums[example] += answer;
      return;
    }
    const Split& split = branch.split;
    trees[at].value = inputs_[split.input].limits[split.limit];
    // The flag shares a field with the input's number, so that number must not reach the flag's
    // bit.
    trees[at].input =
        static_cast<std::uint16_t>(split.input | (split.unknown_is_below ? TreeNode::unknown_is_below : 0));
    write(branch.below, trees, sums);
    // The branch below directly follows its parent; the distance tells where the one above begins,
    // which is known only now.
    trees[at].distance = static_cast<std::uint16_t>(trees.size() - at);
    write(branch.above, trees, sums);
  }

  std::span<const BinnedInput> inputs_;
  std::span<const Pull> pulls_;
  const BoostingPlan& plan_;
  std::vector<Branch> branches_;
};

}  // namespace

std::vector<DecisionTrees> boost(std::span<const BoostingExample> examples, std::size_t readings,
                                 const BoostingPlan& plan) {
  std::vector<DecisionTrees> trees(readings);
  // Callers still get one empty sequence per reading, and front() below is not called on nothing.
  if (examples.empty()) return trees;
  std::vector<BinnedInput> inputs(examples.front().inputs.size());
  const int threads = static_cast<int>(readings);
  parallel_for(inputs.size(), threads, [&](std::size_t input) { inputs[input] = binned(examples, input); });

  std::vector<std::vector<float>> sums(readings);
  for (std::size_t reading = 0; reading < readings; ++reading)
    for (const BoostingExample& example : examples) sums[reading].push_back(example.start[reading]);

  std::vector<std::vector<Pull>> pulls(readings, std::vector<Pull>(examples.size()));
  for (int round = 0; round < plan.rounds; ++round) {
    for (std::size_t index = 0; index < examples.size(); ++index) {
      // Subtracting the highest sum keeps the exponentials at 1 or less, so they can't overflow,
      // and the total is at least 1.
      float highest = sums[0][index];
      for (const std::vector<float>& of_reading : sums) highest = std::max(highest, of_reading[index]);
      double total = 0;
      for (const std::vector<float>& of_reading : sums) total += std::exp(of_reading[index] - highest);
      for (std::size_t reading = 0; reading < readings; ++reading) {
        const double share = std::exp(sums[reading][index] - highest) / total;
        const double weight = examples[index].weight;
        // Slope and bend of the softmax loss. With three readings at equal sums the share is 1/3,
        // so at weight 1 the right reading gets slope -2/3, the others 1/3, and all get bend 2/9.
        pulls[reading][index] = {weight * (share - (examples[index].reading == reading ? 1 : 0)),
                                 weight * share * (1 - share)};
      }
    }
    // Each task writes to the trees and sums of its own reading and merely reads the shared
    // inputs, so no locks are needed.
    parallel_for(readings, threads, [&](std::size_t reading) {
      TreeGrower(inputs, pulls[reading], plan).grow(trees[reading], sums[reading]);
    });
  }
  return trees;
}

}  // namespace zelk::training
