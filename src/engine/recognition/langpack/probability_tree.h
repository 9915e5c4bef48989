// Decision trees that hold the trained log-probabilities. A tree has one node table for each class; a lookup splits a
// packed feature into digits and branches on them until it reaches a leaf, which a sub-tree may refine by a second
// class.

#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <vector>

namespace zelk {

class BIT_SERIAL;
class MANWIN;
struct SUB_TREE_PROB;

// Log-probabilities are integers: ln(p) times this. 0 is certain.
inline constexpr double lp_per_nat = 35577;

// Rounded to the nearest; the probability must be positive.
int probability_to_lp(double probability);

// A table is an array of words with its root at word 0. A node is the number of the digit it branches on, followed by
// one child word for each value of that digit. A child word is a node's index in the table, or one of these leaves.
using TreeWord = std::uint32_t;
inline constexpr TreeWord tree_leaf_bit = 1u << 31;
inline constexpr TreeWord tree_refined_bit = 1u << 30;
inline constexpr TreeWord tree_value_mask = tree_refined_bit - 1;

constexpr TreeWord lp_leaf(int lp) { return tree_leaf_bit | (static_cast<TreeWord>(-lp) & tree_value_mask); }
constexpr TreeWord refined_leaf(int subtree) {
  return tree_leaf_bit | tree_refined_bit | static_cast<TreeWord>(subtree);
}

// Divides by a multiplication and a shift, exactly and several times as fast as the processor's division.
class KnownDivisor {
 public:
  // For dividends up to `limit`, which is below 2^31.
  KnownDivisor(std::uint32_t divisor, std::uint32_t limit)
      : shift_(std::bit_width(std::uint64_t{limit} * divisor)), factor_((std::uint64_t{1} << shift_) / divisor + 1) {}
  std::uint32_t quotient(std::uint32_t dividend) const {
    return static_cast<std::uint32_t>(dividend * factor_ >> shift_);
  }

 private:
  int shift_;
  std::uint64_t factor_;
};

class TREE_PROB {
 public:
  TREE_PROB() = default;
  TREE_PROB(int n_tables, std::uint32_t range, std::span<const int> dims, double floor);

  void clear();
  bool empty() const { return n_tables_ == 0; }
  int n_tables() const { return n_tables_; }
  std::uint32_t range() const { return range_; }
  const std::vector<int>& dims() const { return dims_; }
  double floor() const { return floor_; }

  // The feature is clamped to the range, and an unknown table means the default one. An empty tree answers 0. Where a
  // leaf is refined by a tree of its own, `table2` is the table in that.
  int ch_to_lp(int table, int feature, int table2 = 0) const;
  // Sends the tables from `count` on to the default one.
  void limit_tables(int count);

  void serialize(BIT_SERIAL& stream) const;
  // Checks every count and link; on failure the tree is empty.
  [[nodiscard]] bool deserialize(BIT_SERIAL& stream) { return read(stream, 0); }

  // For training. `dims` are the digits' radixes, most significant first, and `range` is at most their product;
  // `floor` only records the smallest probability allowed. Set up at least one table before a lookup.
  void create(int n_tables, std::uint32_t range, std::span<const int> dims, double floor);
  void setup(int table, std::span<const TreeWord> words);
  // Shares the nodes of `other`, which becomes the default table.
  void setup(int table, int other);
  void set_default(int table) { default_table_ = table; }
  void allocate_subtrees(int count);
  // Hands the leaf at word `slot` of a table over to a sub-tree.
  void subtreeize_leaf(int table, int slot, int index);
  SUB_TREE_PROB& access_subtree(int index);
  // -1 when the lookup ends on a plain leaf or the tree is empty.
  int subtree_index(int table, int feature) const;
  // The leaf word that a lookup reaches; writes its steps into the window, if any.
  TreeWord execute(int table, int feature, MANWIN* window = nullptr) const;

 private:
  template <class OnStep>
  TreeWord walk(int table, int feature, OnStep on_step) const;
  void set_place_values();
  bool read(BIT_SERIAL& stream, int depth);
  bool read_subtrees(BIT_SERIAL& stream, int depth);
  bool is_sound() const;
  bool is_sound_node(std::size_t start, std::size_t node, int depth, std::size_t& unseen_words) const;

  double floor_ = 0;
  std::uint32_t range_ = 0;
  std::vector<int> dims_;
  std::vector<std::uint32_t> place_values_;  // of each digit in the feature
  std::vector<KnownDivisor> places_;         // the same, after the one that a further digit in front would have
  int n_tables_ = 0;
  int default_table_ = 0;
  std::vector<std::uint32_t> tables_;  // where each starts in the pool
  std::vector<TreeWord> pool_;
  std::vector<SUB_TREE_PROB> subtrees_;
};

struct SUB_TREE_PROB : TREE_PROB {
  int origin_table = 0;
  int old_leaf = 0;  // the log-probability before the refinement
  int slot = 0;
};

// Only here is the type of the sub-trees complete.
inline TREE_PROB::TREE_PROB(int n_tables, std::uint32_t range, std::span<const int> dims, double floor) {
  create(n_tables, range, dims, floor);
}

}  // namespace zelk
