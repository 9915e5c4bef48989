/*
 * Runs a rule on a partly open key, branches on the first open digit that it looks at and runs it
 * again for each value, until an answer rests on known digits alone and becomes a leaf.
 */
#include "training/langpack/rule_tree.h"

namespace zelk::training {

int RuleKey::operator[](int index) const {
  // Only the first open digit is noted; child() drops any answer that rests on the 0 returned for
  // it.
  if (!digits_.at(index) && !first_open_digit_) first_open_digit_ = index;
  return digits_[index].value_or(0);
}

class RuleCompiler {
 public:
  RuleCompiler(std::span<const int> dims, const Rule& rule) : dims_(dims), rule_(rule), key_(dims.size()) {}

  // Even a constant needs a node to be its root.
  std::vector<TreeWord> table() && {
    if (child() & tree_leaf_bit) branch_on(0);
    return std::move(words_);
  }

 private:
  TreeWord child() {
    key_.first_open_digit_.reset();
    const double probability = rule_(key_);
    return key_.first_open_digit_ ? branch_on(*key_.first_open_digit_) : lp_leaf(probability_to_lp(probability));
  }

  TreeWord branch_on(int digit) {
    const auto node = static_cast<TreeWord>(words_.size());
    words_.resize(node + 1 + dims_[digit]);
    words_[node] = digit;
    for (int value = 0; value < dims_[digit]; ++value) {
      key_.digits_[digit] = value;
      // The recursion may enlarge words_ and move it, so the slot is looked up after it returns.
      const TreeWord word = child();
      words_[node + 1 + value] = word;
    }
    // Left set, the digit would look known under the parent's next value, and the rule would not
    // branch on it there.
    key_.digits_[digit].reset();
    return node;
  }

  std::span<const int> dims_;
  const Rule& rule_;
  RuleKey key_;
  std::vector<TreeWord> words_;
};

std::vector<TreeWord> table_by_rule(std::span<const int> dims, const Rule& probability) {
  return RuleCompiler(dims, probability).table();
}

}  // namespace zelk::training
