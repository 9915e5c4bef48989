// From lines of clumps to words with candidates.
//
// Letters come before words, because a gap can only be judged by the letters beside it: "1" and "f" leave wide gaps
// that are no spaces. So every clump is classified, and what plainly touches or is broken is cut and joined. Then the
// gaps are classed and the lines broken into words. Their fonts are measured last, and decide what is read as a
// capital.

#include "engine/layout/words/post_blocking/driver.h"

#include <algorithm>

#include "engine/layout/records/region_record.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/layout/words/breaking/ground_truth_words.h"
#include "engine/layout/words/breaking/word_breaker.h"
#include "engine/layout/words/empty_lines.h"
#include "engine/layout/words/noise/region_removal.h"
#include "engine/layout/words/noise/speckles.h"
#include "engine/layout/words/post_blocking/aligned_gaps.h"
#include "engine/layout/words/post_blocking/combined_choices.h"
#include "engine/layout/words/post_blocking/pre_classify.h"
#include "engine/layout/words/post_blocking/progress_shares.h"
#include "engine/layout/words/post_blocking/space_voting.h"
#include "engine/layout/words/prechop/pre_chop.h"
#include "engine/layout/words/prechop/prechop_letters.h"
#include "engine/layout/words/sublines/word_heights.h"
#include "engine/layout/words/underlines/underline_marks.h"
#include "engine/model/word/word_debug.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/fonts/font_clustering.h"
#include "engine/recognition/core/fonts/font_heights.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/page/letter_container.h"

namespace zelk {
namespace {

// The least gap that parts words.
INT_THRESHOLD blocking_space_type{"blocking_space_type", static_cast<int>(CLUMP_SPACE::probable)};
INT_THRESHOLD blocking_run_specklenoiseremoval{"blocking_run_specklenoiseremoval", 1};  // odd values turn it on
INT_THRESHOLD precore_vote_spacing{"precore_vote_spacing", 1};  // a second reading of the page has a say in its spaces
INT_THRESHOLD precore_init_fcon{"precore_init_fcon", 2};        // from 2 on, words take the heights of their fonts

void announce(const char* done, const char* next) { stage_break(StageLevel::run, done, next); }

void segment_characters(POLY_BASE_ILIST& regions, const LETTER_GRID& letters) {
  const int total = std::max(count_block_clumps(regions), 1);
  pre_classify(total, regions);
  if (GlobalInfo::cancel) return;
  announce("Preclassify", "Prechop\n-");
  pre_chop(total, regions, letters);
  if (GlobalInfo::cancel) return;
  if (blocking_run_specklenoiseremoval % 2 != 0) speckle_noise_removal(regions, class_mgr);
  recheck_letters(regions, letters);
}

void return_all_clumps_to_lines(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) return_clumps_to_lines(region);
}

void compute_all_justifications(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) region.compute_justification();
}

void break_into_words(POLY_BASE_ILIST& regions) {
  return_all_clumps_to_lines(regions);
  remake_baseboxes(regions);
  if (get_space_type() == CLUMP_SPACE::none) {
    make_cheat_words(regions);
  } else {
    make_words(regions);
  }
  cleanup_empty_blocks(regions);
}

void revise_spaces(POLY_BASE_ILIST& regions, const CLetterCont* zpx_letters) {
  mark_aligned_gap_spaces(regions);
  fix_repeat_words(regions);
  if (zpx_letters && !zpx_letters->empty() && precore_vote_spacing != 0) {
    vote_spacing_with_letters(regions, class_mgr.zpx_letters(), zpx_letters->GetText());
  }
  split_words_at_dashes(regions);
  compute_all_justifications(regions);
  set_numeric_flags(regions);
}

void measure_fonts(POLY_BASE_ILIST& regions, BK_WORD_LIST& height_words) {
  cluster_word_fonts(regions);
  make_biggest_wordgrps(regions);
  set_italic_flags(regions);
  set_numeric_flags(regions);
  if (precore_init_fcon >= 2 && !GlobalInfo::language_type().has(LanguageScript::cyrillic)) {
    make_font_xheights(regions);
  } else {
    make_word_xheights(regions, height_words);
  }
}

void detach_candidates(CLUMP& clump) {
  clump.groups.erase_if([](const CLUMPGRP& group) { return group.clump_count > 1; });
  for (CLUMPGRP& group : clump.groups) group.set_end(nullptr);
}

// Takes the line's clumps, and the space after them, from the front of the list.
int return_clumps_to_line(CLUMP_LIST& clumps, TEXT_LINE& line) {
  CLUMP_LIST& own = bk_line(line)->clumps;
  int count = 0;
  CLUMP_IT it = clumps.begin();
  for (; it && !it->is_space() && (!it->line || it->line == &line); ++count) {
    detach_candidates(*it);
    it->line = nullptr;
    own.push_back(it.remove());
  }
  if (it && it->is_space()) it.erase();
  line.first_clump = own.front();
  line.end_clump = own.back();
  return count;
}

}  // namespace

void post_blocking(POLY_BASE_ILIST& regions, BK_WORD_LIST& height_words, CLetterCont* zpx_letters) {
  call_word_debug_hook(1, 0);
  class_mgr.set_zpx_letters(zpx_letters);
  report_progress(0);
  segment_characters(regions, class_mgr.zpx_letters());
  if (GlobalInfo::cancel) return;

  break_into_words(regions);
  revise_spaces(regions, zpx_letters);
  announce("Vote spacing", "Fonts\n");
  measure_fonts(regions, height_words);
  announce("Fonts", "Set underlined\n");
  set_underline_flags(regions);
  make_default_wordgrps(get_space_type(), regions);
  report_progress(combining_progress.start);
  if (GlobalInfo::cancel) return;

  announce("Set underlined", "Setup_comb_chs\n");
  setup_comb_chs(regions);
}

CLUMP_SPACE get_space_type() { return static_cast<CLUMP_SPACE>(blocking_space_type.value()); }

int return_clumps_to_lines(POLY_REGN& region) {
  int count = 0;
  for (TEXT_LINE& line : region.textlines) count += return_clumps_to_line(region.clumps, line);
  delete_empty_lines(region);
  return count;
}

void cleanup_empty_blocks(POLY_BASE_ILIST& regions) {
  delete_regions_if(regions, [](const POLY_REGN& region) {
    return (region.clumps.empty() || region.textlines.empty() || region.wordbrks.empty()) && !is_forced_text(region);
  });
}

}  // namespace zelk
