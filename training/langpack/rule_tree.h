// Writes a probability tree's table from a rule in code.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "engine/recognition/langpack/probability_tree.h"

namespace zelk::training {

// The digits of a key, most significant first. The tree branches on exactly those that the rule looks at.
class RuleKey {
 public:
  explicit RuleKey(std::size_t digit_count) : digits_(digit_count) {}

  int operator[](int index) const;

 private:
  friend class RuleCompiler;

  std::vector<std::optional<int>> digits_;
  mutable std::optional<int> first_open_digit_;
};

using Rule = std::function<double(const RuleKey&)>;

std::vector<TreeWord> table_by_rule(std::span<const int> dims, const Rule& probability);

}  // namespace zelk::training
