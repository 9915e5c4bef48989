// The neighbour links of the direction records, by axis and side.
#pragma once

#include <array>
#include <span>

#include "engine/layout/axis.h"
#include "engine/model/clump/clump.h"
#include "engine/model/clump/clump_pair.h"

namespace zelk {

// The records of all clumps of a block that take part.
using DirectionRecords = std::span<CLUMP2* const>;

struct LinkSide {
  CLUMP2* CLUMP2::*link;
  RunAxis axis;
  bool forwards;

  CLUMP2* of(const CLUMP2& record) const { return record.*link; }
  // From a box to one on this side of it.
  int gap(const I2BOX& from, const I2BOX& to) const {
    return forwards ? along(axis, to).left - along(axis, from).right : along(axis, from).left - along(axis, to).right;
  }
};

// Backwards first.
constexpr std::array<LinkSide, 2> sides_along(RunAxis axis) {
  if (axis == RunAxis::row) return {{{&CLUMP2::left, axis, false}, {&CLUMP2::right, axis, true}}};
  return {{{&CLUMP2::above, axis, false}, {&CLUMP2::below, axis, true}}};
}

constexpr CLUMP_DIR direction_along(RunAxis axis) {
  return axis == RunAxis::row ? CLUMP_DIR::horizontal : CLUMP_DIR::vertical;
}
// Of a decided direction.
constexpr RunAxis axis_of(CLUMP_DIR direction) {
  return direction == CLUMP_DIR::horizontal ? RunAxis::row : RunAxis::column;
}

// False for null.
inline bool runs_along(const CLUMP2* record, RunAxis axis) {
  return record && record->direction() == direction_along(axis);
}
inline bool is_decided(const CLUMP2& record) { return record.direction() != CLUMP_DIR::undecided; }

// Weights for each direction.
struct DirectionTally {
  long long horizontal = 0;
  long long vertical = 0;
  long long undecided = 0;

  void add(CLUMP_DIR direction, int weight = 1) {
    (direction == CLUMP_DIR::horizontal ? horizontal
     : direction == CLUMP_DIR::vertical ? vertical
                                        : undecided) += weight;
  }
  long long total() const { return horizontal + vertical + undecided; }
  long long along(RunAxis axis) const { return axis == RunAxis::row ? horizontal : vertical; }
  // Undecided on a tie.
  CLUMP_DIR majority() const {
    if (horizontal == vertical) return CLUMP_DIR::undecided;
    return horizontal > vertical ? CLUMP_DIR::horizontal : CLUMP_DIR::vertical;
  }
};

inline DirectionTally tally_directions(DirectionRecords records) {
  DirectionTally tally;
  for (const CLUMP2* record : records) tally.add(record->direction());
  return tally;
}

}  // namespace zelk
