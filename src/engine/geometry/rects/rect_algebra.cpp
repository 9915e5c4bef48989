// Works on plain rectangles, and arranges them in chains only at the end.

#include "engine/geometry/rects/rect_algebra.h"

#include <algorithm>
#include <iterator>
#include <tuple>

#include "engine/geometry/rects/polygon_rects.h"

namespace zelk {
namespace {

using Rects = std::vector<tagRECT>;

// The edges must lie on exactly the same row and share at least one column; meeting at a corner is
// not enough.
bool stands_on(const tagRECT& upper, const tagRECT& lower) {
  return upper.bottom == lower.top && upper.h_overlap(lower) > 0;
}

Rects::iterator leftmost_below(const tagRECT& upper, Rects& rects) {
  // Answers end() if nothing stands below, which ends the chain in arrange_in_chains.
  auto best = rects.end();
  for (auto it = rects.begin(); it != rects.end(); ++it) {
    if (stands_on(upper, *it) && (best == rects.end() || it->left < best->left)) best = it;
  }
  return best;
}

Rects arrange_in_chains(Rects rects) {
  Rects chains;
  while (!rects.empty()) {
    // Each chain starts at the topmost rectangle left, the leftmost of equals, and follows the
    // leftmost one below.
    auto next = std::ranges::min_element(rects, {}, [](const tagRECT& r) { return std::tuple(r.top, r.left); });
    chains.push_back(*next);
    rects.erase(next);
    while ((next = leftmost_below(chains.back(), rects)) != rects.end()) {
      // The mark can replace the top because a link starts exactly where the entry before it ends.
      // As left, top, right, bottom, {0,0,10,5}, {0,5,10,9}, {2,9,8,12} become {0,0,10,9} and
      // {2,mark,8,12}.
      if (same_columns(*next, chains.back())) {
        chains.back().bottom = next->bottom;
      } else {
        chains.push_back({next->left, continuation_mark, next->right, next->bottom});
      }
      rects.erase(next);
    }
  }
  return chains;
}

bool join_stacked(Rects& rects) {
  const std::size_t count_before = rects.size();
  for (std::size_t upper = 0; upper < rects.size(); ++upper) {
    for (std::size_t lower = 0; lower < rects.size();) {
      if (lower == upper || rects[lower].top != rects[upper].bottom || !same_columns(rects[lower], rects[upper])) {
        ++lower;
        continue;
      }
      // The rectangle now reaches further down, but candidates already passed are not tried again
      // here. merge_rect_list repeats the pass until nothing changes.
      rects[upper].bottom = rects[lower].bottom;
      rects.erase(rects.begin() + static_cast<std::ptrdiff_t>(lower));
      // Erasing an earlier element shifts the upper rectangle down by one index.
      if (lower < upper) --upper;
    }
  }
  return rects.size() != count_before;
}

// The parts of a flat rectangle that lie under or over its neighbours.
Rects supported_parts(const tagRECT& flat, const Rects& rects) {
  Rects neighbours;
  // Both lists come sorted by left edge, which the merge needs and the joining below relies on.
  std::ranges::merge(collect_rects_below(flat, rects), collect_rects_above(flat, rects), std::back_inserter(neighbours),
                     {}, &tagRECT::left, &tagRECT::left);
  Rects parts;
  for (const tagRECT& neighbour : neighbours) {
    const int right = std::min(neighbour.right, flat.right);
    // Overlapping neighbours support one common part, while touching ones start a new part. A flat
    // rectangle from 0 to 30 with neighbours 2..10, 8..15 and 15..40 leaves 2..15 and 15..30.
    if (!parts.empty() && neighbour.left < parts.back().right) {
      parts.back().right = std::max(parts.back().right, right);
    } else {
      parts.push_back({std::max(neighbour.left, flat.left), flat.top, right, flat.bottom});
    }
  }
  return parts;
}

bool trim_slivers(Rects& rects, const SliverLimits& limits) {
  bool changed = false;
  for (std::size_t i = 0; i < rects.size();) {
    // A copy, since the erase below changes the vector.
    const tagRECT rect = rects[i];
    const int width = rect.width();
    const int height = rect.height();
    // Stays empty for a rectangle that is too narrow, or too flat and without neighbours, which
    // deletes it.
    Rects parts;
    if (!limits.too_narrow(width, height)) {
      parts = limits.too_flat(width, height) ? supported_parts(rect, rects) : Rects{rect};
    }
    // One part with the full width means there is nothing to trim. Anything else counts as a
    // change and would keep merge_rect_list going.
    if (parts.size() == 1 && same_columns(parts.front(), rect)) {
      ++i;
      continue;
    }
    rects.erase(rects.begin() + static_cast<std::ptrdiff_t>(i));
    // The parts go to the end, where this same loop examines them in turn. The index stays, as the
    // next rectangle has moved into its place.
    rects.insert(rects.end(), parts.begin(), parts.end());
    changed = true;
  }
  return changed;
}

template <class Predicate>
Rects collect_from_left(std::span<const tagRECT> rects, Predicate wanted) {
  Rects found;
  std::ranges::copy_if(rects, std::back_inserter(found), wanted);
  // The stable sort keeps rectangles with the same left edge in their given order.
  std::ranges::stable_sort(found, {}, &tagRECT::left);
  return found;
}

}  // namespace

Rects resolve_continuations(std::span<const tagRECT> rects) {
  Rects plain(rects.begin(), rects.end());
  // A marked top is the bottom of the entry before it, so the order must be unchanged since the
  // chains were made. The first entry has none before it and keeps its top.
  for (std::size_t i = 1; i < plain.size(); ++i) {
    if (continues_chain(plain[i])) plain[i].top = plain[i - 1].bottom;
  }
  return plain;
}

Rects subtract_rect(const tagRECT& rect, const tagRECT& hole) {
  if (!rect.overlaps(hole)) return {rect};
  const tagRECT cut = rect & hole;
  // Full-width strips above and below the cut, and what is left beside it. Taking 10..20 both ways
  // out of a square 0..30 leaves rows 0..10 and 20..30 whole, and columns 0..10 and 20..30 between
  // them. A hole that covers everything leaves no pieces.
  Rects pieces{{rect.left, rect.top, rect.right, cut.top},
               {rect.left, cut.top, cut.left, cut.bottom},
               {cut.right, cut.top, rect.right, cut.bottom},
               {rect.left, cut.bottom, rect.right, rect.bottom}};
  std::erase_if(pieces, [](const tagRECT& piece) { return piece.is_empty(); });
  return pieces;
}

RectDifference subtract_rects_with_margin(std::span<const tagRECT> rects, std::span<const tagRECT> cutters,
                                          int x_margin, int y_margin) {
  RectDifference result{Rects(rects.begin(), rects.end())};
  for (const tagRECT& cutter : cutters) {
    Rects pieces;
    for (const tagRECT& rect : result.rects) {
      // The bare cutter decides whether to cut, the grown one how much. With a margin of 5, a
      // cutter from 33 leaves a rectangle that ends at 30 alone, although the grown cutter would
      // start at 28.
      if (rect.overlaps(cutter)) {
        std::ranges::copy(subtract_rect(rect, cutter.grown(x_margin, y_margin)), std::back_inserter(pieces));
        result.changed = true;
      } else {
        pieces.push_back(rect);
      }
    }
    // The next cutter works on the pieces the earlier ones left.
    result.rects = std::move(pieces);
  }
  // Without a cut the input comes back as given, in its own order.
  if (result.changed) result.rects = arrange_in_chains(std::move(result.rects));
  return result;
}

Rects merge_rect_list(std::span<const tagRECT> rects, const SliverLimits& limits) {
  Rects working = resolve_continuations(rects);
  for (bool changed = true; changed;) {
    // Joining comes first, so that thin bands with equal columns are measured by their common
    // height and not trimmed one by one. Trimming can in turn leave equal columns, hence the
    // repetition.
    changed = join_stacked(working);
    changed |= trim_slivers(working, limits);
  }
  return arrange_in_chains(std::move(working));
}

Rects collect_rects_above(const tagRECT& rect, std::span<const tagRECT> rects) {
  return collect_from_left(rects, [&](const tagRECT& other) { return stands_on(other, rect); });
}

Rects collect_rects_below(const tagRECT& rect, std::span<const tagRECT> rects) {
  return collect_from_left(rects, [&](const tagRECT& other) { return stands_on(rect, other); });
}

}  // namespace zelk
