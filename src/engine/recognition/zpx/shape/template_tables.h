// The prototypes of a script, and the decision trees that lead to the promising ones.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/recognition/zpx/runtime/memory_pools.h"
#include "engine/recognition/zpx/shape/prototype.h"

namespace zelk {

class ZpxReader;

struct ZpxTreeNode {
  bool is_leaf = true;
  ZpxVector<std::uint16_t> prototypes{};  // of a leaf

  // Of a split: a weight for each pixel, and the numbers of the two children.
  ZpxVector<std::uint8_t> weights{};
  bool is_rational = false;
  int bias = 0;  // of a rational split: its scale
  int centre = 0;
  int high = 0;
  int low = 0;
};

struct ZPX_TEMPLATE_TABLE {
  ZpxVector<ZPX_PROTOTYPE> prototypes;
  ZpxTemplateBank bank;           // their bits again
  std::vector<ZpxTreeNode> tree;  // the root comes first; may be empty

  void add(const ZPX_PROTOTYPE& prototype);
};

struct ZpxTemplateTables {
  ZpxTemplateSize size;
  std::array<ZPX_TEMPLATE_TABLE, zpx_table_count> tables;
  ZPX_TEMPLATE_TABLE builtin;
};
inline ZpxTemplateTables zpx_template_tables;

int zpx_read_template_tables(ZpxReader& reader);
void zpx_free_template_tables();

// In 1024ths, that the character's prototypes lie under the high child.
int zpx_tree_node_probability(const ZpxTreeNode& node, const ZPX_TEMPLATE& character);

// Visits the leaves of a tree, the most probable first.
class ZpxTreeWalk {
 public:
  struct Stop {
    const ZpxTreeNode* node;
    int priority;
  };

  ZpxTreeWalk(std::span<const ZpxTreeNode> tree, const ZPX_TEMPLATE& character);
  std::optional<Stop> next_leaf();

 private:
  void enqueue(int node, int priority);

  std::span<const ZpxTreeNode> tree_;
  const ZPX_TEMPLATE& character_;
  std::vector<Stop> queue_;  // the best is last
};

}  // namespace zelk
