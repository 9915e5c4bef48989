// Runs the stages of the vector chopper, and measures the points between them.

#include "engine/recognition/chop/vector/chop_points.h"

#include <algorithm>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/chop/vector/seam_search.h"
#include "engine/recognition/langpack/chop_valuer.h"
#include "engine/recognition/langpack/model_observer.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

INT_THRESHOLD vchop_default_xheight{"vchop_default_xheight", 20};  // in pixels, for a line of unknown height

// A negative setting counts as 0, so the fallback height cannot drop below that.
int x_height_of(const CLUMP& clump) {
  return clump.sublines.known() ? clump.sublines.x_height() : std::max<int>(vchop_default_xheight, 0);
}

// Visits the outer outline's own list, not those of its holes. Without a first choice, the reject
// character stands in as the reading.
void tree_value_chops(const SeamSearch& search) {
  const CLASS_CH reject(CLASSIFIER_NAME::CSEL, 0, reject_char);
  const CLASS_CH* reading = search.clump.first_choice();
  for (CHOP_DETAIL& point : Details(search.outline)) {
    point.tree_value(reading ? *reading : reject, search.xht, search.italic);
  }
}

// Points already present end the work, so a repeated call keeps earlier seams. With
// vchop_keep_dead set, an outline whose points are all dead is cleared and searched anew.
void vchop_outline(POLY_STEP& outline, const CLUMP& clump) {
  if (vchop_keep_dead != 0 && std::ranges::all_of(outline.chop_pts(), &CHOP_PT::is_dead)) outline.remove_all_chops();
  if (!outline.chop_pts().empty()) return;
  SeamSearch search{outline, clump, x_height_of(clump), clump.evaluate_italic_vect()};
  find_cuts(search);
  tie_breaker(search);
  value_chops(search);
  cluster_groups(search);
  find_seams(search);
  find_so_seams(search);
  value_seams(search);
  if (chop_tree_value_level >= chop_tree_scores_level && chop_valuer.is_trained()) tree_value_chops(search);
  thin_seams(search);
}

}  // namespace

// Truncates: an x-height of 20 and a share of 0.125 give 2.5, hence 2, so NotchFinder can take a
// flat run of 3 steps as a shoulder.
int SeamSearch::length(double share) const { return static_cast<int>(dblmuldbl(xht, share)); }

// The cost is measured once, from the lower point, and passed on through pd, so both ends carry
// the same figure.
void SeamSearch::make_partners(CHOP_DETAIL& lower, CHOP_DETAIL& upper) const {
  lower.set_partner(&upper, lower.full_distance(xht, italic, &upper));
  upper.set_partner(&lower, lower.pd);
}

void SeamSearch::discard(CHOP_DETAIL& point) {
  point.set_flag(CHOP_FLAGS::dead);
  point.partner = nullptr;
  // Kept rather than destroyed, because delete_silly_chops still asks later points whether their
  // partner is dead.
  discarded.push_back(take_from_list(&point));
}

// Needs the points in index order. The last stretch wraps: with 40 steps and points at 5, 18 and
// 30, it covers 40 + 5 - 30 = 15 steps.
void compute_chop_bbox(POLY_STEP& outline) {
  if (outline.chop_pts().empty()) return;
  for (CHOP_DETAIL& point : Details(outline)) {
    const CHOP_DETAIL* next = next_in_list(&point);
    point.box = stretch_box(point, (next ? next->index : outline.count + first_point(outline)->index) - point.index);
  }
  for (POLY_STEP& child : only<POLY_STEP>(outline.children)) compute_chop_bbox(child);
}

// Reads the boxes, so compute_chop_bbox must run first. A seam without a far end gets 0.
void compute_chop_overlaps(POLY_STEP& outline) {
  for (CHOP_DETAIL& point : Details(outline)) point.ov = point.compute_overlap(seam_end(point));
}

void value_chops(const SeamSearch& search) {
  for_each_outline(search.outline, [&](POLY_STEP& outline) {
    for (CHOP_DETAIL& point : Details(outline)) point.simple_value(search.xht, search.italic);
  });
}

int VECT_CHOP::vchop_clump(CLUMP& clump) {
  // Clumps with these flags are not searched, yet answer 1.
  if (clump.flag({CLUMP_FLAGS::row_repeat, CLUMP_FLAGS::nil_sign})) return 1;
  for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) vchop_outline(outline, clump);
  if (model_observer) model_observer->on_seams(clump);
  return clump.groups.empty() ? 0 : clump.groups.front()->count_chops();
}

}  // namespace zelk
