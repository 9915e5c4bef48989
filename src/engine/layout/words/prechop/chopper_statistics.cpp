/*
 * Measures how well the proposed cuts of each clump agree with the character boxes in pxy_grid.
 * For a clump that has boxes, replay_cuts lists the cuts in the order of trying, and
 * score_proposals gives each boundary between boxes the cut that fits it best and counts the rest
 * as false. Only a list of piece boxes is split on the way. The results are the info_ tallies,
 * which start from zero in each call, and changes to the chop points, which may lose flags, get a
 * type or be removed.
 */
#include "engine/layout/words/prechop/chopper_statistics.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <vector>

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/geometry/region/region.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/io/box_file.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/chop/vector/chop_points.h"
#include "engine/recognition/chop/vector/point_walks.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// The separating cut is tried after the seams of more than this value.
INT_THRESHOLD chopstats_value_limit{"chopstats_value_limit", 100};
// Also counts seams that would cut off a sliver.
BOOL_THRESHOLD chopstats_seams_at_any_width{"chopstats_seams_at_any_width", true};
// In pitches; a narrower piece is not cut again.
DOUBLE_THRESHOLD chopstats_piece_width{"chopstats_piece_width", 0.25};

// Two columns off still counts as found, three do not.
constexpr int max_miss = 2;  // Columns between a cut and the boundary that it finds.

// A proposed cut.
struct CHOP_BOX {
  I2BOX box;
  CHOP_PT* seam = nullptr;  // Null for a separating cut.

  // A separating cut ranks at the limit because replay_cuts tries it right after the seams above
  // that value.
  int priority() const { return seam ? seam->value : chopstats_value_limit.value(); }
  int length() const { return seam ? seam->total_cut_len() : 0; }
};

using CHOP_BOX_LIST = std::vector<CHOP_BOX>;

// The numbers are stored as the type of a seam's points. A cut is needless where fewer than two
// characters are expected; otherwise it is early or late by its priority against the true cuts.
enum class FalseCut : std::uint8_t { early = 1, late = 2, needless = 3 };

// A box counts if its centre is in the clump, even if it sticks out. The order is kept, and
// score_proposals takes neighbours in the list for neighbours in print.
std::vector<I2BOX> expected_boxes(const std::vector<boxstruct*>& boxes, const I2BOX& clump_box) {
  std::vector<I2BOX> expected;
  for (const boxstruct* box : boxes) {
    if (clump_box.contains(box->box().centre())) expected.push_back(box->box());
  }
  return expected;
}

// Splits the piece that the cut runs through, if that is wide enough.
bool split_piece(std::vector<I2BOX>& pieces, const I2BOX& cut, float min_width) {
  const int x = cut.centre_x();
  // Both comparisons are strict, so a cut on an edge finds no piece. After a cut at 25 has made 10
  // to 40 into 10 to 25 and 25 to 40, another at 25 fails.
  const auto piece = std::ranges::find_if(pieces, [&](const I2BOX& box) { return box.left < x && x < box.right; });
  if (piece == pieces.end() || piece->width() <= min_width) return false;
  // A copy, because the left part overwrites the piece before the right part is made from it.
  const I2BOX whole = *piece;
  *piece = {whole.left, whole.top, x, whole.bottom};
  pieces.emplace_back(x, whole.top, whole.right, whole.bottom);
  return true;
}

void propose_sepchop(CLUMP& clump, std::vector<I2BOX>& pieces, CHOP_BOX_LIST& proposals, float min_width) {
  CLUMPGRP* group = clump.single_group();
  const std::optional<ChopProposal> cut = group ? sep_chop_group(*group) : std::nullopt;
  if (!cut) return;
  const I2BOX box(cut->start, cut->end());
  if (split_piece(pieces, box, min_width)) proposals.push_back({box});
}

void propose_seam(CHOP_PT& lower_end, std::vector<I2BOX>& pieces, CHOP_BOX_LIST& proposals, float min_width) {
  const I2BOX box(lower_end.pos, seam_points(lower_end).back()->pos);
  // A least width of 0 lets through any seam whose centre is inside a piece. The separating cut
  // has to keep to min_width regardless.
  if (split_piece(pieces, box, chopstats_seams_at_any_width ? 0 : min_width)) {
    proposals.push_back({box, &lower_end});
  } else {
    for (CHOP_PT* point : seam_points(lower_end)) {
      point->set_flag({CHOP_FLAGS::useful_cut, CHOP_FLAGS::useful_seam}, false);
    }
  }
}

// The cuts in the order in which they would be tried.
CHOP_BOX_LIST replay_cuts(const POLY_REGN& region, CLUMP& clump) {
  std::vector<CHOP_PT*> seams;
  for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    // Has to be done before the pointers are collected, since `seams` points into this list.
    VECT_CHOP::compress_chops(outline);
    for (CHOP_PT& point : outline.chop_pts()) {
      if (starts_seam(point)) seams.push_back(&point);
    }
  }
  // Seams of equal value stay in the order of the outlines.
  std::ranges::stable_sort(seams, std::ranges::greater{}, &CHOP_PT::value);

  const float min_width = dblmuldbl(chopstats_piece_width, region.pitch);
  std::vector<I2BOX> pieces{clump.box};
  CHOP_BOX_LIST proposals;
  auto seam = seams.begin();
  // With a limit of 100, seams of 180, 120, 100 and 40 are tried as 180, 120, separating cut, 100,
  // 40. Earlier cuts narrow the pieces that are left for later ones.
  for (; seam != seams.end() && (*seam)->value > chopstats_value_limit; ++seam) {
    propose_seam(**seam, pieces, proposals, min_width);
  }
  propose_sepchop(clump, pieces, proposals, min_width);
  for (; seam != seams.end(); ++seam) propose_seam(**seam, pieces, proposals, min_width);
  return proposals;
}

CHOP_BOX_LIST::iterator cut_at_boundary(CHOP_BOX_LIST& proposals, int left, int right) {
  const auto miss = [&](const CHOP_BOX& cut) {
    // The columns between cut and gap, zero or less if they meet. For a gap from 50 to 53, a cut
    // from 55 to 57 gives 55 - 53 = 2, and one from 51 to 52 gives 51 - 52 = -1.
    return std::max<int>(left, cut.box.left) - std::min<int>(right, cut.box.right);
  };
  auto best = proposals.begin();
  for (auto cut = best; cut != proposals.end(); ++cut) {
    // Nearness decides only while the best cut misses the gap. After that a cut must be shorter
    // and no farther off; a separating cut has length 0 and so beats a seam that fits equally
    // well.
    const bool nearer = miss(*best) > 0 && miss(*cut) < miss(*best);
    if (nearer || (miss(*cut) <= miss(*best) && cut->length() < best->length())) best = cut;
  }
  return best != proposals.end() && miss(*best) <= max_miss ? best : proposals.end();
}

void count_false_cut(const CHOP_BOX& cut, FalseCut kind) {
  // A seam of value 0 is tallied with the separating cuts, yet its points still get the type.
  const bool seam = cut.seam && cut.seam->value != 0;
  Published<int>& tally = kind == FalseCut::early  ? (seam ? info_vec_early_bad : info_vp_early_bad)
                          : kind == FalseCut::late ? (seam ? info_vec_late_bad : info_vp_late_bad)
                                                   : (seam ? info_vec_nc : info_vp_nc);
  tally = tally + 1;
  if (!cut.seam) return;
  for (CHOP_PT* point : seam_points(*cut.seam)) point->type = static_cast<std::uint8_t>(kind);
}

void score_proposals(CHOP_BOX_LIST proposals, const std::vector<I2BOX>& expected) {
  // The lowest priority among the true cuts. If those have 250 and 130, a false cut of 180 is
  // early, as it is tried before the last true one, and one of 90 is late. If no boundary is
  // found, none is early.
  int last_true_cut = std::numeric_limits<int>::max();
  for (std::size_t i = 1; i < expected.size(); ++i) {
    const auto found = cut_at_boundary(proposals, expected[i - 1].right, expected[i].left);
    if (found == proposals.end()) {
      info_vec_good_lost = info_vec_good_lost + 1;
      continue;
    }
    info_vec_good_ok = info_vec_good_ok + 1;
    last_true_cut = std::min(last_true_cut, found->priority());
    // Taken out so that it can neither serve another boundary nor count as false. This ends the
    // use of `found`, so its priority is read first.
    proposals.erase(found);
  }
  const FalseCut otherwise = expected.size() < 2 ? FalseCut::needless : FalseCut::late;
  for (const CHOP_BOX& cut : proposals) {
    count_false_cut(cut, cut.priority() >= last_true_cut ? FalseCut::early : otherwise);
  }
}

}  // namespace

void measure_choppers(POLY_BASE_ILIST& regions) {
  for (INT_THRESHOLD* tally : {&info_vec_early_bad, &info_vec_late_bad, &info_vec_nc, &info_vp_early_bad,
                               &info_vp_late_bad, &info_vp_nc, &info_vec_good_ok, &info_vec_good_lost}) {
    tally->reset();
  }
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (CLUMP& clump : region.clumps) {
      if (clump.is_space()) continue;
      std::vector<boxstruct*> boxes = pxy_grid.overlapping_boxes(clump.box).records;
      // A box listed twice would give score_proposals a boundary between the box and itself.
      PXY_GRID::uniq(boxes);
      if (boxes.empty()) {
        for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) outline.remove_all_chops();
      } else {
        // Boxes may touch the clump with all their centres outside it. Nothing is expected then,
        // and its cuts all count as needless.
        score_proposals(replay_cuts(region, clump), expected_boxes(boxes, clump.box));
      }
    }
  }
}

}  // namespace zelk
