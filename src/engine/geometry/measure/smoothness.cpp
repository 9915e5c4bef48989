// Counts the turn patterns of outlines.

#include "engine/geometry/measure/smoothness.h"

namespace zelk {
namespace {

// Slides a window of eight turns once round a closed outline and hands the number of each window
// to a visitor. One caller tallies these numbers in a histogram; the other looks them up in a
// table and adds to a smooth or a rough count. Both use the same walk, so the table must be
// indexed by the numbers that this walk produces.
constexpr int min_rated_steps = 32;
constexpr int pattern_length = 8;
constexpr double smooth_share = 0.8;

template <class Visit>
bool for_each_pattern(const POLY_BASE& node, bool with_children, const Visit& visit) {
  const POLY_STEP* outline = node.as<POLY_STEP>();
  if (!outline || outline->count < min_rated_steps) return false;
  const int count = outline->count;
  int pattern = 0;
  // The turn at the start point comes round once more; after it the pattern runs out straight.
  for (int i = 0; i < count + pattern_length - 1; ++i) {
    const int turn =
        i > count ? 0 : (outline->chain_code(i % count) - outline->chain_code((i + count - 1) % count)) & 3;
    // After eight multiplications by 3 a turn's share is a multiple of 6561, so the modulus drops
    // what is older than eight turns.
    pattern = (3 * pattern + turn) % turn_pattern_count;
    // The first visit waits for eight turns, so an outline gets as many visits as it has steps: 32
    // steps take 39 rounds and give 32 visits.
    if (i >= pattern_length - 1) visit(pattern);
  }
  if (with_children) {
    // The child's answer is ignored: a short child adds nothing and its own children are not
    // reached, but the parent still counts as rated.
    for (const POLY_BASE& child : node.children) for_each_pattern(child, true, visit);
  }
  return true;
}

}  // namespace

// The comparison is strict, so a rating without patterns, 0 > 0, is not smooth.
bool SmoothnessRating::is_smooth() const { return smooth > smooth_share * (smooth + rough); }

bool evaluate_smoothness_metric(const POLY_BASE& outline, TurnPatternCounts& counts, bool with_children) {
  return for_each_pattern(outline, with_children, [&](int pattern) { ++counts[pattern]; });
}

bool rate_outline_smoothness(const POLY_BASE& outline, const SmoothPatterns& patterns, SmoothnessRating& rating,
                             bool with_children) {
  return for_each_pattern(outline, with_children,
                          [&](int pattern) { ++(patterns[pattern] ? rating.smooth : rating.rough); });
}

}  // namespace zelk
