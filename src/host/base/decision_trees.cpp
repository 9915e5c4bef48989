/*
 * Sums the answers of trees stored end to end in one vector, and reads and writes that vector. The
 * walk checks no bounds itself. It relies on the soundness test that read_trees applies, and on
 * getting as many inputs as were named there.
 */
#include "host/base/decision_trees.h"

#include <cmath>

namespace zelk {
namespace {

constexpr std::size_t input_of(const TreeNode& node) { return node.input & ~TreeNode::unknown_is_below; }

bool are_sound(const DecisionTrees& trees, std::size_t inputs) {
  for (std::size_t at = 0; at < trees.size(); ++at) {
    const TreeNode& node = trees[at];
    const std::size_t next = at + node.distance;
    const bool is_answer = node.input == TreeNode::answer;
    if (node.distance == 0 || !std::isfinite(node.value)) return false;
    // An answer may step exactly to the end but a question may not, so the last node must be an
    // answer.
    if (is_answer ? next > trees.size() : next >= trees.size() || input_of(node) >= inputs) return false;
  }
  return true;
}

}  // namespace

float answer_of(const DecisionTrees& trees, std::span<const float> inputs) {
  float sum = 0;
  for (std::size_t at = 0; at < trees.size();) {
    const TreeNode& node = trees[at];
    if (node.input == TreeNode::answer) {
      sum += node.value;
      at += node.distance;
    } else {
      const float input = inputs[input_of(node)];
      const bool unknown_is_below = (node.input & TreeNode::unknown_is_below) != 0;
      // With limit 5, input 4 goes to the next node and 5 moves on by `distance`; NaN follows the
      // flag.
      at += (std::isnan(input) ? unknown_is_below : input < node.value) ? 1 : node.distance;
    }
  }
  return sum;
}

DecisionTrees read_trees(DataReader& reader, std::size_t inputs) {
  DecisionTrees trees = reader.read_vector<TreeNode>(reader.read<std::uint32_t>());
  if (!reader.require(are_sound(trees, inputs))) trees.clear();
  return trees;
}

void write_trees(DataWriter& writer, const DecisionTrees& trees) {
  writer.write<std::uint32_t>(trees.size());
  writer.write_all(trees);
}

}  // namespace zelk
