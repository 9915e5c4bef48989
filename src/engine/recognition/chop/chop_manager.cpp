// The order of the choppers, and what follows a cut.

#include "engine/recognition/chop/chop_manager.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/chop/projection/projection_chopper.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/chop/truth/ground_truth.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

// Cuts character groups and clumps into smaller pieces and has each piece classified. chop_group
// works on a group: it asks the choppers in the order of their slots, starting from the state
// stored in the group, and goes on with pieces that are still unread. cut_all_seams works on a
// clump and cuts it at gaps or seams until no cut is left. Both answer the number of cuts.
DEBUGCLASS pchop_debug_control{"pchop_debug_control", CDM_DISABLE};
DEBUGCLASS sepchop_debug_control{"sepchop_debug_control"};
DEBUGCLASS vecchop_debug_control{"vecchop_debug_control"};
DEBUGCLASS vpchop_debug_control{"vpchop_debug_control", CDM_DISABLE};

// Chop states are stored in outline files, so the unused one keeps its place.
enum ChopState { by_truth = 0, by_separation = 2, by_seam = 3, by_projection = 4 };

bool is_unread(const CLUMPGRP& group) { return group.choices.empty() || group.first_char() == reject_char; }

// Between two outlines of the clump, or else along its best seam that leaves no sliver. Answers the right piece, or
// null.
CLUMP* cut_off(CLUMP& clump, POLY_REGN& region) {
  constexpr int sliver_share = 6;  // of the x-height
  CLUMPGRP* group = clump.single_group();
  if (!group) return nullptr;
  CLUMP_IT it = region.clumps.at(&clump);
  // An outline that ends at or above the middle of the clump, y growing downwards, counts as an
  // accent. With one present the gap search is skipped, so that a dot or accent is not cut off its
  // letter.
  const bool has_accent = std::ranges::any_of(
      clump.outlines, [&](const POLY_BASE& outline) { return outline.box.bottom <= clump.box.centre_y(); });
  if (!has_accent) {
    if (std::optional<ChopProposal> gap = sep_chop_group(*group)) return sep_chop_clump(clump, *gap, it, region);
  }
  const int margin = clump.sublines.x_height() / sliver_share;
  while (std::optional<ChopProposal> seam = vchop_chop_vec(*group)) {
    // With an x-height of 30 the margin is 5 pixels. A seam that fails the test is dropped and the
    // next one asked for, which relies on vchop_chop_vec not offering the same seam again.
    if (crosses_columns(*seam, clump.box, margin)) return vchop_chop_clump(clump, *seam, it, region);
  }
  return nullptr;
}

}  // namespace

// Stands below the debug controls because objects in one file are built from top to bottom, and
// the constructor hands out their addresses.
CHOP_MGR chop_mgr;

CHOP_MGR::CHOP_MGR() {
  // The chop state is the index into the slots, so these positions must match ChopState. Slot 1 is
  // not set up.
  slots_[by_truth].setup("pchop", &pchop_debug_control, {.image_chopper = pchop_chop_group});
  slots_[by_truth].set_debug(debug_everywhere);
  slots_[by_separation].setup("sepchop", &sepchop_debug_control,
                              {.group_chopper = sep_chop_group, .clump_chopper = sep_chop_clump});
  slots_[by_seam].setup("vecchop", &vecchop_debug_control,
                        {.group_chopper = vchop_chop_vec, .clump_chopper = vchop_chop_clump});
  slots_[by_projection].setup("vpchop", &vpchop_debug_control, {.image_chopper = vp_chop_group});
}

// The chopper that succeeds is the first to be asked next time.
std::optional<ChoppedGroups> CHOP_MGR::chop_once(CLUMPGRP& group, POLY_REGN& region) const {
  // A chopper that fails moves the group's own state on, so a later call for this group does not
  // begin with it again.
  for (; chopper_available(group); group.inc_chop_state()) {
    if (const auto pieces = slots_[group.chopper()].chop_group(group, region)) return pieces;
  }
  return std::nullopt;
}

int CHOP_MGR::chop_group(CLUMPGRP& group, int font, int vintage, CLASS_MGR& classifiers, POLY_REGN& region,
                         int min_width) const {
  const std::optional<ChoppedGroups> pieces = chop_once(group, region);
  if (!pieces) return 0;
  const auto& [left, right] = *pieces;

  const auto classify = [&](CLUMPGRP* made) {
    if (!made) return;
    made->set_vintage(vintage);
    langpack.classify_and_prune(*made, nullptr, font, classifiers, region);
  };
  classify(&left);
  classify(&right);
  // Makes the group from the old start up to the cut if there is none yet; the next line does the
  // same from the cut to the old end. The pieces can then also be read together with their
  // neighbours. A null from join is skipped by classify.
  if (!group_between(*group.start, left.end)) classify(group.start->join(left.end));
  if (group.end && !group_between(*right.start, group.end)) classify(right.start->join(group.end));

  int cuts = 1;
  for (CLUMPGRP* piece : {&left, &right}) {
    const int width = piece->box.width();
    // A piece as wide as the whole group is not cut again, which keeps the recursion finite. With
    // min_width 5 and a group of 20, a piece of 12 goes on, but pieces of 5 or 20 do not.
    if (width > min_width && width < group.box.width() && is_unread(*piece)) {
      cuts += chop_group(*piece, font, vintage, classifiers, region, min_width);
    }
  }
  return cuts;
}

int CHOP_MGR::cut_all_seams(CLUMP& clump, int font, int vintage, CLASS_MGR& classifiers, POLY_REGN& region) const {
  CLUMP* rest = cut_off(clump, region);
  if (!rest) return 0;
  int cuts = 1;
  for (CLUMP* piece : {&clump, rest}) {
    piece->single_group()->set_vintage(vintage);
    langpack.classify_and_prune(*piece->single_group(), nullptr, font, classifiers, region);
    // There is no width limit here; the recursion ends when cut_off finds nothing. If the left
    // piece stays whole and the rest is cut once more, the answer is 2.
    cuts += cut_all_seams(*piece, font, vintage, classifiers, region);
  }
  return cuts;
}

}  // namespace zelk
