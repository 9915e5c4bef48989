// Each classifier sees the whole page before the next one starts.

#include "engine/layout/words/post_blocking/pre_classify.h"

#include "engine/geometry/region/region.h"
#include "engine/layout/stage_break.h"
#include "engine/layout/words/post_blocking/progress_shares.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

// The marks of a leader are not worth a second opinion.
void classify_clump(CLUMP& clump, POLY_REGN& region, PRECLASS_PHASE phase) {
  // Only the first phase clears the old choices, so it has to run before the others, which would
  // otherwise lose their results to it.
  const bool first_phase = phase == PRECLASS_PHASE::csel;
  if (clump.is_space() || (!first_phase && clump.flag(CLUMP_FLAGS::row_repeat))) return;
  // Every clump that is not a space must have a group by now.
  CLUMPGRP& group = *clump.groups.front();
  if (first_phase) group.clear_choices();
  class_mgr.pre_classify_group(group, 0, region, false, phase);
}

// False when the run is cancelled.
bool pre_classify_phase(int total, POLY_BASE_ILIST& regions, PRECLASS_PHASE phase, ProgressShare share) {
  int done = 0;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    select_region_language(region);
    for (CLUMP& clump : region.clumps) {
      classify_clump(clump, region, phase);
      // Spaces count too, as they do in the total. Progress is reported only when the percentage
      // rises, not for each clump.
      if (const int percent = share.after(++done, total); percent > GlobalInfo::progress) report_progress(percent);
      // Checked after each clump, so a cancelled run leaves the remaining clumps without this
      // phase's choices.
      if (GlobalInfo::cancel) return false;
    }
  }
  return true;
}

}  // namespace

int count_block_clumps(const POLY_BASE_ILIST& regions) {
  int count = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) count += region.clumps.size();
  return count;
}

void select_region_language(POLY_REGN& region) {
  // The language is stored in the region and stays there. With several languages on the page, a
  // region without one stays without.
  if (!region.language && GlobalInfo::langs.size() == 1) region.language = GlobalInfo::langs.front();
  langpack.set_current_lang(region.language);
}

void pre_classify(int total, POLY_BASE_ILIST& regions) {
  if (!pre_classify_phase(total, regions, PRECLASS_PHASE::csel, csel_progress)) return;
  stage_break(StageLevel::minor, "CSEL", "PCC");
  if (!pre_classify_phase(total, regions, PRECLASS_PHASE::pcc, pcc_progress)) return;
  stage_break(StageLevel::minor, "PCC", "ZPX");
  // The answer is not needed, as no phase follows; callers learn of a cancelled run from
  // GlobalInfo::cancel.
  pre_classify_phase(total, regions, PRECLASS_PHASE::zpx, zpx_progress);
}

}  // namespace zelk
