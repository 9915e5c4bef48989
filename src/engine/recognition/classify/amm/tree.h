// A tree of like prototypes. Each node is a pattern of all that lie below it and scores better than any of them, so a
// search can pass over the nodes that score badly.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "engine/recognition/classify/amm/prototype.h"
#include "host/base/threshold.h"

namespace zelk {

using MM_TREE_LIST = DLIST<MM_TREE>;

class MM_TREE : public DLIST_PTR, public MM_PATTERN {
 public:
  // `record` is that of the prototype that seeds it; null for the root.
  explicit MM_TREE(MM_ACHAR* record, std::span<MM_PROTO* const> members = {}, MM_TREE_LIST nodes = {});
  ~MM_TREE() override;

  // The ancestors take them in too.
  void add_proto(MM_PROTO& prototype);
  void add_node(std::unique_ptr<MM_TREE> child);

  int size_check(const MM_SAMP& sample) const { return check_size(smallest, largest, sample.size); }
  float match(const MM_SAMP& sample, bool display, float bound) const;
  // The active prototypes of this node and of those below it that score under the bound.
  std::vector<MM_PROTO*> within_reach(const MM_SAMP& sample, float bound) const;

  // These keep a tree up to date without building it anew. `radius` is the score below which things belong together.
  void insert(const MM_SAMP& sample, MM_PROTO& prototype, float radius);
  void split(float radius);
  float find_best();
  void update_best(const MM_PROTO& changed);

  MM_ACHAR* record;
  MM_TREE* parent = nullptr;
  MM_TREE_LIST children;
  std::vector<MM_PROTO*> prototypes;  // Not owned; each names this node.
  GlyphSize smallest;
  GlyphSize largest;
  float best_weight = 0;  // The least of any prototype below it.
  MM_PROTO* best_prototype = nullptr;

 private:
  void cover(const MM_PATTERN& pattern, GlyphSize least, GlyphSize most, float weight, MM_PROTO* lightest);
  std::vector<MM_PROTO*> near_prototypes(const MM_SAMP& sample, float radius) const;
  MM_TREE& regroup(MM_ACHAR* seed, std::span<MM_PROTO* const> members, MM_TREE_LIST nodes = {});
  MM_TREE* nearest_child(const MM_SAMP& sample, float bound);
  void insert_below(const MM_SAMP& sample, MM_PROTO& prototype, float radius);
  bool move_down(MM_PROTO& prototype, float radius);
};

inline INT_THRESHOLD amm_cluster_size{"amm_cluster_size", 8};  // prototypes in a leaf of the search tree

// Clusters the prototypes by their nearest neighbours within the radius. Those that have none hang on the root.
std::unique_ptr<MM_TREE> cluster_prototypes(std::span<MM_PROTO* const> prototypes, float radius);

}  // namespace zelk
