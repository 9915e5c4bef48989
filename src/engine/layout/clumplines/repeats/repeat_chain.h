// Grows a repeat into the whole chain of equal, evenly spaced pieces that it belongs to.
#pragma once

#include <optional>
#include <vector>

#include "engine/layout/axis.h"
#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

struct RepeatChain {
  RunAxis axis = RunAxis::row;
  std::vector<CLUMP*> members;  // in order along the axis; may be empty
  int piece_count = 0;          // includes pieces that are missing or have run together
  double piece_length = 0;      // means, along and across the axis
  double piece_thickness = 0;
};

// Either of the marks that the repeat search leaves along an axis.
constexpr Flags<CLUMP_FLAGS> repeat_marks(RunAxis axis) {
  using enum CLUMP_FLAGS;
  return axis == RunAxis::row ? Flags<CLUMP_FLAGS>{row_repeat, row_repeat_run}
                              : Flags<CLUMP_FLAGS>{column_repeat, column_repeat_run};
}

constexpr POLY_SHAPE dotted_line_shape(RunAxis axis) {
  return axis == RunAxis::row ? POLY_SHAPE::horizontal_line : POLY_SHAPE::vertical_line;
}

// Nothing if no other repeat is near enough to give a pitch.
std::optional<RepeatChain> grow_chain(EDGES_GRID& grid, RunAxis axis, CLUMP& seed);

}  // namespace zelk
