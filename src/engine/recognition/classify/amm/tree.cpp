/*
 * Groups prototypes under nodes that each hold the merged pattern of what lies below, so that a
 * sample which misses a node can skip its whole subtree. Adding a member widens the pattern, size
 * range and lightest weight of its node and of the ancestors. Insertion looks for near prototypes
 * and children, makes new nodes around them, and splits a node that has grown too full. Nodes own
 * their children but only point to prototypes, which point back through their node member; both
 * directions must change together.
 */
#include "engine/recognition/classify/amm/tree.h"

#include <algorithm>
#include <iterator>

#include "engine/recognition/classify/amm/amm_debug.h"
#include "engine/recognition/classify/amm/class_record.h"

namespace zelk {
namespace {

FLOAT_THRESHOLD amm_child_radius{"amm_child_radius", 0.1f};  // of the radius in which prototypes are looked for

}  // namespace

// While the constructor runs, the new node has no parent, so covering its members does not count
// them again further up.
MM_TREE::MM_TREE(MM_ACHAR* record, std::span<MM_PROTO* const> members, MM_TREE_LIST nodes) : record(record) {
  for (MM_PROTO* member : members) add_proto(*member);
  while (!nodes.empty()) add_node(nodes.pop_front());
}

MM_TREE::~MM_TREE() {
  // The prototypes must still exist at this point; the reset keeps them from pointing to a dead
  // node.
  for (MM_PROTO* prototype : prototypes) prototype->node = nullptr;
}

void MM_TREE::cover(const MM_PATTERN& pattern, GlyphSize least, GlyphSize most, float weight, MM_PROTO* lightest) {
  // Has to be read before fold raises the count. Without it, the initial sizes would enter the
  // minimum and maximum.
  const bool is_first = sample_count == 0;
  smallest = is_first ? least : GlyphSize{std::min(smallest.x, least.x), std::min(smallest.y, least.y)};
  largest = is_first ? most : GlyphSize{std::max(largest.x, most.x), std::max(largest.y, most.y)};
  if (is_first || weight < best_weight) {
    best_weight = weight;
    best_prototype = lightest;
  }
  fold(pattern);
  mean_centroid_y = mean_offset_y;
  if (parent) parent->cover(pattern, least, most, weight, lightest);
}

void MM_TREE::add_proto(MM_PROTO& prototype) {
  cover(prototype, prototype.size, prototype.size, prototype.weight(), &prototype);
  prototype.node = this;
  prototypes.push_back(&prototype);
}

void MM_TREE::add_node(std::unique_ptr<MM_TREE> child) {
  cover(*child, child->smallest, child->largest, child->best_weight, child->best_prototype);
  children.push_back(std::move(child))->parent = this;
}

float MM_TREE::match(const MM_SAMP& sample, bool display, float bound) const {
  if (sample_count == 0) return mm_no_match;
  ++amm_counters.node_matches;
  if (const int misfit = size_check(sample)) return static_cast<float>(misfit);
  // Turns the bound into a number of pixels. A bound of 2 at 0.04 a pixel gives about 50, and the
  // extra one makes up for the fraction cut off, so that scores below the bound stay exact. The
  // lightest weight is used so that no member is ruled out by a heavier one's cost.
  const int raw = sample.match(*this, display, static_cast<int>(bound / best_weight) + 1);
  amm_trace(AmmDebug::trace_scores, "node: %d wrong pixels at %.4f each", raw, best_weight);
  // The mark for no match must not be scaled, or it would pass for a real score.
  return raw == mm_no_match ? mm_no_match : raw * best_weight;
}

std::vector<MM_PROTO*> MM_TREE::within_reach(const MM_SAMP& sample, float bound) const {
  std::vector<MM_PROTO*> found;
  // This node's own members are returned unmatched; the caller has to score them.
  std::ranges::copy_if(prototypes, std::back_inserter(found), &MM_PROTO::is_active);
  for (const MM_TREE& child : children) {
    if (child.match(sample, false, bound) >= bound) continue;
    std::ranges::copy(child.within_reach(sample, bound), std::back_inserter(found));
  }
  return found;
}

std::vector<MM_PROTO*> MM_TREE::near_prototypes(const MM_SAMP& sample, float radius) const {
  std::vector<MM_PROTO*> near = prototypes;
  std::erase_if(near, [&](const MM_PROTO* prototype) { return prototype->match(sample, false, radius) >= radius; });
  return near;
}

// Moves some of this node's own members into a new child. This node covers them already.
MM_TREE& MM_TREE::regroup(MM_ACHAR* seed, std::span<MM_PROTO* const> members, MM_TREE_LIST nodes) {
  // Child nodes passed in must already be out of this node's list.
  MM_TREE& child = *children.emplace_back(seed, members, std::move(nodes));
  child.parent = this;
  // The child's constructor has set the members' node, which is how the moved ones are recognised.
  std::erase_if(prototypes, [&](const MM_PROTO* prototype) { return prototype->node == &child; });
  return child;
}

MM_TREE* MM_TREE::nearest_child(const MM_SAMP& sample, float bound) {
  MM_TREE* nearest = nullptr;
  for (MM_TREE& child : children) {
    // Each better child lowers the bound, so the last one kept is the nearest; null means that
    // none was below it.
    if (const float score = child.match(sample, false, bound); score < bound) {
      bound = score;
      nearest = &child;
    }
  }
  return nearest;
}

// Beside the best match, if there is one.
void MM_TREE::insert_below(const MM_SAMP& sample, MM_PROTO& prototype, float radius) {
  ProtoMatch best{nullptr, radius};
  for (MM_PROTO* other : within_reach(sample, radius)) {
    if (const float score = other->match(sample, false, best.score); score < best.score) best = {other, score};
  }
  if (best.prototype) {
    best.prototype->node->add_proto(prototype);
  } else {
    insert(sample, prototype, radius);
  }
}

void MM_TREE::insert(const MM_SAMP& sample, MM_PROTO& prototype, float radius) {
  const std::vector<MM_PROTO*> near = near_prototypes(sample, radius);
  // Chosen before any members move to another node.
  MM_ACHAR* const seed = prototypes.empty() ? record : prototypes.back()->record;
  const float child_radius = amm_child_radius * radius;
  MM_TREE* const nearest = nearest_child(sample, child_radius);
  // From here the list holds the far children alone. If nearest is null, nothing was taken out,
  // since the test is the same.
  MM_TREE_LIST near_children = children.extract_if(
      [&](const MM_TREE& child) { return child.match(sample, false, child_radius) < child_radius; });
  const bool some_are_far = near.size() < prototypes.size() || !children.empty();
  const bool several_are_near = !near.empty() || !near_children.has_one_member();

  // A new level is made when it separates several near things from something far. If the nearest
  // child is the one near thing, or nothing is far, the prototype goes straight into that child's
  // subtree. Without a near child, near prototypes are grouped with the new one if others are far;
  // otherwise it stays here.
  if (nearest && some_are_far && several_are_near) {
    regroup(seed, near, std::move(near_children)).insert_below(sample, prototype, radius);
  } else if (nearest) {
    children.splice_back(near_children);
    nearest->insert_below(sample, prototype, radius);
  } else if (some_are_far && !near.empty()) {
    regroup(seed, near).add_proto(prototype);
  } else {
    // Measured before adding: with a cluster size of 10, the twelfth member causes the split.
    const bool is_full = std::ssize(prototypes) > amm_cluster_size;
    add_proto(prototype);
    if (is_full) split(2 * radius);
  }
}

bool MM_TREE::move_down(MM_PROTO& prototype, float radius) {
  // Without a kept sample there is nothing to match with, as after reading from a file.
  if (prototype.kept_samples.empty()) return false;
  const MM_SAMP& sample = *prototype.kept_samples.front();
  std::vector<MM_PROTO*> group = near_prototypes(sample, radius);
  // It may have matched its own sample, and must not count as its own companion.
  std::erase(group, &prototype);
  if (!group.empty()) {
    group.push_back(&prototype);
    regroup(prototype.record, group);
    return true;
  }
  MM_TREE* child = nearest_child(sample, radius);
  if (!child) return false;
  std::erase(prototypes, &prototype);
  // The insertion below counts the samples again all the way up: 30 less 4 is 26, and then 30 once
  // more.
  for (MM_TREE* node = this; node; node = node->parent) node->sample_count -= prototype.sample_count;
  child->insert(sample, prototype, radius);
  return true;
}

void MM_TREE::split(float radius) {
  const auto move_one = [&] {
    // Works on a copy, because a successful move changes the list, and stops at that first
    // success.
    return std::ranges::any_of(std::vector(prototypes), [&](MM_PROTO* member) { return move_down(*member, radius); });
  };
  while (!move_one()) {
    // Doubling would never change a radius of 0, and beyond mm_no_match a wider search is
    // pointless.
    if (radius <= 0 || radius > mm_no_match) return;
    radius *= 2;
  }
  // Ends because each success takes at least one member off this node.
  while (move_one()) {
  }
}

float MM_TREE::find_best() {
  best_prototype = nullptr;
  const auto consider = [&](float weight, MM_PROTO* prototype) {
    // The first candidate is taken whatever the old weight was. A subtree without prototypes
    // offers null and is passed over.
    if (!prototype || (best_prototype && weight >= best_weight)) return;
    best_weight = weight;
    best_prototype = prototype;
  };
  for (MM_PROTO* prototype : prototypes) consider(prototype->weight(), prototype);
  for (MM_TREE& child : children) {
    const float weight = child.find_best();
    consider(weight, child.best_prototype);
  }
  return best_weight;
}

void MM_TREE::update_best(const MM_PROTO& changed) {
  // The climb stops at the first ancestor whose lightest prototype is another one.
  for (MM_TREE* node = this; node && node->best_prototype == &changed; node = node->parent) node->find_best();
}

}  // namespace zelk
