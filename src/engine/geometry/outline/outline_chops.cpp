// The chop points that a chain-code outline owns: taking them over, and weeding out those whose seam is broken.

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {
namespace {

// No seam is nearly this long; links that go on for longer form a ring.
constexpr int max_seam_cuts = 100;

// Looks after the chop points stored in chain-code outlines. New points are first matched to the
// outline's steps; later, broken seams are marked with the dead flag and a separate call deletes
// the marked points. Marking has to come first, because partners are raw pointers and both ends of
// a cut must go together. Relinking to copies relies on the copy pointers, so it must run before
// they are reset.
bool starts_sound_cut(const CHOP_PT& point) { return point.is_mutual() && !point.partner->is_dead(); }

// A seam may touch the outline, its parent and the children of `family_head`.
bool is_seam_sound(const CHOP_PT& first, const POLY_STEP& outline, const POLY_BASE* family_head) {
  const CHOP_PT* point = &first;
  for (int cuts = 0; cuts < max_seam_cuts; ++cuts) {
    if (point->is_dead() || !starts_sound_cut(*point)) return false;
    const CHOP_PT& far_end = *point->partner;
    const bool in_family = far_end.outline == &outline || far_end.outline == outline.parent ||
                           (family_head && family_head->children.contains(far_end.outline));
    if (!in_family) return false;
    point = far_end.next_chop;
    if (!point) return true;
    // The next cut has to start on the outline where this one ended.
    if (point->outline != far_end.outline) return false;
  }
  return false;
}

void kill_seam_from(CHOP_PT* point) {
  for (int cuts = 0; point && cuts < max_seam_cuts; ++cuts) {
    point->set_flag(CHOP_FLAGS::dead);
    // The partner belongs to another cut, so it is left alive.
    if (!point->is_mutual()) return;
    point->partner->set_flag(CHOP_FLAGS::dead);
    point = point->partner->next_chop;
  }
}

// Goes one level down only: holes are included, outlines inside the holes are not.
template <class Visit>
void for_own_and_hole_chops(POLY_STEP& outline, Visit visit) {
  visit(outline.chop_pts());
  for (POLY_STEP& hole : only<POLY_STEP>(outline.children)) visit(hole.chop_pts());
}

}  // namespace

void POLY_STEP::insert_chops(CHOP_PT_LIST& list, int window) {
  if (list.empty()) return;
  list.sort(sort_chop_index);
  CHOP_PT_IT wanted = list.begin();
  for (const OutlineStep step : steps()) {
    if (!wanted) break;
    // With index 12 and window 3, steps 9 to 12 are tried and the first one at the right position
    // wins. If even step 12 does not match, the point is taken over as dead.
    if (step.index < wanted->index - window || step.index > wanted->index) continue;
    const bool found = wanted->pos == step.from();
    if (!found && step.index < wanted->index) continue;
    if (!found) wanted->set_flag(CHOP_FLAGS::dead);
    wanted->outline = this;
    wanted->index = step.index;
    ++wanted;
  }
  chop_points_.splice_back(list);
  chop_points_.sort(sort_chop_val);
}

void POLY_STEP::markup_bad_chops(bool from_parent) {
  for (CHOP_PT& point : chop_points_) {
    if (!starts_sound_cut(point)) point.set_flag(CHOP_FLAGS::dead);
  }
  // Children come before the seam check, so that a seam through a hole sees the points just marked
  // there.
  for (POLY_STEP& child : only<POLY_STEP>(children)) child.markup_bad_chops(true);
  for (CHOP_PT& point : chop_points_) {
    // For a hole the family is its parent's children, so a seam may run on to a sibling hole.
    if (is_seam_sound(point, *this, from_parent ? parent : this)) continue;
    kill_seam_from(&point);
    // The first call follows the seam through the partner; this one follows it the other way,
    // through the point's own next_chop.
    kill_seam_from(point.next_chop);
  }
}

void POLY_STEP::remove_bad_chops() {
  chop_points_.erase_if([](const CHOP_PT& point) { return point.is_dead(); });
  for (POLY_STEP& child : only<POLY_STEP>(children)) child.remove_bad_chops();
}

void POLY_STEP::remove_all_chops() {
  for_own_and_hole_chops(*this, [](CHOP_PT_LIST& points) { points.clear(); });
}

void POLY_STEP::remap_chops() {
  for_own_and_hole_chops(*this, [](CHOP_PT_LIST& points) {
    for (CHOP_PT& point : points) point.remap();
  });
}

void POLY_STEP::demap_chops() {
  for_own_and_hole_chops(*this, [](CHOP_PT_LIST& points) {
    for (CHOP_PT& point : points) point.copy = nullptr;
  });
}

}  // namespace zelk
