// Builds the prototype tree: mutual nearest neighbours seed clusters, which then draw in those who point at them.

#include <algorithm>
#include <map>

#include "engine/recognition/classify/amm/amm_debug.h"
#include "engine/recognition/classify/amm/maintenance.h"
#include "engine/recognition/classify/amm/memory.h"

namespace zelk {
namespace {

// The nearest other prototype found so far. Without one inside the radius, `to` stays null and the
// link is never open.
struct Link {
  MM_PROTO* from;
  MM_PROTO* to = nullptr;
  float distance;

  bool is_open() const { return to && !from->node; }
  // Compared in whole units, so 2.1 and 2.9 tie and the earlier link is taken.
  int whole_distance() const { return static_cast<int>(distance); }
};

// Each pair is measured once, when its later member arrives, and may improve the links of both.
std::vector<Link> mm_nearest_protos(std::span<MM_PROTO* const> prototypes, float radius) {
  std::vector<Link> links;
  for (MM_PROTO* prototype : prototypes) {
    Link link{prototype, nullptr, radius};
    for (Link& earlier : links) {
      // The two directions can give different distances, so the nearer one counts.
      const float distance =
          std::min(prototype->distance(*earlier.from, radius), earlier.from->distance(*prototype, radius));
      if (distance < link.distance) link = {prototype, earlier.from, distance};
      if (distance < earlier.distance) earlier = {earlier.from, prototype, distance};
    }
    links.push_back(link);
  }
  return links;
}

class Clustering {
 public:
  explicit Clustering(std::vector<Link> links) : links_(std::move(links)) {}

  MM_TREE_LIST run() {
    for (const Link& link : links_) {
      // The second link of a mutual pair is skipped, because its prototype has a node by then.
      if (link.is_open() && std::ranges::find(links_, link.to, &Link::from)->to == link.from) make_pair(link);
    }
    // Growing goes first, and a new pair is started only when no open link leads into a cluster.
    // Each round places a prototype, so the loop ends.
    while (grow() || pair_nearest()) {
    }
    return std::move(clusters_);
  }

 private:
  void make_pair(const Link& link) { clusters_.emplace_back(link.from->record, std::vector{link.from, link.to}); }

  template <class Eligible>
  const Link* nearest_open_link(Eligible eligible) const {
    const Link* nearest = nullptr;
    for (const Link& link : links_) {
      if (link.is_open() && eligible(link) && (!nearest || link.whole_distance() < nearest->whole_distance())) {
        nearest = &link;
      }
    }
    return nearest;
  }

  bool pair_nearest() {
    const Link* nearest = nearest_open_link([](const Link&) { return true; });
    if (nearest) make_pair(*nearest);
    return nearest != nullptr;
  }

  // Each cluster takes one more member.
  bool grow() {
    // Chosen before anyone joins, so that a newcomer's followers wait for the next round and every
    // cluster gets its turn.
    std::vector<const Link*> candidates;
    for (const MM_TREE& cluster : clusters_) {
      const Link* candidate = nearest_open_link([&](const Link& link) { return link.to->node == &cluster; });
      if (candidate) candidates.push_back(candidate);
    }
    for (const Link* candidate : candidates) join(*candidate->from, candidate->to->node);
    return !candidates.empty();
  }

  void join(MM_PROTO& prototype, MM_TREE* cluster) {
    while (overflow_.contains(cluster)) cluster = overflow_[cluster];
    // A full cluster passes the newcomer to a fresh one. With a limit of 4, the fifth member opens
    // it, and later ones find it through overflow_.
    if (std::ssize(cluster->prototypes) >= amm_cluster_size) {
      MM_TREE* const full = cluster;
      cluster = overflow_[full] = clusters_.at(full).append(std::make_unique<MM_TREE>(prototype.record));
    }
    cluster->add_proto(prototype);
  }

  std::vector<Link> links_;
  MM_TREE_LIST clusters_;
  std::map<const MM_TREE*, MM_TREE*> overflow_;  // Where a full cluster sends its candidates.
};

}  // namespace

std::unique_ptr<MM_TREE> cluster_prototypes(std::span<MM_PROTO* const> prototypes, float radius) {
  MM_TREE_LIST clusters = Clustering(mm_nearest_protos(prototypes, radius)).run();
  std::vector<MM_PROTO*> loose(prototypes.begin(), prototypes.end());
  // What is left had no neighbour within the radius.
  std::erase_if(loose, [](const MM_PROTO* prototype) { return prototype->node != nullptr; });
  return std::make_unique<MM_TREE>(nullptr, loose, std::move(clusters));
}

void mm_build_tree() {
  const AmmCounters& count = amm_counters;
  amm_trace(AmmDebug::trace_search, "%lld classifications matched %lld prototypes, %lld samples and %lld nodes",
            count.classifications, count.prototype_matches, count.sample_matches, count.node_matches);
  // Cleared first, since a prototype whose node is set counts as already placed.
  amm_memory.tree.reset();
  amm_memory.tree = cluster_prototypes(amm_memory.prototypes(Placement::baseline), amm_bound());
}

}  // namespace zelk
