// Keeps the widest free stretch up to date as stretches are covered.

#include "engine/model/clump/widest_gap.h"

#include <algorithm>

namespace zelk {
namespace {

// Where the covered stretch splits the gap, the wider side remains.
void cut_gap(int low, int high, WidestGap& state) {
  const bool covers_end = low < state.gap_end && state.gap_end <= high;
  const bool covers_start = low <= state.gap_start && state.gap_start < high;
  const bool inside = state.gap_start < low && high < state.gap_end;
  if (!covers_start && !covers_end && !inside) return;
  const bool keep_left = covers_start != covers_end ? covers_end : low - state.gap_start >= state.gap_end - high;
  if (keep_left) {
    state.gap_end = low;
  } else {
    state.gap_start = high;
  }
}

}  // namespace

void biggest_gap(int low, int high, WidestGap& state) {
  const int free_after = low - state.high;
  const int free_before = state.low - high;
  if (free_after > state.width() && free_after > free_before) {
    state = {state.low, std::max(state.high, high), state.high, low};
  } else if (free_before > state.width()) {
    state = {std::min(state.low, low), state.high, high, state.low};
  } else {
    state.low = std::min(state.low, low);
    state.high = std::max(state.high, high);
    cut_gap(low, high, state);
  }
}

}  // namespace zelk
