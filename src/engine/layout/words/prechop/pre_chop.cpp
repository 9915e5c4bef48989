// Segments each region once, and learns from the result how broken or how joined its print is.

#include "engine/layout/words/prechop/pre_chop.h"

#include <algorithm>
#include <span>
#include <vector>

#include "engine/geometry/rects/bucket_grids.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/stage_break.h"
#include "engine/layout/words/post_blocking/pre_classify.h"
#include "engine/layout/words/post_blocking/progress_shares.h"
#include "engine/layout/words/prechop/bullets.h"
#include "engine/layout/words/prechop/compound_signs.h"
#include "engine/layout/words/prechop/halved_letters.h"
#include "engine/layout/words/prechop/prechop_letters.h"
#include "engine/layout/words/prechop/quote_marks.h"
#include "engine/layout/words/prechop/touching_marks.h"
#include "engine/recognition/core/core_passes.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/base/arithmetic.h"
#include "host/language/correction.h"

namespace zelk {

static std::vector<PrintedWord> words_of(const POLY_REGN& region) {
  std::vector<PrintedWord> words(1);
  for (const CLUMP& clump : region.clumps) {
    if (clump.is_space()) {
      words.emplace_back();
    } else {
      if (clump.first_choice()) words.back().text += clump.first_choice()->get_str();
      words.back().box |= clump.box;
    }
  }
  return words;
}

namespace {

// Cases that must be seen before they teach the size of letters.
INT_THRESHOLD precore_size_evidence{"precore_size_evidence", 10};

// The typical character width to assume, in x-heights.
DOUBLE_THRESHOLD touching_width{"precore_touching_width", 0.4};
DOUBLE_THRESHOLD neutral_width{"precore_neutral_width", 0.6};
DOUBLE_THRESHOLD broken_width{"precore_broken_width", 0.8};
DOUBLE_THRESHOLD many_chops{"precore_many_chops", 0.1};  // a region with more cuts has touching letters
DOUBLE_THRESHOLD many_joins{"precore_many_joins", 0.1};  // and with more joins, broken ones

// What pre-chopping would do, going by the scores alone.
PrechopCounts estimate_prechop_counts(const POLY_REGN& region) {
  constexpr int three_in_four = -10235;
  constexpr int one_in_two = -24661;
  constexpr int one_in_four = -49320;
  PrechopCounts likely;
  PrechopCounts sure;
  for (const CLUMP& clump : region.clumps) {
    if (clump.is_space() || !clump.groups.front()->top_choice) continue;
    const CLUMPGRP& group = *clump.groups.front();
    const int worse = std::min(group.joined_lp, group.broken_lp);
    const auto fault = group.joined_lp == worse ? &PrechopCounts::chops : &PrechopCounts::joins;
    if (worse <= one_in_two) ++(likely.*fault);
    if (worse < one_in_four) ++(sure.*fault);
    if (worse > one_in_two) likely.add_untouched(group);
    if (worse >= three_in_four) sure.add_untouched(group);
  }
  return std::min(sure.joins + sure.chops, sure.untouched) > precore_size_evidence ? sure : likely;
}

PrechopCounts prechop_region(POLY_REGN& region, const LETTER_GRID& letters) {
  select_region_language(region);
  for (CLUMP& clump : region.clumps) {
    if (!clump.is_space()) langpack.set_preseg_lp(*clump.groups.front(), region);
  }
  if (coretest_postcore_test != 0) return estimate_prechop_counts(region);
  return letters.non_empty() ? prechop_with_letters(region, letters) : prechop_by_scores(region);
}

double width_factor(const POLY_REGN& region) {
  const bool touching = region.chop_fraction > static_cast<float>(many_chops);
  const bool broken = region.join_fraction > static_cast<float>(many_joins);
  if (touching == broken) return neutral_width;
  return touching ? touching_width : broken_width;
}

// Which mark do several clumps make together?
const Correction<POLY_REGN> quote_fixes[] = {
    {"join_compound_signs", join_compound_signs},  // before the 1 of a fraction passes for a tick
    {"part_opening_quotes", part_opening_quotes},
    {"part_quotes_from_stops", part_quotes_from_stops},
    {"fix_quotes", fix_quotes},
};
const Correction<POLY_REGN> mark_fixes[] = {
    {"fix_bullets", fix_bullets},
    // Which letter has the mark between two?
    {"return_accents", return_accents},
    {"return_dots", return_dots},
    {"part_stops", part_stops},
    {"part_decimal_points", part_decimal_points},
    {"part_apostrophes", part_apostrophes},
    // One letter or two?
    {"rejoin_halved_letters", rejoin_halved_letters},
};
// Chopping may have freed the parts of a fraction that touched, the "t" of a Slovak "byť" from its "y", or the "L" of
// "L'Aquila" from the "A" that it touches under the apostrophe.
const Correction<POLY_REGN> fixes_after_chopping[] = {
    {"join_freed_signs", join_compound_signs},
    {"part_freed_apostrophes", part_apostrophes},
    {"part_freed_quotes", part_opening_quotes},
    {"rejoin_chopped_letters", rejoin_halved_letters},
};

void correct(std::span<const Correction<POLY_REGN>> corrections, POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const Correction<POLY_REGN>& correction : corrections) correction.run(region);
  }
}

}  // namespace

void pre_chop(int total, POLY_BASE_ILIST& regions, const LETTER_GRID& letters) {
  correct(quote_fixes, regions);
  stage_break(StageLevel::minor, "Fix Quotes", "Fix Bullets");
  correct(mark_fixes, regions);
  stage_break(StageLevel::minor, "Fix Bullets", "PreChop");

  int done = 0;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    finish_prechop_region(prechop_region(region, letters), region);
    done += region.clumps.size();
    report_progress(prechop_progress.after(done, total));
    if (GlobalInfo::cancel) return;
  }

  stage_break(StageLevel::minor, "PreChop", "Fix Fractions");
  correct(fixes_after_chopping, regions);
}

void finish_prechop_region(const PrechopCounts& counts, POLY_REGN& region) {
  const auto characters = static_cast<float>(std::max(counts.joins + counts.chops + counts.untouched, 1));
  region.join_fraction = static_cast<float>(counts.joins) / characters;
  region.chop_fraction = static_cast<float>(counts.chops) / characters;

  const double factor = width_factor(region);
  if (counts.untouched <= precore_size_evidence) {
    region.unit_width = static_cast<int>(dblmuldbl(region.xheight, factor));
  } else if (factor == neutral_width) {
    region.unit_width = counts.width_sum / counts.untouched;
  } else {
    region.unit_width =
        static_cast<int>(dblmuldbl(factor, counts.width_sum) / dblmuldbl(counts.untouched, neutral_width));
  }
}

}  // namespace zelk
