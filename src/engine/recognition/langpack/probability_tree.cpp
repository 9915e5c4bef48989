// Walks, builds and stores a tree, and checks one that comes from a file.

#include "engine/recognition/langpack/probability_tree.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "host/base/bit_serial.h"
#include "host/services/debug_window.h"
#include "host/services/log.h"

namespace zelk {
namespace {

constexpr int dimension_bits = 15;
constexpr int pool_index_bits = 24;
constexpr int tree_word_bits = 32;

// No trained tree comes near these; a damaged one that links in a circle does.
constexpr int max_node_depth = 256;
constexpr int max_subtree_depth = 16;

// Place values are cut off here. A feature has no more than 32 bits, so digits beyond that are 0
// anyway.
constexpr std::uint64_t max_place_value = std::numeric_limits<std::uint32_t>::max();
constexpr int debug_line_height = 16;

bool is_leaf(TreeWord word) { return (word & tree_leaf_bit) != 0; }
bool is_refined(TreeWord leaf) { return (leaf & tree_refined_bit) != 0; }
int value_of(TreeWord word) { return static_cast<int>(word & tree_value_mask); }

}  // namespace

// The cast cuts towards zero, so taking off a half first rounds a negative number to the nearest:
// for 0.5 the product is about -24660.1, which becomes -24660.6 and then -24660. A probability of
// 1 gives exactly 0.
int probability_to_lp(double probability) { return static_cast<int>(std::log(probability) * lp_per_nat - 0.5); }

void TREE_PROB::clear() { *this = TREE_PROB(); }

// A digit is the quotient by its own place less what the places above account for. With radixes 3
// and 4 the divisors are 12, 4 and 1; for the value 7, digit 0 is 7/4 - 7/12 * 3 = 1 and digit 1
// is 7/1 - 7/4 * 4 = 3, in whole quotients.
template <class OnStep>
TreeWord TREE_PROB::walk(int table, int feature, OnStep on_step) const {
  // This must come first: an empty tree has no table to start from, and its range of 0 would wrap
  // round below.
  if (empty()) return lp_leaf(0);
  const TreeWord* nodes = pool_.data() + tables_[table >= 0 && table < n_tables_ ? table : default_table_];
  const std::uint32_t value = std::min<std::uint32_t>(std::max(feature, 0), range_ - 1);
  TreeWord word = 0;
  do {
    // Child words count from the start of the table, not of the pool, so a table's nodes can be
    // stored anywhere.
    const TreeWord* node = nodes + value_of(word);
    const TreeWord digit_number = node[0];
    const std::uint32_t in_places_above = places_[digit_number].quotient(value) * dims_[digit_number];
    const std::uint32_t digit = places_[digit_number + 1].quotient(value) - in_places_above;
    word = node[1 + digit];
    on_step(digit_number, digit, word);
  } while (!is_leaf(word));
  return word;
}

TreeWord TREE_PROB::execute(int table, int feature, MANWIN* window) const {
  if (!window) return walk(table, feature, [](auto...) {});
  int y = 0;
  return walk(table, feature, [&](int digit_number, int digit, TreeWord word) {
    y += debug_line_height;
    window->text({0, y}, formatted("with Dim %d=%d tree=%d+%d", digit_number, digit, is_leaf(word), value_of(word)));
  });
}

// Leaves store the log-probability without its sign, which is put back here. A sub-tree gets the
// same feature again; if its own leaf is refined too, the next tree is asked for table 0.
int TREE_PROB::ch_to_lp(int table, int feature, int table2) const {
  const TreeWord leaf = execute(table, feature);
  return is_refined(leaf) ? subtrees_[value_of(leaf)].ch_to_lp(table2, feature) : -value_of(leaf);
}

int TREE_PROB::subtree_index(int table, int feature) const {
  const TreeWord leaf = execute(table, feature);
  return is_refined(leaf) ? value_of(leaf) : -1;
}

// Only the count shrinks. The starts stay, so the default table still works when it lies beyond
// the limit, and serialize writes all tables. A count of 0 makes the tree answer as an empty one.
void TREE_PROB::limit_tables(int count) { n_tables_ = std::min(n_tables_, std::max(count, 0)); }

void TREE_PROB::create(int n_tables, std::uint32_t range, std::span<const int> dims, double floor) {
  clear();
  floor_ = floor;
  range_ = range;
  dims_.assign(dims.begin(), dims.end());
  set_place_values();
  n_tables_ = n_tables;
  tables_.resize(n_tables);
}

// Needs the radixes and the range to be in place. Radixes 3 and 4 give the place values 4 and 1,
// and 12 for the digit in front.
void TREE_PROB::set_place_values() {
  place_values_.resize(dims_.size());
  std::uint64_t place_value = 1;
  for (std::size_t i = dims_.size(); i-- > 0;) {
    place_values_[i] = static_cast<std::uint32_t>(place_value);
    // Cutting off at each step also keeps the next product within 64 bits.
    place_value = std::min(place_value * dims_[i], max_place_value);
  }

  // KnownDivisor takes dividends below 2^31 only. Features are ints, so none is lost by this
  // limit.
  const std::uint32_t limit = std::min<std::uint32_t>(range_, std::numeric_limits<std::int32_t>::max());
  const auto add_divisor = [&](std::uint64_t value) {
    places_.emplace_back(std::max<std::uint32_t>(value, 1), limit);  // a damaged file may have a radix of 0
  };
  places_.clear();
  // The product of all radixes goes in first, which shifts the rest by one; walk relies on that
  // when it reads places `digit_number` and `digit_number + 1`.
  add_divisor(place_value);
  std::ranges::for_each(place_values_, add_divisor);
}

void TREE_PROB::setup(int table, std::span<const TreeWord> words) {
  tables_.at(table) = static_cast<std::uint32_t>(pool_.size());
  pool_.insert(pool_.end(), words.begin(), words.end());
}

void TREE_PROB::setup(int table, int other) {
  tables_.at(table) = tables_.at(other);
  default_table_ = other;
}

// Discards all earlier sub-trees, so call it before subtreeize_leaf and before holding on to a
// reference from access_subtree.
void TREE_PROB::allocate_subtrees(int count) { subtrees_.assign(count, {}); }

SUB_TREE_PROB& TREE_PROB::access_subtree(int index) { return subtrees_.at(index); }

// The leaf must still be a plain one, for its value is saved as the old log-probability before the
// word is overwritten. Tables that share these nodes are refined along with this one, though only
// `table` is recorded as the origin.
void TREE_PROB::subtreeize_leaf(int table, int slot, int index) {
  TreeWord& leaf = pool_.at(tables_.at(table) + slot);
  SUB_TREE_PROB& subtree = access_subtree(index);
  subtree.origin_table = table;
  subtree.slot = slot;
  subtree.old_leaf = -value_of(leaf);
  leaf = refined_leaf(index);
}

void TREE_PROB::serialize(BIT_SERIAL& stream) const {
  stream.write_double(floor_);
  stream.write_bits(range_, tree_word_bits);
  stream.write_bits(dims_.size(), dimension_bits);
  for (int radix : dims_) stream.write_bits(radix, dimension_bits);
  stream.write_bits(tables_.size(), dimension_bits);
  stream.write_bits(pool_.size(), pool_index_bits);
  for (TreeWord word : pool_) stream.write_bits(word, tree_word_bits);
  stream.write_bits(default_table_, dimension_bits);
  for (std::uint32_t start : tables_) stream.write_bits(start, tree_word_bits);
  stream.write_bits(subtrees_.size(), dimension_bits);
  // Each sub-tree's own three fields go ahead of its tree, which may hold further sub-trees in the
  // same form.
  for (const SUB_TREE_PROB& subtree : subtrees_) {
    stream.write_bits(subtree.origin_table, dimension_bits);
    stream.write_bits(subtree.old_leaf, tree_word_bits);
    stream.write_bits(subtree.slot, pool_index_bits);
    subtree.serialize(stream);
  }
}

bool TREE_PROB::read(BIT_SERIAL& stream, int depth) {
  clear();
  floor_ = stream.read_double();
  range_ = stream.read_bits(tree_word_bits);
  dims_ = stream.read_fields<int>(stream.read_bits(dimension_bits), dimension_bits);
  set_place_values();
  n_tables_ = stream.read_bits(dimension_bits);
  pool_ = stream.read_words(stream.read_bits(pool_index_bits));
  default_table_ = stream.read_bits(dimension_bits);
  tables_ = stream.read_words(n_tables_);
  // The sub-trees must be read before the check, which compares the refined leaves with their
  // number.
  if (read_subtrees(stream, depth) && stream.require(is_sound())) return true;
  clear();
  return false;
}

bool TREE_PROB::read_subtrees(BIT_SERIAL& stream, int depth) {
  const int count = stream.read_bits(dimension_bits);
  // Sub-trees nest by recursion, so the depth is bounded before another level is entered.
  for (int i = 0; i < count && stream.require(depth < max_subtree_depth); ++i) {
    SUB_TREE_PROB& subtree = subtrees_.emplace_back();
    subtree.origin_table = stream.read_bits(dimension_bits);
    subtree.old_leaf = stream.read_bits(tree_word_bits);
    subtree.slot = stream.read_bits(pool_index_bits);
    // The clear at the start of read resets only the TREE_PROB part, so the three fields just read
    // survive it.
    subtree.read(stream, depth + 1);
  }
  return !stream.eof();
}

// Every lookup stays inside the arrays and ends.
bool TREE_PROB::is_sound() const {
  if (empty()) return true;
  // The test for missing radixes comes first because the others use the first element.
  if (dims_.empty() || std::ranges::min(dims_) < 1 || default_table_ >= n_tables_) return false;
  // With radixes 3 and 4 the range may be at most 12: a value of 12 would have the digits 0 and 0,
  // just like the value 0.
  if (range_ == 0 || range_ > std::uint64_t{place_values_[0]} * dims_[0]) return false;
  std::vector<bool> is_checked(pool_.size());
  std::size_t unseen_words = pool_.size();
  return std::ranges::all_of(tables_, [&](std::size_t start) {
    if (start >= pool_.size()) return false;
    // Tables may share a start. Checking it again would count its words twice and use up
    // `unseen_words` in a tree that is in order.
    if (is_checked[start]) return true;
    is_checked[start] = true;
    return is_sound_node(start, start, 0, unseen_words);
  });
}

// Each node has one parent and one table, so a check that comes to more words than there are goes in a circle.
bool TREE_PROB::is_sound_node(std::size_t start, std::size_t node, int depth, std::size_t& unseen_words) const {
  // The index is tested before the word is read, and the word must name an existing digit. The
  // depth limit also bounds this recursion.
  if (node >= pool_.size() || depth > max_node_depth || pool_[node] >= dims_.size()) return false;
  const std::size_t children = dims_[pool_[node]];
  // A node takes one word more than its children. In a pool of 5 words a root with 4 children just
  // fits and leaves 0 unseen words, so any further node fails.
  if (node + children >= pool_.size() || children >= unseen_words) return false;
  unseen_words -= 1 + children;
  for (TreeWord child : std::span(pool_).subspan(node + 1, children)) {
    // A plain leaf needs no check, a refined one must name an existing sub-tree, and a link is
    // followed from the table's start as walk does.
    const bool sound = is_leaf(child) ? !is_refined(child) || value_of(child) < std::ssize(subtrees_)
                                      : is_sound_node(start, start + value_of(child), depth + 1, unseen_words);
    if (!sound) return false;
  }
  return true;
}

}  // namespace zelk
