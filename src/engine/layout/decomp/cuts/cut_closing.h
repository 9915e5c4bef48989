// A blank band separates text only when it runs from edge to edge of what it separates. These checks keep the cuts
// whose ends are closed: by the region's edge, by a cut that continues them, or by a crossing cut.
#pragma once

#include "engine/layout/decomp/cuts/cut_field.h"

namespace zelk {

// The cuts of one region. Each list is sorted by centre and then by start.
struct CutLists {
  RULE_LINE_LIST horizontal;
  RULE_LINE_LIST vertical;

  RULE_LINE_LIST& of(RunAxis axis) { return axis == RunAxis::row ? horizontal : vertical; }
};

// Deletes open cuts and moves the ends of the others onto the cuts that close them, until nothing changes. With
// `allow_new_cuts`, a crossing cut is first sought near each open end.
void check_cut_lists(CutLists& cuts, const I2BOX& box, const CutField& field, bool allow_new_cuts);

// Divides cuts where they meet another one. True when any was divided.
bool split_crossing_cuts(CutLists& cuts, const I2BOX& box, const CutField& field);

}  // namespace zelk
