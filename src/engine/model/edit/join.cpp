// Makes candidates of one clump and of several, and merges the clumps of one that has been accepted.

#include <algorithm>

#include "engine/model/edit/clump_edit.h"
#include "engine/model/edit/group_order.h"

namespace zelk {
namespace {

// Both counters live in a byte, so sums beyond its range stick at the limit instead of wrapping
// round to a small number.
void add_chops(CLUMPGRP& joined, int count, int strongest) {
  joined.strong_chops = saturated_byte(joined.strong_chops + count);
  joined.strongest_chop = saturated_byte(std::max<int>(joined.strongest_chop, strongest));
}

void delete_groups(const CLUMPGRP_ILIST& groups) {
  for (CLUMPGRP* group : groups.pointers()) take_from_list(group);
}

}  // namespace

CLUMPGRP* CLUMP::make_clumpgrp(CLUMP* end) {
  return groups.push_front(std::make_unique<CLUMPGRP>(this, end, box, 1, perimeter()));
}

std::unique_ptr<CLUMPGRP> CLUMP::test_join(CLUMP* end) {
  const ClumpRun run(this, end);
  if (std::ranges::any_of(run, &CLUMP::is_space)) return nullptr;

  // The end pointer is written directly, so a trial is not yet entered among the candidates ending
  // at `end` and can be dropped freely. `join` calls `set_end` once it keeps the result.
  auto joined = std::make_unique<CLUMPGRP>();
  joined->start = this;
  joined->end = end;
  joined->set_flag(CLUMPGRP_FLAGS::joined);
  for (const CLUMP& clump : run) {
    joined->box |= clump.box;
    joined->weight = std::min(joined->weight + clump.perimeter(), max_coordinate);
    ++joined->clump_count;
    if (const CLUMPGRP* alone = clump.single_group()) add_chops(*joined, alone->strong_chops, alone->strongest_chop);
    // The cut value of a later clump belongs to a cut inside the run. That of the first clump lies
    // on the run's left border and must not count.
    if (&clump != this && clump.cut_value != 0)
      add_chops(*joined, clump.cut_value >= strong_chop_value(), clump.cut_value);
  }
  return joined;
}

CLUMPGRP* CLUMP::join(CLUMP* end) {
  std::unique_ptr<CLUMPGRP> joined = test_join(end);
  if (!joined) return nullptr;
  joined->set_end(end);
  return insert_by_clump_count(std::move(joined), groups);
}

CLUMPGRP* make_join_permanent(std::unique_ptr<CLUMPGRP> group, CLUMP_IT& it) {
  CLUMP& survivor = *it;
  CLUMP* const end = group->end;
  // Detached first, or the loop over the candidates ending at `end` would lower this one's count
  // too.
  group->set_end(nullptr);
  survivor.groups.clear();
  int merged = 0;
  for (CLUMP* clump = survivor.next(); clump && clump != end; clump = survivor.next()) {
    delete_groups(clump->ending_groups());
    survivor.add_clump(take_from_list(clump));
    ++merged;
  }
  if (end) {
    for (CLUMPGRP* spanning : end->ending_groups().pointers()) {
      // With two clumps merged, a candidate of four that began one clump earlier now covers two.
      // One that falls to a single clump or less would compete with the accepted candidate and
      // goes.
      spanning->clump_count -= merged;
      if (spanning->clump_count <= 1) take_from_list(spanning);
    }
  }
  group->set_end(end);
  group->clump_count = 1;
  return survivor.groups.push_back(std::move(group));
}

}  // namespace zelk
