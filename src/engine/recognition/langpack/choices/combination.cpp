// Turns the classifiers' answers, each on its own scale, into one list of comparable choices.

#include <algorithm>

#include "engine/model/choice/choice_order.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/choices/choice_zones.h"
#include "engine/recognition/langpack/choices/descender_alternatives.h"
#include "engine/recognition/langpack/choices/retired_choices.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/tunables.h"

namespace zelk {
namespace {

using enum CLASSIFIER_NAME;

// With the default of 2 the bit prune_before_combining is set, so create_comb_chs and
// update_comb_chs both call prune_cls_chs before they combine anything.
INT_THRESHOLD langpack_prune_cls_mask{"langpack_prune_cls_mask", 2};  // when poor answers are dropped
constexpr int prune_before_combining = 2;

// Offers every candidate to be read as nothing at all.
INT_THRESHOLD langpack_null_choice_on{"langpack_null_choice_on", 0};
INT_THRESHOLD langpack_null_choice_thr{"langpack_null_choice_thr", -3748};  // 0 and above turn it off again

void add_null_choice(CLUMPGRP& group, CLASSIFIER_NAME maker) {
  if (!langpack_null_choice_on || langpack_null_choice_thr >= 0) return;
  // A group can pass through here more than once, as creating and updating both end in
  // add_comb_chs, so a null already among the scored choices is left alone, whoever made it.
  if (std::ranges::any_of(scored_in(group.choices), [](const CLASS_CH& c) { return c.get_ch() == null_char; })) return;
  insert_choice_into_poset(std::make_unique<CLASS_CH>(null_char, maker, 0), group.choices);
}

// One classifier's rejected answer may be another's accepted one.
const CLASS_CH& accepted_twin(const CLASS_CH& answer) {
  // The walk begins with the answer itself, so an accepted one is its own twin. It only goes
  // forward, and returns the rejected answer if no accepted equal follows.
  for (const CLASS_CH* other = &answer; other; other = next_in_list(other)) {
    if (!is_rejected(*other) && other->classifier != GROUNDTRUTH && *other == answer) return *other;
  }
  return answer;
}

std::uint16_t tag_of(const CLASS_CH* choice) { return choice ? choice->tag : 0; }

bool is_fixed_pitch(const CLUMPGRP& group) { return group.start->flag(CLUMP_FLAGS::fixed_pitch); }

// A cap, not a choice: create_and_prune takes the lesser of this and what the group itself calls
// for, so the declared order of SEGP_TYPES matters.
SEGP_TYPES highest_segmenter(COMB_TYPES type) {
  switch (type) {
    case COMB_TYPES::PreVP:
    case COMB_TYPES::AMMVP:
      return SEGP_TYPES::pre_broken;
    case COMB_TYPES::FixedVP:
      return SEGP_TYPES::vp_broken;
    case COMB_TYPES::FULLVP:
    case COMB_TYPES::Auto:
      return SEGP_TYPES::automatic;
    default:
      return SEGP_TYPES::fp_broken;
  }
}

}  // namespace

COMB_TYPES LANGPACK::combiner_for_group(CLUMPGRP& group) {
  using enum COMB_TYPES;
  const bool fixed = is_fixed_pitch(group);
  const bool classified = group.flag(CLUMPGRP_FLAGS::classified);
  // For a classified group in proportional type this gives FULLVP, against FixedVP when
  // test_and_set_amm_seg says no. An unclassified one gets AMMVP or PreVP.
  if (group.test_and_set_amm_seg()) return classified ? (fixed ? FULLFP : FULLVP) : (fixed ? AMMFP : AMMVP);
  return classified ? (fixed ? FixedFP : FixedVP) : (fixed ? PreFP : PreVP);
}

SEGP_TYPES LANGPACK::segmenter_for_group(CLUMPGRP& group) {
  using enum SEGP_TYPES;
  // In fixed pitch neither the classified flag nor AMM matters, only whether the group is
  // combined.
  if (is_fixed_pitch(group)) return group.flag(CLUMPGRP_FLAGS::combined) ? fp_pre_joined : fp_joined;
  if (!group.flag(CLUMPGRP_FLAGS::classified)) return pre_joined;
  return group.test_and_set_amm_seg() ? amm_joined : vp_joined;
}

void LANGPACK::classify_and_prune(CLUMPGRP& group, const WORDGRP* word, int font, CLASS_MGR& classifiers,
                                  POLY_REGN& region) const {
  classifiers.main_classify_group(group, font, region);
  // The twins must be in the list before combining, as create_comb_chs may retire combined choices
  // and build them afresh from the answers. Segmentation is scored last, on what pruning has left.
  add_descender_alternatives(group, font, region);
  create_comb_chs(group, font, combiner_for_group(group), region);
  prune_comb_chs(group, word, font);
  set_autoseg_lp(group, region);
}

// One for each string among the answers that the maker has none for yet.
void LANGPACK::add_comb_chs(CLUMPGRP& group, int font, COMB_TYPES type, CLASSIFIER_NAME maker,
                            const POLY_REGN& region) const {
  for (const CLASS_CH& offered : answers_in(group.choices)) {
    if (offered.flag(CLASS_CH_FLAGS::duplicate) || offered.classifier == GROUNDTRUTH) continue;
    const auto covers = [&](const CLASS_CH& choice) { return choice.classifier == RCOMBA && choice == offered; };
    // RCOMB needs no such check, because create_comb_chs has just retired the combined choices. An
    // update keeps them, relabelled RCOMBA, and this also catches a string that an earlier turn of
    // the loop added.
    if (maker == RCOMBA && std::ranges::any_of(scored_in(group.choices), covers)) continue;
    const CLASS_CH& answer = accepted_twin(offered);
    if (is_rejected(answer) && langpack_reject_keep >= skip_rejected_answers_level) continue;

    const CLASS_CH* amm_match = nullptr;
    // A rejected answer that gets this far is entered with unset_lp. No AMM match is looked up for
    // it, so its tag is 0.
    const int lp = is_rejected(answer) ? unset_lp : auto_cls_lp(group, answer, type, &amm_match);
    auto choice = std::make_unique<CLASS_CH>(answer, maker, lp, maker == RCOMBA ? tag_of(amm_match) : 0);
    choice->slp = stored_lp(wseg_lp(group, answer, font, region));
    insert_choice_into_poset(std::move(choice), group.choices);
  }
  add_null_choice(group, maker);
}

void LANGPACK::create_comb_chs(CLUMPGRP& group, int font, COMB_TYPES type, const POLY_REGN& region) const {
  if (type == COMB_TYPES::Auto) type = combiner_for_group(group);
  // With AMM segmentation the old combined choices are rescored in place instead of being retired
  // and remade.
  if (group.test_and_set_amm_seg()) return update_comb_chs(group, font, type, region);

  if (langpack_prune_cls_mask & prune_before_combining) prune_cls_chs(group);
  for_each_scored(group.choices, [&](CLASS_CH& choice) {
    if (is_combined(choice)) retire_choice(group, choice);
  });
  add_comb_chs(group, font, type, RCOMB, region);
}

void LANGPACK::update_comb_chs(CLUMPGRP& group, int font, COMB_TYPES type, const POLY_REGN& region) const {
  if (!group.test_and_set_amm_seg()) return;
  const CLASS_CH* head = group.choices.front();
  // The choices are up to date if an RCOMBA choice leads and amm_valid is off. The flag is cleared
  // below, so a repeated call stops here until someone sets it again.
  if (!group.flag(CLUMPGRP_FLAGS::amm_valid) && head && head->classifier == RCOMBA) return;
  if (type == COMB_TYPES::Auto) type = combiner_for_group(group);

  if (langpack_prune_cls_mask & prune_before_combining) prune_cls_chs(group);
  group.set_flag(CLUMPGRP_FLAGS::amm_valid, false);
  for (CLASS_CH& choice : scored_in(group.choices)) {
    // A null choice came in with a score of 0, and gets a computed one here like the combined
    // choices.
    if (is_combined(choice) || (choice.get_ch() == null_char && langpack_null_choice_on)) {
      const CLASS_CH* amm_match = nullptr;
      choice.classifier = RCOMBA;
      choice.clp = stored_lp(auto_cls_lp(group, choice, type, &amm_match));
      choice.tag = tag_of(amm_match);
    }
    choice.slp = stored_lp(wseg_lp(group, choice, font, region));
  }
  // This has to follow the loop, since add_comb_chs recognises the strings already covered by
  // their new RCOMBA label.
  add_comb_chs(group, font, type, RCOMBA, region);
  // Scores were changed without moving the choices, so their order may no longer fit.
  preen_poset_order(group.choices);
}

CLASS_CH* LANGPACK::create_missing_comb_ch(const CLASS_CH& choice, CLUMPGRP& group, const POLY_REGN&) const {
  const CLASS_CH* amm_match = nullptr;
  const int lp = auto_cls_lp(group, choice, combiner_for_group(group), &amm_match);
  // combiner_for_group has called test_and_set_amm_seg by now, so reading the plain flag is
  // enough.
  const CLASSIFIER_NAME maker = group.flag(CLUMPGRP_FLAGS::amm_segmented) ? RCOMBA : RCOMB;
  return insert_choice_into_poset(std::make_unique<CLASS_CH>(choice, maker, lp, tag_of(amm_match)), group.choices);
}

void LANGPACK::create_and_prune(WORDGRP& word, COMB_TYPES type, const POLY_REGN& region, bool prune, bool mark) const {
  const int font = word.first_break->font;
  for_each_candidate(word, [&](CLUMPGRP& group) {
    // The caller's type can only hold a group back to an earlier enumerator, never raise it, so
    // the order of COMB_TYPES matters.
    const COMB_TYPES combiner = std::min(combiner_for_group(group), type);
    // Keeps update_comb_chs from returning early, and so forces the choices to be scored again.
    if (mark) group.set_flag(CLUMPGRP_FLAGS::amm_valid);
    create_comb_chs(group, font, combiner, region);
    if (prune) prune_comb_chs(group, &word, font);
  });
  // A second pass, so that all candidates of the word have their final choices before any
  // segmentation is scored. A key may look at the neighbour as well, as prebroken_kcon does.
  for_each_candidate(word, [&](CLUMPGRP& group) {
    set_autoseg_lp(group, region, std::min(segmenter_for_group(group), highest_segmenter(type)));
  });
}

void LANGPACK::update_and_prune(WORDGRP& word, const POLY_REGN& region) const {
  const int font = word.first_break->font;
  for_each_candidate(word, [&](CLUMPGRP& group) {
    update_comb_chs(group, font, combiner_for_group(group), region);
    prune_comb_chs(group, &word, font);
  });
  for_each_candidate(word, [&](CLUMPGRP& group) { set_autoseg_lp(group, region); });
}

}  // namespace zelk
