// Applies seams: all the best ones while lines are made, and one at a time during recognition.

#include "engine/recognition/chop/vector/seam_cutting.h"

#include <cstdlib>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/vector/chop_points.h"
#include "engine/recognition/chop/vector/point_walks.h"
#include "engine/recognition/classify/plugin.h"

namespace zelk {
namespace {

// Ties in distance keep the seam met first. Null tells vchop_prechop_split that nothing is left to
// cut, which ends its recursion.
CHOP_PT* most_central_best_seam(const CLUMP& clump) {
  const auto off_centre = [&](const CHOP_PT& point) { return std::abs(point.pos.x - clump.box.centre_x()); };
  CHOP_PT* best = nullptr;
  for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    for (CHOP_PT& point : outline.chop_pts()) {
      if (!starts_seam(point) || !point.flag(CHOP_FLAGS::best_seam)) continue;
      if (!best || off_centre(point) < off_centre(*best)) best = &point;
    }
  }
  return best;
}

// Answers the leftmost and the rightmost of the final pieces; the clump itself if it is not cut.
ChopPieces vchop_prechop_split(CLUMP& clump, CLUMP_LIST& clumps, const TEXT_LINE& line, POLY_REGN& region) {
  CHOP_PT* lower_end = most_central_best_seam(clump);
  if (!lower_end) return {&clump, &clump};
  CHOP_PT_LIST seam;
  // The trial cut gets copies, so the seam's own points stay on their outlines if test_chop yields
  // no pieces.
  copy_seam(*lower_end, seam);
  POLY_BASE_LIST scratch_outlines;
  CLUMP_LIST scratch_clumps;
  const ChopPieces pieces = clump.test_chop(seam, clump.evaluate_italic_vect(), scratch_clumps, scratch_outlines);
  if (!pieces) return {&clump, &clump};

  pieces.first->update_sublines(line);
  pieces.second->update_sublines(line);
  CLUMP_IT it = clumps.at(&clump);
  make_chop_permanent(scratch_clumps, scratch_outlines, it, region.children, &region);
  // Each half is split again, and only the outer ends are answered. If the clump parts into A and
  // B, and B into C and D, the result is A and D.
  return {vchop_prechop_split(*pieces.first, clumps, line, region).first,
          vchop_prechop_split(*pieces.second, clumps, line, region).second};
}

}  // namespace

void copy_seam(CHOP_PT& lower_end, CHOP_PT_LIST& seam) {
  const std::vector<CHOP_PT*> sources = seam_points(lower_end);
  // The copies are appended from the lower end up, the order in which seam_points walks the links.
  for (const CHOP_PT* source : sources) seam.emplace_back(*source);
  // This needs a loop of its own: a point's links may lead to one further along the seam, whose
  // copy must exist by then.
  for (const CHOP_PT* source : sources) source->copy->remap();
  // Turns the temporary link round: the source's `copy` is cleared, and the duplicate's leads back
  // to its source.
  for (CHOP_PT* source : sources) std::exchange(source->copy, nullptr)->copy = source;
}

void vchop_prechop_clump(CLUMP_IT& it, CLUMP_LIST& clumps, TEXT_LINE& line, CLASSAPI* classifier, POLY_REGN& region) {
  const auto [first, last] = vchop_prechop_split(*it, clumps, line, region);
  it.set_at(last);
  // Equal ends mean that no cut was made, so the clump is not classified again.
  if (!classifier || first == last) return;
  for (CLUMP& piece : ClumpRun(first, last->next())) classifier->classify_group(*piece.single_group(), 0, &region);
}

CHOP_PT_LIST take_seam(CHOP_PT& lower_end) {
  CHOP_PT_LIST seam;
  // seam_points gathers the whole seam before the first point leaves its list.
  for (CHOP_PT* point : seam_points(lower_end)) seam.push_back(take_from_list(point));
  return seam;
}

std::optional<ChopProposal> vchop_chop_vec(CLUMPGRP& group) {
  CHOP_PT* best = nullptr;
  const CLUMP* owner = nullptr;
  for (const CLUMP& clump : group.clumps()) {
    for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      for (CHOP_PT& point : outline.chop_pts()) {
        // Equal values keep the first seam found. With seams worth 30, 12 and -5, successive calls
        // propose 30, then 12, then nothing; a value of 0 still counts.
        if (!starts_seam(point) || (best && point.value <= best->value)) continue;
        best = &point;
        owner = &clump;
      }
    }
  }
  if (!best || best->value < 0) return std::nullopt;

  CHOP_PT_LIST seam = take_seam(*best);
  // `best` is still valid here, since its point has only moved into `seam`, whose back is the far
  // end.
  const I2COORD vector = seam.back()->pos - best->pos;
  return ChopProposal{
      .start = best->pos, .vector = vector, .side = owner->evaluate_italic_vect(), .seam = std::move(seam)};
}

CLUMP* vchop_chop_clump(CLUMP& clump, ChopProposal& proposal, CLUMP_IT& it, POLY_BASE& region) {
  return clump.chop(proposal.seam, proposal.side, it, region);
}

void VECT_CHOP::compress_chops(POLY_STEP& outline) {
  CHOP_PT_LIST copies;
  compress_chops1(outline.chop_pts(), copies);
  for (const POLY_STEP& hole : only<POLY_STEP>(outline.children)) compress_chops1(hole.chop_pts(), copies);
  compress_chops2(copies);
  outline.remove_all_chops();
  spread_chop_pts(copies);
  // Only the outer outline's list is sorted by value; points of holes stay in the order in which
  // they were spread.
  outline.chop_pts().sort(sort_chop_val);
}

}  // namespace zelk
