/*
 * A cut between two letters is first sought between separate outlines and made at once; failing
 * that, seams through the ink are tried on pieces kept out of the region, and only the best trial
 * is made permanent. Spelling a string leaves the cutting to CHOP_MGR, then removes the rivals of
 * the groups that spell it. Both ways confirm the resulting groups by the page's letters, which
 * must happen after classification, since it reorders existing choices.
 */
#include "engine/layout/words/prechop/letter_chops.h"

#include <algorithm>
#include <optional>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/words/prechop/chop_state_search.h"
#include "engine/layout/words/prechop/prechop_scores.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/word/hypothesis.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/chop/vector/seam_cutting.h"
#include "engine/recognition/core/word_search/string_match.h"
#include "host/page/letter.h"

namespace zelk {
namespace {

// A cut that leaves the wanted letters needs no rival.
BOOL_THRESHOLD stop_at_perfect_seam{"precore_stop_at_perfect_seam", true};

constexpr int perfect_score = 0;

// Holds references, so both letters must outlive it. Whether they are the same letter is told by
// address, not by character: two neighbouring "l" are still a pair.
struct LetterPair {
  // The columns between the two.
  Extent boundary() const {
    // A left letter ending at column 40 and a right one starting at 43 give 40 to 43; if the right
    // one starts at 38, they give 38 to 40. A single letter gives only its right edge.
    Extent columns;
    columns.include(left.right());
    if (&right != &left) columns.include(right.left);
    return columns;
  }

  const LETTER& left;
  const LETTER& right;
};

// Owns the pieces of one trial, so a losing cut goes away with it and leaves the region alone.
struct TrialCut {
  CLUMP_LIST clumps;
  POLY_BASE_LIST outlines;
  int score = 0;
};

bool reads_as(const CLUMPGRP& group, const LETTER& letter) {
  return group.top_nonrej() && group.top_nonrej()->is(letter.code);
}

void read_piece(CLUMP& piece, const LETTER& letter, POLY_REGN& region) {
  classify_and_score(*piece.groups.front(), region);
  confirm_by_letter(*piece.groups.front(), letter.code, letter);
}

bool separate_outlines(CLUMP_IT& it, const LetterPair& letters, POLY_REGN& region) {
  CLUMP& clump = *it;
  CLUMPGRP* const whole = clump.groups.front();
  std::optional<ChopProposal> cut = sep_chop_group(*whole);
  if (!cut) return false;
  const int one_end = cut->start.x;
  // The cut may lean, so its span of columns only has to touch the boundary: for 40 to 43, a cut
  // from 38 to 41 passes and one from 44 to 47 does not. No margin is granted here.
  const int other_end = cut->end().x;
  const Extent boundary = letters.boundary();
  if (std::max(one_end, other_end) < boundary.low || std::min(one_end, other_end) > boundary.high) return false;

  CLUMP* const piece = sep_chop_clump(clump, *cut, it, region);
  // Comes before the check for failure, because the caller goes on to seek seams at `it`.
  it.set_at(&clump);
  if (!piece) return false;
  // The group of the uncut clump has to go first, as read_piece takes whatever group is at the
  // front.
  clump.groups.erase(whole);
  read_piece(clump, letters.left, region);
  read_piece(*piece, letters.right, region);
  return true;
}

std::optional<TrialCut> try_letter_seam(CLUMP& clump, CHOP_PT& start, const LetterPair& letters, POLY_REGN& region) {
  CHOP_PT_LIST seam;
  copy_seam(start, seam);
  TrialCut cut;
  const ChopPieces pieces = clump.test_chop(seam, clump.evaluate_italic_vect(), cut.clumps, cut.outlines);
  if (!pieces) return std::nullopt;

  rebaseline_piece(*pieces.first);
  rebaseline_piece(*pieces.second);
  read_piece(*pieces.first, letters.left, region);
  read_piece(*pieces.second, letters.right, region);
  const CLUMPGRP& left = *pieces.first->groups.front();
  const CLUMPGRP& right = *pieces.second->groups.front();
  const bool is_perfect = stop_at_perfect_seam && reads_as(left, letters.left) && reads_as(right, letters.right);
  cut.score = is_perfect ? perfect_score : left.segmentation_lp + right.segmentation_lp;
  return cut;
}

std::optional<TrialCut> best_seam_cut(CLUMP& clump, const LetterPair& letters, bool take_first, POLY_REGN& region) {
  // With a margin of 3, a boundary of 40 to 43 admits seams from 37 to 46.
  const int left = letters.boundary().low - precore_letter_margin;
  const int right = letters.boundary().high + precore_letter_margin;
  std::optional<TrialCut> best;
  for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    outline.chop_pts().sort(sort_chop_val);
    for (CHOP_PT* point : outline.chop_pts().pointers()) {
      if (!starts_seam_within(*point, left, right)) continue;
      std::optional<TrialCut> cut = try_letter_seam(clump, *point, letters, region);
      // On equal scores the earlier seam stays.
      if (cut && (!best || cut->score > best->score)) best = std::move(cut);
      // Ends the search in this outline only. The next one still gets its trial, but replaces the
      // best only with a higher score.
      if (best && (take_first || (stop_at_perfect_seam && best->score >= perfect_score))) break;
    }
  }
  return best;
}

// With one group per character, any choices will do. Otherwise, as when one group stands for two
// letters, each group must be read by its top choice.
bool is_spelt_well(const WORD_CH& spelling, std::u16string_view text) {
  return spelling.grp_count() == std::ssize(text) || std::ranges::all_of(spelling.pairs(), [](const GRPNCH& pair) {
           return pair.choice == pair.group->top_choice;
         });
}

void make_only_candidate(CLUMPGRP& group, POLY_REGN& region) {
  CLUMP_IT it = region.clumps.at(group.start);
  if (group.clump_count < 2) {
    it->groups.erase_if([&](const CLUMPGRP& other) { return &other != &group; });
    return;
  }
  // The group has to leave its list first, since the join takes ownership of it.
  make_join_permanent(take_from_list(&group), it);
}

}  // namespace

void confirm_by_letter(CLUMPGRP& group, char16_t ch, const LETTER& letter) {
  group.promote_equal_first(ch);
  // Both style flags follow the letter, and the last flag is set even if `ch` was not among the
  // choices.
  group.set_flag(CLUMPGRP_FLAGS::serif, letter.style.has(LetterStyle::serif));
  group.set_flag(CLUMPGRP_FLAGS::sans_serif, letter.style.has(LetterStyle::sans_serif));
  group.set_flag(CLUMPGRP_FLAGS::matches_page_letter);
}

// If the clump ends at column 45 and the next begins at 48, a right letter starting at 52 is
// refused (-3 > -4), but one at 51 is not.
bool chop_between_letters(CLUMP_IT& it, const LETTER& left, const LETTER& right, bool take_first, POLY_REGN& region) {
  // The right letter is rather that of the next clump.
  if (const CLUMP* next = it[1]; next && it->box.right - next->box.left > next->box.left - right.left) return false;

  const LetterPair letters{left, right};
  if (separate_outlines(it, letters, region)) return true;
  std::optional<TrialCut> cut = best_seam_cut(*it, letters, take_first, region);
  if (cut) make_chop_permanent(cut->clumps, cut->outlines, it, region.children, &region);
  return cut.has_value();
}

void spell_letter_string(CLUMP* first, CLUMP* end, std::u16string_view text, const LETTER& letter, POLY_REGN& region) {
  // `end` itself is not part of the string, and without it nothing is done.
  if (!end) return;
  if (const auto spelling = extract_string(text, first, end); spelling && is_spelt_well(*spelling, text)) return;
  if (!CHOP_MGR::chop_for_string(text, first, end, 0, region)) return;

  // Extracted anew, because the chopping has changed the clumps and groups.
  const std::unique_ptr<WORD_CH> spelling = extract_string(text, first, end);
  if (!spelling) return;
  for (const auto& [group, choice] : spelling->pairs()) {
    confirm_by_letter(*group, choice->get_ch(), letter);
    make_only_candidate(*group, region);
  }
}

}  // namespace zelk
