/*
 * Loads the template tables of a script with their decision trees, and searches a tree for the
 * leaves that suit a character. Loading works on a copy, which replaces the shared
 * zpx_template_tables only after the whole record has been read without an error. A walk starts at
 * the root and shares each split's priority between the two children by zpx_tree_node_probability,
 * so a child never ranks above its parent and leaves come out in falling order. The walk holds
 * pointers into the tree and a reference to the character, so both must outlive it.
 */
#include "engine/recognition/zpx/shape/template_tables.h"

#include <algorithm>

#include "engine/recognition/zpx/data/shape_record.h"
#include "engine/recognition/zpx/runtime/results.h"
#include "engine/recognition/zpx/runtime/streams.h"
#include "engine/recognition/zpx/shape/builtin_data.h"
#include "engine/recognition/zpx/shape/network.h"

namespace zelk {
namespace {

constexpr int max_nodes = 2000;
constexpr int deepest_tree = 200;
constexpr int rational_node_flag = 4;

constexpr int certain = 1024;
constexpr int negligible = 100;
constexpr int root_priority = 100'000;
constexpr int neutral_weight = 127;

// The braces matter: they fix the order of the two reads, which function arguments in parentheses
// would not.
ZpxTemplateSize read_size(ZpxReader& reader) { return {reader.byte(), reader.byte()}; }

// Answers the number of the subtree's root.
int read_subtree(ZpxReader& reader, int pixel_count, int depth, std::vector<ZpxTreeNode>& tree) {
  // Bounds the recursion, whose depth is set by the data.
  if (!reader.require(depth < deepest_tree)) return 0;
  const int number = static_cast<int>(tree.size());
  // Takes the slot before the children are read, which puts the root at 0. The node itself is
  // built in a local, because the recursion grows `tree` and would invalidate a reference into it.
  tree.emplace_back();
  const int flags = reader.byte();
  ZpxTreeNode node{.is_leaf = (flags & zpx_leaf_node_flag) != 0, .is_rational = (flags & rational_node_flag) != 0};
  if (node.is_leaf) {
    for (int count = reader.be16(); count > 0 && reader.ok(); --count) node.prototypes.push_back(reader.be16());
  } else {
    const ByteSpan weights = reader.read_bytes(pixel_count);
    node.weights.assign(weights.begin(), weights.end());
    node.bias = reader.be32();
    // A rational split divides by its bias, so zero is refused here.
    if (node.is_rational && reader.require(node.bias != 0)) node.centre = reader.be32();
    node.high = read_subtree(reader, pixel_count, depth + 1, tree);
    node.low = read_subtree(reader, pixel_count, depth + 1, tree);
  }
  tree[number] = std::move(node);
  return number;
}

ZPX_PROTOTYPE read_prototype(ZpxReader& reader, ZpxTemplateSize size) {
  ZPX_PROTOTYPE prototype;
  prototype.code_word = reader.be16();
  reader.require(prototype.code() < zpx_code_count);
  reader.read_into(std::span(prototype.bits.bytes).first(size.byte_count()));
  prototype.threshold = reader.byte();
  prototype.aspect_byte = reader.byte();
  return prototype;
}

ZPX_TEMPLATE_TABLE read_table(ZpxReader& reader, ZpxTemplateSize size) {
  ZPX_TEMPLATE_TABLE table;
  const bool has_tree = reader.byte() != 0;
  reader.skip(1);
  if (has_tree) {
    reader.require(read_size(reader) == size);
    reader.skip(1);
    reader.require(reader.be16() <= max_nodes);
    read_subtree(reader, size.pixel_count(), 0, table.tree);
  }
  for (int count = reader.be16(); count > 0 && reader.ok(); --count) table.add(read_prototype(reader, size));
  // The leaves are read before the prototypes they refer to, so their indices can be checked only
  // now.
  for (const ZpxTreeNode& node : table.tree) {
    for (const std::size_t index : node.prototypes) reader.require(index < table.prototypes.size());
  }
  return table;
}

}  // namespace

// Keeps both lists in step: an index means the same template in `prototypes` and in `bank`.
void ZPX_TEMPLATE_TABLE::add(const ZPX_PROTOTYPE& prototype) {
  prototypes.push_back(prototype);
  bank.add(prototype.bits);
}

int zpx_read_template_tables(ZpxReader& reader) {
  // Starting from the current tables lets a record replace some slots and leave the others as they
  // are, unless the template size changes.
  ZpxTemplateTables loaded = zpx_template_tables;
  const int format = reader.be32();
  if (format > zpx_oldest_template_format) loaded.size = read_size(reader);
  if (loaded.size != zpx_template_tables.size) loaded.tables = {};
  const int pixel_count = loaded.size.pixel_count();
  // Must come before any table is read, because read_prototype fills as many bytes of a
  // prototype's bits as the size asks for.
  reader.require(format >= zpx_oldest_template_format && pixel_count > 0 && pixel_count <= ZpxTemplateSize::max_pixels);
  for (int count = reader.be32(); count > 0 && reader.ok(); --count) {
    const int slot = reader.be32();
    if (reader.require(slot >= 0 && slot < zpx_table_count)) loaded.tables[slot] = read_table(reader, loaded.size);
  }
  if (!reader.ok()) return zpx_error::bad_chunk;

  // Emptied first, or each further load would append the built-in prototypes again.
  loaded.builtin = {};
  for (const ZPX_PROTOTYPE& prototype : zpx_builtin_prototypes()) loaded.builtin.add(prototype);
  zpx_template_tables = std::move(loaded);
  return 0;
}

void zpx_free_template_tables() { zpx_template_tables = {}; }

// A weight below 127 raises the projection where the character has ink, and one above lowers it.
// For a rational split with bias 200, centre 50 and projection -50, `high` is 500 + 250 = 750 and
// `low` is 250, which gives 921 of 1024. The two add up to 1000, so the divisor cannot be zero.
int zpx_tree_node_probability(const ZpxTreeNode& node, const ZPX_TEMPLATE& character) {
  std::int64_t projection = 0;
  for (std::size_t pixel = 0; pixel < node.weights.size(); ++pixel) {
    projection += character.pixels.pixels[pixel] * (neutral_weight - node.weights[pixel]);
  }
  if (node.is_rational) {
    const int high =
        500 + static_cast<int>(std::clamp<std::int64_t>((node.centre - projection) * 500 / node.bias, -500, 500));
    const int low = 1000 - high;
    return high * high * certain / (low * low + high * high);
  }
  const std::int64_t sum = 2 * (projection + node.bias);
  // The limits are tested on the 64-bit sum, before it is narrowed to int.
  if (sum < -zpx_largest_activation_input) return 0;
  if (sum > zpx_largest_activation_input) return certain;
  return (500 + zpx_activation(static_cast<int>(sum))) * certain / 1000;
}

ZpxTreeWalk::ZpxTreeWalk(std::span<const ZpxTreeNode> tree, const ZPX_TEMPLATE& character)
    : tree_(tree), character_(character) {
  // The tree must not be empty, since its node 0 is taken at once.
  enqueue(0, root_priority);
}

void ZpxTreeWalk::enqueue(int node, int priority) {
  // Keeps the queue in rising order. A newcomer goes behind its equals and is therefore taken
  // before them.
  queue_.insert(std::ranges::upper_bound(queue_, priority, {}, &Stop::priority), {&tree_[node], priority});
}

std::optional<ZpxTreeWalk::Stop> ZpxTreeWalk::next_leaf() {
  while (!queue_.empty()) {
    const auto [node, priority] = queue_.back();
    queue_.pop_back();
    if (node->is_leaf) return Stop{node, priority};
    const int high = zpx_tree_node_probability(*node, character_);
    // Children with 100 or less of 1024 are dropped, so a walk may skip leaves. From priority
    // 100,000, a `high` of 921 queues the children with 89,941 and 10,058; a `high` of 924 would
    // drop the low one.
    if (high > negligible) enqueue(node->high, priority * high / certain);
    if (certain - high > negligible) enqueue(node->low, priority * (certain - high) / certain);
  }
  return std::nullopt;
}

}  // namespace zelk
