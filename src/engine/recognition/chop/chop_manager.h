// Splits candidate characters that hold several touching ones, by trying the choppers in turn.
//
// `font` is that of the candidate's word: a number in font_mgr, or 0. A range of clumps runs from `first` up to, not
// including, `end`; both must be clumps of the region.
#pragma once

#include <array>
#include <string_view>

#include "engine/recognition/chop/chop_plugin.h"

namespace zelk {

class CLASS_MGR;
struct boxstruct;

enum class NoiseMatch { matched, matched_without_noise, no_match };

class CHOP_MGR {
 public:
  CHOP_MGR();

  // Cuts the candidate once, and again any piece that is still rejected and wider than `min_width`. The pieces, and
  // what they make with the rest of the candidate, become classified candidates. Returns the number of cuts.
  int chop_group(CLUMPGRP& group, int font, int vintage, CLASS_MGR& classifiers, POLY_REGN& region,
                 int min_width) const;
  // Cuts the clump along all the seams that it has left. Each piece becomes a classified candidate.
  int cut_all_seams(CLUMP& clump, int font, int vintage, CLASS_MGR& classifiers, POLY_REGN& region) const;
  static bool chopper_available(const CLUMPGRP& group) { return group.chopper() < slot_count; }

  // Cuts and joins the range so that its candidates spell the text. If that cannot be done, no clump is cut and no
  // candidate added.
  static bool chop_for_string(std::u16string_view text, CLUMP* first, CLUMP* end, int font, POLY_REGN& region);
  // Moves specks to the region's noise clumps if the range then spells the text. `first` follows the range's start,
  // and is null if nothing is left.
  static NoiseMatch nr_for_string(std::u16string_view text, CLUMP*& first, CLUMP* end, int font, POLY_REGN& region);

  // Parts the ink in a true character box from the rest of the candidate, which may not survive, and returns the
  // candidate of that ink. Null if there is nothing to part.
  static CLUMPGRP* perfect_chop(CLUMPGRP& group, const boxstruct* box, const boxstruct* next_box, POLY_REGN& region);

 private:
  static constexpr int slot_count = 5;

  std::optional<ChoppedGroups> chop_once(CLUMPGRP& group, POLY_REGN& region) const;

  std::array<CHOPAPI, slot_count> slots_;  // by the chop state at which each is tried
};

extern CHOP_MGR chop_mgr;

}  // namespace zelk
