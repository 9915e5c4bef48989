// Takes a list apart into its chains, trims, bridges and widens those, and writes them back.

#include "engine/geometry/rects/rect_chains.h"

#include <algorithm>
#include <tuple>

#include "engine/geometry/rects/polygon_rects.h"

namespace zelk {
namespace {

// Rectangles with real tops, each standing on the next. Never empty for longer than one step.
using Chain = std::vector<tagRECT>;
using Chains = std::vector<Chain>;

constexpr int obstacle_clearance = 2;
constexpr int hairline_per_inch = 20;
constexpr int max_gap_per_inch = 8;
constexpr int min_size_per_inch = 5;

Chains split_into_chains(std::span<const tagRECT> rects) {
  Chains chains;
  const std::vector<tagRECT> plain = resolve_continuations(rects);
  for (std::size_t i = 0; i < rects.size(); ++i) {
    if (chains.empty() || !continues_chain(rects[i])) chains.emplace_back();
    chains.back().push_back(plain[i]);
  }
  return chains;
}

bool absorb_equal_continuations(Chain& chain) {
  Chain joined;
  for (const tagRECT& rect : chain) {
    if (!joined.empty() && same_columns(joined.back(), rect)) {
      joined.back().bottom = rect.bottom;
    } else {
      joined.push_back(rect);
    }
  }
  chain.swap(joined);
  return chain.size() != joined.size();
}

std::vector<tagRECT> write_chains(Chains& chains) {
  std::vector<tagRECT> rects;
  for (Chain& chain : chains) {
    absorb_equal_continuations(chain);
    for (std::size_t i = 1; i < chain.size(); ++i) chain[i].top = continuation_mark;
    rects.insert(rects.end(), chain.begin(), chain.end());
  }
  return rects;
}

enum class Trimmed { unchanged, narrowed, removed };

Trimmed trim_to_neighbours(Chain& chain, std::size_t index, const SliverLimits& limits) {
  tagRECT& rect = chain[index];
  const int width = rect.width();
  const int height = rect.height();
  if (limits.too_narrow(width, height)) return Trimmed::removed;
  if (!limits.too_flat(width, height)) return Trimmed::unchanged;
  if (chain.size() == 1) return Trimmed::removed;

  // At either end of the chain the one neighbour plays both roles.
  tagRECT& above = chain[index > 0 ? index - 1 : index + 1];
  tagRECT& below = chain[index + 1 < chain.size() ? index + 1 : index - 1];
  if (&above != &below && above.h_overlap(below) <= 0) {
    above.bottom = rect.bottom;
    below.top = rect.top;
    return Trimmed::removed;
  }
  rect.left = std::max(rect.left, std::min(above.left, below.left));
  rect.right = std::min(rect.right, std::max(above.right, below.right));
  return rect.width() == width ? Trimmed::unchanged : Trimmed::narrowed;
}

// Removing a rectangle breaks its chain in two.
bool trim_chains(Chains& chains, const SliverLimits& limits) {
  bool changed = false;
  for (Chain& chain : chains) changed |= absorb_equal_continuations(chain);

  Chains trimmed;
  for (Chain& chain : chains) {
    for (std::size_t i = 0; i < chain.size();) {
      const Trimmed outcome = trim_to_neighbours(chain, i, limits);
      changed |= outcome != Trimmed::unchanged;
      if (outcome != Trimmed::removed) {
        ++i;
        continue;
      }
      const auto removed = chain.begin() + static_cast<std::ptrdiff_t>(i);
      if (i > 0) trimmed.emplace_back(chain.begin(), removed);
      chain.erase(chain.begin(), removed + 1);
      i = 0;
    }
    if (!chain.empty()) trimmed.push_back(std::move(chain));
  }
  chains = std::move(trimmed);
  return changed;
}

int chain_width(const Chain& chain) {
  return std::ranges::max(chain, {}, &tagRECT::right).right - std::ranges::min(chain, {}, &tagRECT::left).left;
}

bool is_wedged_in(const Chain& chain, const Chains& chains) {
  bool touched_above = false;
  bool touched_below = false;
  for (const Chain& other : chains) {
    for (const tagRECT& rect : other) {
      touched_above |= rect.bottom == chain.front().top;
      touched_below |= rect.top == chain.back().bottom;
    }
  }
  return touched_above && touched_below;
}

void prune_small_chains(Chains& chains, int min_width, int min_height) {
  std::erase_if(chains, [&](const Chain& chain) { return chain_width(chain) < min_width; });
  const Chains wide_chains = chains;
  std::erase_if(chains, [&](const Chain& chain) {
    return chain.back().bottom - chain.front().top < min_height && !is_wedged_in(chain, wide_chains);
  });
}

Chain* nearest_chain_below(const Chain& chain, Chains& chains) {
  const tagRECT& foot = chain.back();
  const auto rank = [&](const Chain& c) { return std::tuple(c.front().top, -foot.h_overlap(c.front())); };
  Chain* nearest = nullptr;
  for (Chain& other : chains) {
    if (&other == &chain || other.empty()) continue;
    if (other.front().top < foot.bottom || foot.h_overlap(other.front()) <= 0) continue;
    if (!nearest || rank(other) < rank(*nearest)) nearest = &other;
  }
  return nearest;
}

void bridge_gaps(Chains& chains, std::span<const tagRECT> obstacles, int max_gap) {
  for (Chain& chain : chains) {
    if (chain.empty()) continue;
    while (Chain* below = nearest_chain_below(chain, chains)) {
      const tagRECT foot = chain.back();
      const tagRECT head = below->front();
      const tagRECT gap{std::max(foot.left, head.left), foot.bottom, std::min(foot.right, head.right), head.top};
      if (gap.bottom - gap.top > max_gap || rect_overlaps_list(gap, obstacles)) break;
      if (gap.bottom > gap.top) chain.push_back(gap);
      chain.insert(chain.end(), below->begin(), below->end());
      below->clear();
    }
  }
  std::erase_if(chains, [](const Chain& chain) { return chain.empty(); });
}

// Draws the sides of `goal` in to where `rect` can grow while it keeps `clearance` from the blockers.
void keep_clear(tagRECT& goal, const tagRECT& rect, std::span<const tagRECT> blockers, int clearance) {
  for (const tagRECT& blocker : blockers) {
    if (blocker.v_overlap(rect) <= 0) continue;
    if (blocker.left < rect.left) goal.left = std::max(goal.left, blocker.right + clearance);
    if (blocker.right > rect.right) goal.right = std::min(goal.right, blocker.left - clearance);
  }
}

bool widen_towards(tagRECT& rect, tagRECT goal, const Chains& chains, std::span<const tagRECT> obstacles) {
  keep_clear(goal, rect, obstacles, obstacle_clearance);
  for (const Chain& chain : chains) keep_clear(goal, rect, chain, 0);
  const bool widens = goal.left < rect.left || goal.right > rect.right;
  rect.left = std::min(rect.left, goal.left);
  rect.right = std::max(rect.right, goal.right);
  return widens;
}

bool even_out_sides(Chains& chains, std::span<const tagRECT> obstacles) {
  bool changed = false;
  for (Chain& chain : chains) {
    for (std::size_t i = 1; i < chain.size(); ++i) {
      changed |= widen_towards(chain[i - 1], chain[i], chains, obstacles);
      changed |= widen_towards(chain[i], chain[i - 1], chains, obstacles);
    }
  }
  return changed;
}

}  // namespace

std::vector<tagRECT> prune_rect_chains(std::span<const tagRECT> rects, const SliverLimits& limits) {
  Chains chains = split_into_chains(rects);
  while (trim_chains(chains, limits)) {
  }
  return write_chains(chains);
}

std::vector<tagRECT> join_rect_chains(std::span<const tagRECT> rects, std::span<const tagRECT> obstacles,
                                      int x_resolution, int y_resolution) {
  Chains chains = split_into_chains(rects);
  prune_small_chains(chains, x_resolution / hairline_per_inch, 0);
  bridge_gaps(chains, obstacles, y_resolution / max_gap_per_inch);
  while (even_out_sides(chains, obstacles)) {
  }
  prune_small_chains(chains, x_resolution / min_size_per_inch, y_resolution / min_size_per_inch);
  return write_chains(chains);
}

}  // namespace zelk
