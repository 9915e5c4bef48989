// Two further forms of trained log-probabilities, for model tools; recognition reads neither. As with TREE_PROB, a
// failed `deserialize` leaves the object empty, and an empty one answers 0.

#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/recognition/langpack/probability_tree.h"

namespace zelk {

// A dense table: for each row and column, one log-probability per classifier score. The last two of a column's
// `n_values` entries belong to the scores 125 and 126.
class LOG_PROB {
 public:
  LOG_PROB() = default;
  LOG_PROB(int rows, int columns, int n_values, double floor);

  // Takes `n_values` probabilities.
  void setup(int column, int row, std::span<const double> probabilities);
  // Shares the entries of column `other`, which becomes the row's default.
  void setup(int column, int row, int other);

  int ch_to_lp(int column, int score, int row) const;

  void serialize(BIT_SERIAL& stream) const;
  [[nodiscard]] bool deserialize(BIT_SERIAL& stream);

 private:
  int entry_for(int score) const;

  double floor_ = 0;
  int n_values_ = 0;
  int columns_ = 0;
  std::vector<int> pool_;
  std::vector<int> starts_;           // in the pool, row by row
  std::vector<int> default_columns_;  // one for each row
};

// Trees chosen by a key; several keys may share one.
class TREE_PROB_SET {
 public:
  TREE_PROB_SET() = default;
  TREE_PROB_SET(int n_keys, int n_trees) : n_trees_(n_trees), tree_of_key_(n_keys) {}

  void setup(int key, TREE_PROB tree);
  // Shares the tree of key `other`, which becomes the default key.
  void setup(int key, int other);

  int ch_to_lp(int key, int table, int feature) const;

  void serialize(BIT_SERIAL& stream) const;
  [[nodiscard]] bool deserialize(BIT_SERIAL& stream);

 private:
  int n_trees_ = 0;  // planned; only stored
  int default_key_ = 0;
  std::vector<int> tree_of_key_;
  std::vector<TREE_PROB> trees_;
};

}  // namespace zelk
