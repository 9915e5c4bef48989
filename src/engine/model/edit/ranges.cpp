// Moves, deletes and copies clumps while keeping the candidates that start, end or pass there consistent.

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/edit/group_order.h"
#include "engine/model/edit/rule_pieces.h"
#include "engine/model/word/word_break.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// How far a clump may stick out of the box of an outline that holds its centre.
INT_THRESHOLD centrement_margin{"clump_centrement_margin", 16};

// Stops just after the nearest space, or at the front of the list. `move` starts there because a
// candidate that begins before the range can reach into it.
CLUMP* start_of_word(CLUMP* clump) {
  while (clump->previous() && !clump->previous()->is_space()) clump = clump->previous();
  return clump;
}

// Whether the run of a candidate changes when `moved` is put in front of `before`.
bool is_broken_by_move(const CLUMPGRP& group, const CLUMP* moved, const CLUMP* before) {
  // Take clumps A B C D with D moved in front of B. A-B would get D in its middle and is broken,
  // while A-D keeps the same clumps. B-C starts at the target, so D lands outside it and it stays.
  if (group.start == moved) return group.clump_count >= 2;
  const bool holds_moved = group.clumps().contains(moved);
  return group.start == before ? holds_moved : holds_moved != group.clumps().contains(before);
}

// Two candidates with the same start and the same end cover the same run, so this tells whether
// redirecting an end would produce a duplicate.
bool has_group_from(const CLUMPGRP_ILIST& ending, const CLUMP* start) {
  return std::ranges::any_of(ending, [&](const CLUMPGRP& group) { return group.start == start; });
}

// Takes a clump out of its list. The candidates that covered it shrink, unless that repeats one that exists.
std::unique_ptr<CLUMP> withdraw(CLUMP& clump) {
  CLUMP* const following = clump.next();
  if (following) {
    for (CLUMPGRP* group : following->ending_groups().pointers()) {
      // With A B C and B withdrawn, the candidate A is about to end at C. An existing A-B already
      // ends there and would become its double, so it goes. B alone would become an empty run.
      if (group->start == &clump || has_group_from(clump.ending_groups(), group->start)) take_from_list(group);
    }
  }
  // Must follow the duplicate check, which still needs the list of candidates ending at the clump.
  redirect_endings(clump.ending_groups(), following);
  while (std::unique_ptr<CLUMPGRP> group = clump.groups.pop_front()) {
    // The `continue` destroys the candidate: nothing follows to start it from, it has no end
    // clump, or `following` already has one with that end.
    if (!following || !group->end || has_group_from(group->end->ending_groups(), following)) continue;
    group->start = following;
    --group->clump_count;
    following->groups.push_back(std::move(group));
  }
  return take_from_list(&clump);
}

// Returns the word break that this leaves empty, if any.
WORDBRK* replace_as_boundary(POLY_REGN& region, const CLUMP* old, CLUMP* replacement) {
  // Lines and breaks hold bare pointers to their first clump and to the one after their last, so
  // both kinds must let go of the old clump before it is freed.
  for (TEXT_LINE& line : region.textlines) {
    if (line.first_clump == old) line.first_clump = replacement;
    if (line.end_clump == old) line.end_clump = replacement;
  }
  for (WORDBRK& run : region.wordbrks) {
    if (run.first_clump == old) run.first_clump = replacement;
    if (run.end_clump == old) run.end_clump = replacement;
    // A break from B up to C becomes C up to C when B goes, which is how an empty one shows. The
    // null test passes over breaks whose borders are already null.
    if (run.first_clump && run.first_clump == run.end_clump) return &run;
  }
  return nullptr;
}

// Gives the candidates of fresh copies their ends. The last copy only closes the range.
void link_copies(CLUMP_LIST& list) {
  // A candidate of n clumps in copy i ends at copy i + n. With four copies, one of two clumps from
  // copy 1 ends at copy 3 and stays, while one of three has no end here and is erased.
  const std::vector<CLUMP*> copies = list.pointers();
  for (std::size_t i = 0; i + 1 < copies.size(); ++i) {
    copies[i]->groups.erase_if([&](const CLUMPGRP& group) { return i + group.clump_count >= copies.size(); });
    for (CLUMPGRP& group : copies[i]->groups) group.set_end(copies[i + group.clump_count]);
  }
}

// Needs the ends set by `link_copies`, since box and count are recomputed by walking from start to
// end.
void refit(CLUMPGRP& group, const CLUMP_ILIST& thinned) {
  I2BOX box;
  for (const CLUMP& clump : group.clumps()) {
    box |= clump.box;
    if (thinned.contains(&clump)) group.clear_choices();
  }
  group.box = box;
  group.clump_count = group.clumps().count();
}

}  // namespace

void CLUMP::move(CLUMP* first, CLUMP* last, CLUMP* before, CLUMP_LIST& list) {
  // Without a target the nearer end of the range wins. With `first` starting at 100, `last` at 200
  // and this clump from 120 to 130, the distances are 20 and 70, so it goes before `first`.
  if (!before) before = box.left - first->box.left < last->box.left - box.right ? first : last;
  if (before == this) return;
  for (CLUMP& clump : ClumpRun(start_of_word(first), last)) {
    clump.groups.erase_if([&](const CLUMPGRP& group) { return is_broken_by_move(group, this, before); });
  }
  // The clump's own candidates let go of their ends first, so that the redirections below concern
  // those of other clumps.
  for (CLUMPGRP& group : groups) group.set_end(nullptr);
  // `next()` is the old neighbour as long as the clump is still in the list, so this comes before
  // the move. What ended at `before` is redirected afterwards, as this clump now stands there.
  redirect_endings(ending_groups_, next());
  list.at(before).insert_before(take_from_list(this));
  redirect_endings(before->ending_groups_, this);
  if (CLUMPGRP* alone = single_group()) alone->set_end(before);
}

// Returns the clump that follows after all removals. When a word break runs empty, one
// neighbouring clump is destroyed as well: the preceding one for a negative direction or at the
// end of the list, else the following one.
CLUMP* CLUMP::destroy(POLY_REGN& region, int direction) {
  CLUMP* following = next();
  CLUMP* const preceding = previous();
  for (POLY_BASE& outline : outlines) forget_rule_pieces(outline);
  while (POLY_BASE* outline = outlines.pop_front()) take_from_list(outline);
  // Holding the clump here keeps `this` alive until the function returns, although it has left the
  // list.
  const std::unique_ptr<CLUMP> self = withdraw(*this);

  if (WORDBRK* emptied = replace_as_boundary(region, this, following)) {
    // Cleared before the recursion, which would otherwise find this break again as an empty one
    // and destroy it twice.
    emptied->first_clump = emptied->end_clump = nullptr;
    if (preceding && (direction < 0 || !following)) {
      preceding->destroy(region, direction);
    } else if (following) {
      // The recursion deletes `following`, so its result has to replace the pointer.
      following = following->destroy(region, direction);
    }
    emptied->destroy(region);
  }
  return following;
}

void copy_clump_range(CLUMP* first, CLUMP* last, CLUMP_LIST& to, POLY_BASE_LIST& outlines) {
  CLUMP_LIST copies;
  for (CLUMP& clump : ClumpRun(first, last ? last->next() : nullptr)) copies.push_back(clump.deep_copy(outlines));
  // Linking counts positions from the front of the list, so it must happen before the copies join
  // whatever `to` already holds.
  link_copies(copies);
  to.splice_back(copies);
}

void nr_clump_range(CLUMP* first, int count, CLUMP* end, int min_area, const POLY_BASE* leave_out, CLUMP_LIST& to) {
  CLUMP_LIST copies;
  CLUMP_ILIST thinned;
  for (const CLUMP& clump : ClumpRun(first, end ? end : first->next())) {
    // With a count of 2, the first two clumps lose their small outlines and later ones are held to
    // an area of 0.
    CLUMP* copy = copies.push_back(clump.shallow_copy(leave_out, count-- > 0 ? min_area : 0));
    if (copy->outlines.size() < clump.outlines.size()) thinned.push_back(copy);
  }
  // The closing copy is complete and is never withdrawn, so each other copy has a clump after it
  // to which candidates can be redirected.
  const CLUMP* closing = copies.push_back((end ? end : first)->shallow_copy(nullptr, 0));
  link_copies(copies);

  for (CLUMP* copy : copies.pointers()) {
    if (copy == closing || !copy->outlines.empty() || copy->is_space()) continue;
    // Taken off the thinned list first, because `withdraw` hands back the clump and dropping that
    // result deletes it.
    thinned.erase(copy);
    withdraw(*copy);
  }
  // Done after the last withdrawal, when the runs no longer change.
  for (CLUMP& copy : ClumpRun(copies.front(), closing)) {
    for (CLUMPGRP& group : copy.groups) refit(group, thinned);
  }
  to.splice_back(copies);
}

void CLUMP::fast_centrement(const POLY_BASE& outline, CLUMP_LIST& from, CLUMP_LIST& to) {
  // The nulls that mark moved clumps land in this temporary array, not in `from`, which simply
  // loses those clumps.
  std::vector<CLUMP*> clumps = from.pointers();
  move_clumps_inside(outline, clumps, to);
}

void move_clumps_inside(const POLY_BASE& outline, std::span<CLUMP*> clumps, CLUMP_LIST& to) {
  // Two cheap box tests spare most clumps the winding computation. At the default margin, an
  // outline from 0 to 100 accepts clumps within -16 to 116, but their centre must still lie within
  // 0 to 100.
  const I2BOX reach = outline.box.grown(centrement_margin, centrement_margin);
  std::vector<WIND_REC> queries;
  for (int index = 0; index < std::ssize(clumps); ++index) {
    CLUMP& clump = *clumps[index];
    if (!reach.contains(clump.box)) continue;
    const I2COORD centre = clump.clump_centre_coord();
    if (!outline.box.contains(centre)) continue;
    queries.push_back({.outline = clump.first_outline(), .index = index, .point = centre});
  }
  if (queries.empty()) return;
  outline.fast_winding(queries);
  // Sorting by index moves the clumps in the order they had in the input, whatever order the
  // queries are in by now.
  std::ranges::sort(queries, {}, &WIND_REC::index);
  for (const WIND_REC& query : queries) {
    if (query.winding != 0) to.push_back(take_from_list(std::exchange(clumps[query.index], nullptr)));
  }
}

}  // namespace zelk
