// Decides which of a word's candidates are repaired, and when there is nothing more to do.

#include "engine/recognition/core/strategy/repair_weapons.h"

#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/chop/chop_manager.h"
#include "engine/recognition/core/strategy/dictionary_watch.h"
#include "engine/recognition/core/strategy/group_grading.h"
#include "engine/recognition/core/strategy/segmentation_repair.h"
#include "engine/recognition/core/strategy/word_strategy.h"
#include "engine/recognition/core/word_search/string_match.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

constexpr int max_plain_repairs = 2;  // in one cycle
constexpr int first_dict_chop_cycle = 3;
constexpr int last_cycle = 4;
constexpr int groups_per_wildcard = 5;

// How many dictionary readings a word is taken to have.
constexpr int unknown_word = 0;
constexpr int single_reading = 1;
constexpr int rival_readings = 2;

int finish(WORDGRP& word, int known_readings, const WordContext& context) {
  finish_word(word, known_readings, context);
  return word_finished;
}

int leave_unrepaired(WORDGRP& word) {
  word.water.set_state(WATER_STATE::nothing_to_repair);
  return 0;
}

// Runs one of the marking functions on the cleared best reading.
int mark_anew(WORDGRP& word, int (*mark)(const WORD_CH&, int)) {
  if (word.hypotheses.empty()) return 0;
  clear_marks(*word.hypotheses.front());
  return mark(*word.hypotheses.front(), word.water.count());
}

// True once a classifier's choices spell the proposed ones.
bool realise(GRPNCH proposal, int font, int vintage, const WordContext& context) {
  const auto [group, choice] = proposal;
  const auto confirms = [&](const CLASS_CH& other) {
    return other == *choice && other.classifier != choice->classifier;
  };
  if (std::ranges::any_of(group->choices, confirms)) return true;
  if (choice->length() < 2) return false;
  const int min_width = static_cast<int>(split_width_limit(context.region));
  while (find_string_match(choice->get_str(), group->start, group->end) != MatchQuality::exact) {
    if (chop_mgr.chop_group(*group, font, vintage, context.classifiers, context.region, min_width) == 0) return false;
  }
  return true;
}

void add_wildcard(CLUMPGRP& group, int length) {
  const std::u16string text(length, wildcard_char);
  insert_choice_into_poset(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::SYSTEM, reject_distance, text), group.choices);
}

void add_wildcard_choices(const WORD_CH& reading, float split_limit) {
  const int limit = (reading.grp_count() + 1) / groups_per_wildcard;
  int singles = 0;
  int doubles = 0;
  for (const auto& [group, choice] : reading.pairs() | std::views::reverse) {
    const bool may_be_two = static_cast<float>(group->box.width()) > split_limit || choice->get_ch() == join_char;
    if (group->flag(CLUMPGRP_FLAGS::suspect_joined) && !group->is_space() && may_be_two) {
      add_wildcard(*group, 2);
      ++doubles;
    }
    if (group->flag({CLUMPGRP_FLAGS::suspect_joined, CLUMPGRP_FLAGS::suspect_broken})) {
      add_wildcard(*group, 1);
      ++singles;
    }
    if (std::max(singles, doubles) >= limit) return;
  }
}

void remove_wildcards(const WORDGRP& word) {
  const auto has_wildcard = [](const CLASS_CH& choice) { return is_one_of(wildcard_char, choice.get_str()); };
  for (CLUMP& clump : word.clumps()) {
    for (CLUMPGRP& group : clump.groups) {
      for (const CLASS_CH* choice : group.choices.pointers()) {
        if (has_wildcard(*choice)) group.erase_choice(choice);
      }
    }
  }
}

// Wildcards that find no word are taken back, or they would be printed as letters.
bool wildcards_find_word(WORDGRP& word, const WordContext& context) {
  add_wildcard_choices(*word.hypotheses.front(), split_width_limit(context.region));
  if (read_again(word, context) > 0) return true;
  remove_wildcards(word);
  read_again(word, context);
  return false;
}

}  // namespace

// For a word that no dictionary knows. Mostly some of its letters touch or are broken: "brand" would be read as "Mud",
// and "instance" as "insumce".
int weapon_repair(WORDGRP& word, const WordContext& context) {
  if (!word.hypotheses.empty()) {
    if (const int gains = regroup_stems(word, context)) return gains;
  }
  const int bad = mark_anew(word, mark_bad_groups);
  if (bad == all_sound) return finish(word, unknown_word, context);
  if (bad == 0) return leave_unrepaired(word);

  word.water.set_state(WATER_STATE::repairing);
  const int gains = word.water.weapon() < max_plain_repairs ? repair_word_segmentation(word, context) : 0;
  if (gains > 0) return gains;
  return mark_anew(word, mark_suspect_chars) > 0 ? repair_word_segmentation(word, context) : 0;
}

int weapon_check_single(WORDGRP& word, int known_readings, const WordContext& context) {
  if (known_readings == unknown_word && watch_use_ambigs && !word.flag(WORDGRP_FLAGS::ambiguities_tried))
    read_with_ambiguities(word, context);
  if (word.hypotheses.empty()) return 0;

  const WORD_CH& best = *word.hypotheses.front();
  int doubts = mark_anew(word, mark_bad_groups);
  doubts += mark_suspect_chars(best, word.water.count());
  if (doubts > 0) {
    word.water.set_state(WATER_STATE::repairing);
    doubts = regrade_marked_groups(best, word.water.count());
  }
  if (doubts > 0) return repair_word_segmentation(word, context);
  return doubts == all_sound ? finish(word, single_reading, context) : leave_unrepaired(word);
}

int weapon_dict_chop(WORDGRP& word, const WordContext& context) {
  if (word.water.count() < first_dict_chop_cycle) return leave_unrepaired(word);
  const int vintage = word.get_max_vintage() + 1;
  bool realised_any = false;
  for (const GRPNCH& proposal : open_proposals(word)) {
    if (!realise(proposal, word.first_break->font, vintage, context)) continue;
    proposal.choice->set_flag(CLASS_CH_FLAGS::chop_tried);
    realised_any = true;
  }
  if (realised_any) {
    word.set_max_vintage(vintage);
    langpack.update_and_prune(word, context.region);
    read_again(word, context);
  }
  return weapon_check_single(word, rival_readings, context);
}

int weapon_wildcards(WORDGRP& word, const WordContext& context) {
  const int bad = mark_anew(word, mark_bad_groups);
  if (bad == all_sound) return finish(word, single_reading, context);
  const bool found = (bad > 0 && wildcards_find_word(word, context)) ||
                     (mark_anew(word, mark_suspect_chars) > 0 && wildcards_find_word(word, context));
  if (!found) return 0;
  word.water.set_count(last_cycle);
  return weapon_dict_chop(word, context);
}

}  // namespace zelk
