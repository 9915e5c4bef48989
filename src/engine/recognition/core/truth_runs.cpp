// Rebuilds a page's candidates from its true character boxes, reads it again and dumps the outcome.

#include "engine/recognition/core/truth_runs.h"

#include "engine/geometry/region/region.h"
#include "engine/model/choice/choice_order.h"
#include "engine/model/choice/ravlin_code.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/io/box_export.h"
#include "engine/model/io/outline_file.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/chop/truth/ground_truth.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/passes/reject_marks.h"
#include "engine/recognition/core/strategy/word_strategy.h"
#include "engine/recognition/core/word_path_search.h"
#include "engine/recognition/core/word_search/string_match.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

INT_THRESHOLD teeout_cheats{"teeout_cheats", 0};  // writes the box dumps
INT_THRESHOLD teeout_txt{"teeout_txt", 0};        // and the text dumps with them

constexpr CLASSIFIER_NAME truth = CLASSIFIER_NAME::GROUNDTRUTH;

// Repeats are removed because the caller goes by the number of boxes: exactly one means a single
// character, more mean joined ones.
std::vector<boxstruct*> true_boxes_over(const CLUMP& clump) {
  std::vector<boxstruct*> boxes = pxy_grid.overlapping_boxes(clump.box).records;
  PXY_GRID::uniq(boxes);
  return boxes;
}

// Confirms the candidates and choices, such as ligatures, that spell all the characters of one clump.
void confirm_joined_characters(CLUMP& clump, const std::vector<boxstruct*>& boxes) {
  // The characters are strung together in the order of the boxes. Two boxes for "f" and "i" over
  // one clump give "fi", which a ligature choice can match.
  std::u16string text;
  for (const boxstruct* box : boxes) {
    CLASS_CH character;
    RavlinChrConv::Ravlin2CLASS_CH(static_cast<Ravlin>(box->code), character);
    text += character.get_str();
  }
  for (const auto& [group, choice] : match_string_groups(text, &clump, clump.next())) {
    // The matching choice is copied under the truth classifier, so keep_only_truth spares it. The
    // flag marks the candidate for cheat_test_run and the second dump.
    insert_choice_into_poset(std::make_unique<CLASS_CH>(truth, unset_score, *choice), group->choices);
    group->set_flag(CLUMPGRP_FLAGS::best_path);
  }
}

// Answers the clump after the character.
CLUMP* make_true_group(CLUMP& first, const boxstruct* box, bool classify, POLY_REGN& region) {
  // Takes in the following clumps while their first overlapping box is the same one, and stops at
  // a space. A broken letter of three clumps under one box thus becomes one candidate, joined only
  // if none spans them yet.
  CLUMP* end = first.next();
  while (end && !end->is_space() && pxy_grid.overlapping_boxes(end->box).first == box) end = end->next();
  CLUMPGRP* group = group_between(first, end);
  if (!group) {
    group = first.join(end);
    group->set_flag(CLUMPGRP_FLAGS::test_made);
  }
  // Chops off what lies outside the box, going on with the part that is left. It ends when there
  // is no part to take or when the last chop left the box of the candidate unchanged.
  for (I2BOX before; std::exchange(before, group->box) != group->box;) {
    CLUMPGRP* part = CHOP_MGR::perfect_chop(*group, box, pxy_grid.overlapping_boxes(group->box).second, region);
    if (!part) break;
    group = part;
    group->set_flag(CLUMPGRP_FLAGS::test_made);
  }
  if (classify) {
    classify_at_box(*group, box, group->choices);
  } else {
    check_at_box(*group, box);
  }
  // After a chop this may lie before the end found above, so the caller goes on with the rest.
  return group->end;
}

void make_true_groups(POLY_REGN& region, bool classify) {
  // The loop has no step of its own, as one true character may use up several clumps; each branch
  // moves on by itself.
  for (CLUMP* clump = region.clumps.front(); clump;) {
    const std::vector<boxstruct*> boxes = clump->is_space() ? std::vector<boxstruct*>() : true_boxes_over(*clump);
    if (boxes.size() == 1) {
      clump = make_true_group(*clump, boxes.front(), classify, region);
      continue;
    }
    if (!boxes.empty()) {
      confirm_joined_characters(*clump, boxes);
    } else if (!clump->is_space() && clump->single_group()) {
      // Ink under no true box is given the null character as its truth, provided the clump has a
      // single candidate.
      RavlinChrConv::InsertChoices(clump->single_group()->choices, Ravlin::null, unset_score, truth);
    }
    clump = clump->next();
  }
}

// Chopping may have moved clumps in front of a run's first.
void restore_run_starts(POLY_REGN& region) {
  for (WORDBRK& run : region.wordbrks) {
    // Walks back to the clump after the nearest space, or to the first of all.
    while (run.first_clump && run.first_clump->previous() && !run.first_clump->previous()->is_space())
      run.first_clump = run.first_clump->previous();
  }
}

template <class Visit>
void for_each_ink_group(POLY_REGN& region, Visit visit) {
  for (WORDBRK& run : region.wordbrks) {
    for (CLUMP& clump : run.clumps()) {
      for (CLUMPGRP& group : clump.groups) visit(group, run.font);
    }
  }
}

void keep_only_truth(CLUMPGRP& group, int) {
  // A candidate whose top choice is the double quote keeps all its choices and its top choice. The
  // others lose whatever does not come from the truth.
  if (!group.top_choice || group.top_choice->get_ch() != u'"') {
    for (const CLASS_CH* choice : group.choices.pointers()) {
      if (choice->classifier != truth) group.erase_choice(choice);
    }
    // The top choice may have been among those just erased.
    group.top_choice = nullptr;
  }
  // A candidate that matched no true character gets a reject, so none is left without a choice.
  if (group.choices.empty()) RavlinChrConv::InsertChoices(group.choices, Ravlin::reject, unset_score, truth);
}

// Only candidates without a top choice are classified, but combined choices and segmentation
// scores are renewed for all. The order matters: the combinations are to be made with the new
// choices present. Noise is refined once the whole region is done.
void classify_beside_truth(const WordContext& context) {
  for_each_ink_group(context.region, [&](CLUMPGRP& group, int font) {
    if (!group.top_choice) context.classifiers.raw_classify_group(group, font, context.region);
    langpack.create_comb_chs(group, font, LANGPACK::combiner_for_group(group), context.region);
    langpack.set_autoseg_lp(group, context.region);
  });
  refine_noise(context.region);
}

// Combinations are made for all runs first, through the first word of each run that has words, and
// only then are the words of the chain read. The top choices are searched last, from the finished
// readings.
void combine_and_read(const WordContext& context) {
  for (WORDBRK& run : context.region.wordbrks) {
    if (!run.words.empty())
      langpack.create_and_prune(*run.words.front(), COMB_TYPES::Auto, context.region, true, false);
  }
  for (WORDGRP* word = first_chain_word(context.region); word; word = next_chain_word(*word))
    read_again(*word, context);
  top_choice_search(context.region);
}

// Once along the chosen path, and once along the candidates that match their boxes.
void write_dumps(const POLY_BASE_ILIST& regions, const char* base_name, const char* chosen, const char* matching) {
  // Without teeout_cheats nothing is written, so teeout_txt has no effect alone.
  if (!base_name || !teeout_cheats) return;
  renew_optimal_path(regions);
  // A base name "page" with ".pxy" and ".ppath" gives files ending in "page.pxy.xy" and
  // "page.ppath.xy", and with teeout_txt the same two with ".txt".
  for (const auto& [suffix, flag] :
       {std::pair(chosen, CLUMPGRP_FLAGS::optimal), std::pair(matching, CLUMPGRP_FLAGS::best_path)}) {
    const std::string path = debug_path(std::string(base_name) + suffix);
    const ReadingFilter filter{flag, CLASS_CH_FLAGS::optimal};
    write_xy_boxes(path + ".xy", regions, filter);
    if (teeout_txt) write_xy_text(path + ".txt", regions, filter);
  }
}

}  // namespace

// Fits the candidates of every region to the true boxes; with classify they are classified at
// their box, otherwise only checked against it. Without box data it warns and leaves the regions
// as they are.
void make_pxy_groups(POLY_BASE_ILIST& regions, bool classify) {
  if (!pxy_grid.non_empty()) {
    log_message(LogLevel::warning, "Warning:running make_pxy groups with no pxy data!\n");
    return;
  }
  for (auto it = regions.begin(); it;) {
    POLY_REGN& region = *outline_cast<POLY_REGN>(it.get());
    make_true_groups(region, classify);
    restore_run_starts(region);
    // A region without runs, or whose first run has no clump, is taken out of the list. The
    // iterator is stepped on only when the region stays.
    if (region.wordbrks.empty() || !region.wordbrks.front()->first_clump) {
      take_from_list(it.remove());
    } else {
      ++it;
    }
  }
}

void postcore_test_hook(const CorePage& page) {
  log_message(LogLevel::trace, "Starting postcore!\n");
  // The first pass shapes the candidates and classifies them at their boxes; the second goes over
  // the result and checks it.
  make_pxy_groups(page.regions, true);
  make_pxy_groups(page.regions, false);
  log_message(LogLevel::trace, "Starting redict!\n");
  // All regions are read from the truth alone before the classifiers add their answers in the loop
  // further down.
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    for_each_ink_group(region, keep_only_truth);
    for (WORDBRK& run : region.wordbrks) {
      for (WORDGRP& word : run.words) read_again(word, page.context(region));
    }
    top_choice_search(region);
  }
  log_message(LogLevel::trace, "Starting reclassify!\n");
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) classify_beside_truth(page.context(region));
  assert_core_integrity(page.regions);
  log_message(LogLevel::trace, "Ending postcore!\n");
}

void pxy_test_run(const CorePage& page, const char* base_name) {
  mark_rejects(page.regions, REJECT_MODE::none);
  make_pxy_groups(page.regions, false);
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    for_each_ink_group(region, [&](CLUMPGRP& group, int) {
      // Choices that are already there are kept. Only empty candidates are classified, which can
      // include those just joined or chopped to fit a box.
      if (group.choices.empty()) page.classifiers.main_classify_group(group, 0, region);
    });
    combine_and_read(page.context(region));
  }
  write_dumps(page.regions, base_name, ".pxy", ".ppath");
}

// Gives the perfect classifier only the candidates already flagged best_path. It sets no such
// flags itself, so the candidates must have been matched to their boxes beforehand; otherwise the
// words are merely combined and read again.
void cheat_test_run(const CorePage& page, const char* base_name) {
  for (POLY_REGN& region : only<POLY_REGN>(page.regions)) {
    for_each_ink_group(region, [&](CLUMPGRP& group, int) {
      if (group.flag(CLUMPGRP_FLAGS::best_path)) page.classifiers.perfect_classify_group(group, region);
    });
    combine_and_read(page.context(region));
  }
  write_dumps(page.regions, base_name, ".pxynclass", ".cheat");
}

}  // namespace zelk
