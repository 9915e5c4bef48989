// Looks at the gaps where the parts of a compound meet, and at no others.

#include "engine/recognition/core/spacing/compound_fix.h"

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/spacing/path_gaps.h"
#include "engine/recognition/core/word_path_search.h"

namespace zelk {
namespace {

bool split_compounds(POLY_REGN& region) {
  SpacingEdit edit(region);
  bool split = false;
  for (const ChosenWord& chosen : region.para()) {
    if (!is_spaced_by_gaps(chosen) || !chosen.reading->is_compound()) continue;
    for (const InnerGap& gap : inner_gaps(chosen))
      split |= gap.is_compound_joint && decide_compound_joint(chosen, gap, edit);
  }
  if (split) finish_spacing_edit(edit);
  return split;
}

}  // namespace

bool fix_compounds(POLY_BASE_ILIST& regions) {
  renew_optimal_path(regions);
  bool split = false;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) split |= split_compounds(region);
  if (!split) return false;
  rebuild_words(regions);
  set_numeric_flags(regions);
  return true;
}

}  // namespace zelk
