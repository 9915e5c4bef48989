// Finds the widest free stretch between covered stretches that arrive in any order.
#pragma once

namespace zelk {

struct WidestGap {
  int low = 0;  // the span of everything covered so far
  int high = 0;
  int gap_start = 0;
  int gap_end = 0;

  // After the first stretch.
  static WidestGap covering(int low, int high) { return {low, high, high, high}; }

  int width() const { return gap_end - gap_start; }
};

// Covers the stretch from `low` to `high`.
void biggest_gap(int low, int high, WidestGap& state);

}  // namespace zelk
