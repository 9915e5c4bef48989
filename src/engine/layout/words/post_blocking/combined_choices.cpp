#include "engine/layout/words/post_blocking/combined_choices.h"

#include "engine/geometry/region/region.h"
#include "engine/layout/words/post_blocking/pre_classify.h"
#include "engine/layout/words/post_blocking/progress_shares.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/choices/descender_alternatives.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

BOOL_THRESHOLD score_segmentation{"precore_score_segmentation", true};  // says how likely each clump is a whole letter

void combine_choices(CLUMPGRP& group, const WORDGRP& word, int font, POLY_REGN& region) {
  const COMB_TYPES combiner = LANGPACK::combiner_for_group(group);
  if (group.choices.empty() || !group.top_choice || group.top_choice->is_reject()) {
    class_mgr.pre_classify_group(group, font, region, true);
  }
  // A quotation mark that was given its direction has no combined choices yet, and no dictionary would find its word.
  const bool is_combined = group.choices.empty() || group.choices.front()->is_log_prob();
  if (group.flag(CLUMPGRP_FLAGS::forced) && is_combined) return;

  add_descender_alternatives(group, font, region);
  langpack.create_comb_chs(group, font, combiner, region);
  langpack.prune_comb_chs(group, &word, font);
}

void set_up_word(WORDBRK& run, POLY_REGN& region) {
  for (CLUMP& clump : run.clumps()) {
    CLUMPGRP& group = *clump.groups.front();
    group.set_flag(CLUMPGRP_FLAGS::combined);
    if (!clump.is_space()) combine_choices(group, *run.words.front(), run.font, region);
  }
  // A character's score depends on the choices of the one after it.
  for (CLUMP& clump : run.clumps()) {
    if (score_segmentation && !clump.is_space()) langpack.set_autoseg_lp(*clump.groups.front(), region);
  }
  if (run.end_clump && !run.end_clump->groups.empty()) {
    run.end_clump->groups.front()->set_flag(CLUMPGRP_FLAGS::combined);
  }
}

}  // namespace

void setup_comb_chs(POLY_BASE_ILIST& regions) {
  const int total = count_block_clumps(regions);
  int done = 0;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (WORDBRK& run : region.wordbrks) {
      if (!run.words.empty()) set_up_word(run, region);
    }
    done += region.clumps.size();
    report_progress(combining_progress.after(done, total));
    if (GlobalInfo::cancel) return;
  }
}

}  // namespace zelk
