// Rating outlines as smooth or rough by the patterns of eight successive turns along them. Only debug pictures use it.
#pragma once

#include <array>
#include <cstdint>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

inline constexpr int turn_pattern_count = 6561;  // Three kinds of turn, eight in a row.
using TurnPatternCounts = std::array<std::uint16_t, turn_pattern_count>;
using SmoothPatterns = std::array<bool, turn_pattern_count>;

struct SmoothnessRating {
  int smooth = 0;
  int rough = 0;

  bool is_smooth() const;
};

// These add to the caller's counts. They answer false, and count nothing, for anything but a chain-code outline of at
// least 32 steps.
bool evaluate_smoothness_metric(const POLY_BASE& outline, TurnPatternCounts& counts, bool with_children);
bool rate_outline_smoothness(const POLY_BASE& outline, const SmoothPatterns& patterns, SmoothnessRating& rating,
                             bool with_children);

class MANWIN;

// Smooth outlines green, rough ones red, short ones blue.
void plot_outline_smoothness(const POLY_BASE_LIST& outlines, const SmoothPatterns& patterns, MANWIN& window);
// These read the patterns from "a6561.txt" in the debug folder. Without it nothing is shown and nothing is smooth.
void show_outline_smoothness(const POLY_BASE_LIST& outlines, const PIXELS& page);
bool outline_is_smooth(const POLY_BASE& outline);

}  // namespace zelk
