// Fills, looks up and stores the dense tables and the sets of trees.

#include "engine/recognition/langpack/probability_tables.h"

#include <algorithm>
#include <utility>

#include "host/base/bit_serial.h"

namespace zelk {
namespace {

// The writer and the reader share these widths, and a count must fit its field: three bits hold at
// most 7 rows.
constexpr int row_count_bits = 3;
constexpr int table_count_bits = 15;
constexpr int tree_count_bits = 20;
constexpr int pool_size_bits = 24;
constexpr int word_bits = 32;

constexpr int worst_score = 125;
constexpr int reject_score = 126;
constexpr int no_score = 127;
constexpr int no_score_lp = -262144;
constexpr int min_values = 3;  // one ordinary score, the worst and the reject

void write_fields(BIT_SERIAL& stream, const std::vector<int>& fields, int width) {
  for (int field : fields) stream.write_bits(field, width);
}

// Fields that must lie from 0 to `count` - 1.
std::vector<int> read_indexes(BIT_SERIAL& stream, int fields, int width, int count) {
  std::vector<int> indexes = stream.read_fields<int>(fields, width);
  for (int index : indexes) stream.require(index >= 0 && index < count);
  return indexes;
}

}  // namespace

// All starts are 0 at first, so a column that is never set up shares the block that was stored
// first. Set up at least one column before a lookup.
LOG_PROB::LOG_PROB(int rows, int columns, int n_values, double floor)
    : floor_(floor), n_values_(n_values), columns_(columns), starts_(rows * columns), default_columns_(rows) {}

// The probabilities come in the order that entry_for expects: the ordinary scores from 0 up, then
// the worst, then the reject. A floor above 0 keeps the logarithm finite where a probability is 0.
void LOG_PROB::setup(int column, int row, std::span<const double> probabilities) {
  starts_.at(row * columns_ + column) = static_cast<int>(pool_.size());
  for (double probability : probabilities.first(n_values_)) {
    pool_.push_back(probability_to_lp(std::max(floor_, probability)));
  }
}

// Only the start is copied, so `other` must be set up first; setting it up again later does not
// change this column. The last such call for a row decides its default.
void LOG_PROB::setup(int column, int row, int other) {
  starts_.at(row * columns_ + column) = starts_.at(row * columns_ + other);
  default_columns_.at(row) = other;
}

// With 10 values the ordinary entries are 0 to 7: a score of 50 takes entry 7, 125 takes 8 and 126
// takes 9. Ordinary scores are tested first, so in a table long enough to hold 125 as an ordinary
// score it is one.
int LOG_PROB::entry_for(int score) const {
  const int last_ordinary = n_values_ - min_values;
  if (score <= last_ordinary) return std::max(score, 0);
  if (score == worst_score) return n_values_ - 2;
  return score == reject_score ? n_values_ - 1 : last_ordinary;
}

int LOG_PROB::ch_to_lp(int column, int score, int row) const {
  if (starts_.empty()) return 0;
  // A table of 130 values or more has an ordinary entry for 127 and uses that instead.
  if (score == no_score && score > n_values_ - min_values) return no_score_lp;
  // The row is clamped before the column is looked at, since the default column is taken from that
  // row.
  row = std::clamp(row, 0, static_cast<int>(default_columns_.size()) - 1);
  if (column < 0 || column >= columns_) column = default_columns_[row];
  return pool_[starts_[row * columns_ + column] + entry_for(score)];
}

void LOG_PROB::serialize(BIT_SERIAL& stream) const {
  stream.write_double(floor_);
  stream.write_bits(default_columns_.size(), row_count_bits);
  stream.write_bits(n_values_, table_count_bits);
  stream.write_bits(columns_, table_count_bits);
  stream.write_bits(pool_.size(), pool_size_bits);
  write_fields(stream, pool_, word_bits);
  write_fields(stream, starts_, word_bits);
  write_fields(stream, default_columns_, word_bits);
}

bool LOG_PROB::deserialize(BIT_SERIAL& stream) {
  floor_ = stream.read_double();
  const int rows = stream.read_bits(row_count_bits);
  n_values_ = stream.read_bits(table_count_bits);
  columns_ = stream.read_bits(table_count_bits);
  const int pool_size = stream.read_bits(pool_size_bits);
  pool_ = stream.read_fields<int>(pool_size, word_bits);
  // A whole block must fit behind each start: with 30 words in the pool and 10 values, starts run
  // from 0 to 20. That covers whatever entry_for returns.
  starts_ = read_indexes(stream, rows * columns_, word_bits, pool_size - n_values_ + 1);
  default_columns_ = read_indexes(stream, rows, word_bits, columns_);
  // With fewer than three values the last ordinary entry would have a negative index.
  if (stream.require(starts_.empty() || n_values_ >= min_values)) return true;
  *this = {};
  return false;
}

// The tree's index is the number of trees before it is added. Setting a key again adds another
// tree and leaves the former one in place, as other keys may share it.
void TREE_PROB_SET::setup(int key, TREE_PROB tree) {
  tree_of_key_.at(key) = static_cast<int>(trees_.size());
  trees_.push_back(std::move(tree));
}

void TREE_PROB_SET::setup(int key, int other) {
  tree_of_key_.at(key) = tree_of_key_.at(other);
  default_key_ = other;
}

// A key within the range that was never set up leads to tree 0, the first one added; only a key
// outside the range goes to the default.
int TREE_PROB_SET::ch_to_lp(int key, int table, int feature) const {
  if (trees_.empty()) return 0;
  if (key < 0 || key >= std::ssize(tree_of_key_)) key = default_key_;
  return trees_[tree_of_key_[key]].ch_to_lp(table, feature);
}

// The key map comes after the trees and holds tree numbers, hence the width of its fields. The
// reader takes everything in this same order.
void TREE_PROB_SET::serialize(BIT_SERIAL& stream) const {
  stream.write_bits(tree_of_key_.size(), table_count_bits);
  stream.write_bits(n_trees_, tree_count_bits);
  stream.write_bits(trees_.size(), tree_count_bits);
  stream.write_bits(default_key_, table_count_bits);
  for (const TREE_PROB& tree : trees_) tree.serialize(stream);
  write_fields(stream, tree_of_key_, tree_count_bits);
}

bool TREE_PROB_SET::deserialize(BIT_SERIAL& stream) {
  const int n_keys = stream.read_bits(table_count_bits);
  n_trees_ = stream.read_bits(tree_count_bits);
  const int n_used = stream.read_bits(tree_count_bits);
  default_key_ = stream.read_bits(table_count_bits);
  trees_.clear();
  for (int i = 0; i < n_used; ++i) {
    // Stopping at the first bad tree avoids going on through a count that may run to a million.
    if (!trees_.emplace_back().deserialize(stream)) break;
  }
  // A set without trees still has its map of zeros; the limit of at least 1 lets those pass.
  tree_of_key_ = read_indexes(stream, n_keys, tree_count_bits, std::max(n_used, 1));
  // The default key itself indexes the map when a lookup brings an unknown key, so it must lie
  // inside.
  if (stream.require(trees_.empty() || default_key_ < n_keys)) return true;
  *this = {};
  return false;
}

}  // namespace zelk
