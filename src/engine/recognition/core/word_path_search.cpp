// Finds the best chain of words through a region in one pass over its word breaks.

#include "engine/recognition/core/word_path_search.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/core/strategy/word_strategy.h"

namespace zelk {
namespace {

// Both are subtracted from a dictionary word's score, the first for each space that the word swallows.
INT_THRESHOLD topchoice_dict_space_adjust{"topchoice_dict_space_adjust", -300000};
INT_THRESHOLD topchoice_dict_word_adjust{"topchoice_dict_word_adjust", -150000};

// For leaving out a run that cannot be read: worse than any word that covers it.
constexpr double skipped_run_score = -1e8;

// The adjustments are negative by default, so subtracting them favours dictionary words: one at
// -900000 that covers one space comes to -900000 + 300000 + 150000 = -450000.
double word_score(const WORD_CH& reading) {
  if (reading.source != WordSource::SYS_DICT) return reading.word_lp;
  const auto spaces = std::ranges::count_if(reading.pairs(), [](const GRPNCH& pair) { return pair.group->is_space(); });
  return static_cast<double>(reading.word_lp - spaces * topchoice_dict_space_adjust - topchoice_dict_word_adjust);
}

// Needs the scores of all earlier breaks. Leaving out the run is only the fallback: the first word
// with a reading replaces it whatever its score, and later words must then beat that one.
void find_best_ending(WORDBRK& run) {
  run.best_ending = nullptr;
  run.path_score = run.previous() ? run.previous()->path_score + skipped_run_score : 0;
  for (WORDGRP& word : run.ending_words()) {
    if (word.hypotheses.empty()) continue;
    const double score = word.first_break->path_score + word_score(*word.hypotheses.front());
    if (run.best_ending && score <= run.path_score) continue;
    run.best_ending = &word;
    run.path_score = score;
  }
}

void mark_optimal(CLUMPGRP* group, CLASS_CH* choice) {
  group->set_flag(CLUMPGRP_FLAGS::optimal);
  if (choice) choice->set_flag(CLASS_CH_FLAGS::optimal);
}

// The space belongs to no word of the path, so it is looked up on the clump where the last
// candidate ends. Only its first candidate is marked, and the choice only if it has one for a
// space.
void mark_word_and_space(const WORD_CH& reading) {
  for (const auto& [group, choice] : reading.pairs()) mark_optimal(group, choice);
  CLUMP* after = reading.pairs().empty() ? nullptr : reading.pairs().back().group->end;
  CLUMPGRP* space = after && after->is_space() ? after->groups.front() : nullptr;
  if (space) mark_optimal(space, choice_starting_with(*space, u' '));
}

}  // namespace

void top_choice_search(POLY_REGN& region) {
  // Must go from first to last, since each break builds on the scores before it.
  for (WORDBRK& run : region.wordbrks) find_best_ending(run);

  PARA_CH& path = region.para();
  path.clear();
  const WORD_CH* following = nullptr;
  // Walks back from the last break. A chosen word leads to the break where it starts, and a break
  // without one leads to its neighbour, adding nothing to the path.
  for (const WORDBRK* run = region.wordbrks.back(); run;) {
    WORDGRP* word = run->best_ending;
    run = word ? word->first_break : run->previous();
    if (!word) continue;
    // Going backwards, the word to the right is already known. This comes before the word is
    // stored, so the path takes whichever reading is first afterwards.
    if (watch_fix_iwords && following && word->hypotheses.front()->is_Iword()) decide_lone_i(*word, *following);
    path.push_back({word, word->hypotheses.front()});
    following = word->hypotheses.front();
  }
  std::ranges::reverse(path);
}

void mark_optimal_path(const POLY_BASE_ILIST& regions) {
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const ChosenWord& chosen : region.para()) mark_word_and_space(*chosen.reading);
  }
}

// Goes through all candidates and choices rather than the current path, so marks left by an
// earlier path are removed too.
void unmark_optimal_path(const POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (CLUMP& clump : region.clumps) {
      for (CLUMPGRP& group : clump.groups) {
        group.set_flag(CLUMPGRP_FLAGS::optimal, false);
        for (CLASS_CH& choice : group.choices) choice.set_flag(CLASS_CH_FLAGS::optimal, false);
      }
    }
  }
}

void renew_optimal_path(const POLY_BASE_ILIST& regions) {
  // The marks have to go first, or the new ones would be wiped out with the old.
  unmark_optimal_path(regions);
  mark_optimal_path(regions);
}

}  // namespace zelk
