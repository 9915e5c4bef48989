// Trees of questions whose answers add up: what boosting has learnt from examples, and a data file holds.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "host/base/data_file.h"

namespace zelk {

// All steps lead forward: from a question to the next node if the input lies below the limit, or else to its second
// branch, and from an answer to the next tree.
struct TreeNode {
  static constexpr std::uint16_t answer = 0xFFFF;
  static constexpr std::uint16_t unknown_is_below = 0x8000;  // a flag of `input`

  float value = 0;               // the limit or the answer
  std::uint16_t input = answer;  // its number
  std::uint16_t distance = 1;    // to the second branch or the next tree

  bool operator==(const TreeNode&) const = default;
};

// The nodes of all trees, end to end.
using DecisionTrees = std::vector<TreeNode>;

// The sum of the trees' answers. An unknown input is no number (NaN).
float answer_of(const DecisionTrees& trees, std::span<const float> inputs);

// In a file, the number of nodes (32 bits) and the nodes. Reading fails the reader unless each tree can be walked to
// its end with so many inputs.
DecisionTrees read_trees(DataReader& reader, std::size_t inputs);
void write_trees(DataWriter& writer, const DecisionTrees& trees);

}  // namespace zelk
