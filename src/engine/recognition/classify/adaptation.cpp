// Chooses what the adaptive classifier learns, and asks it again once it has.

#include <algorithm>
#include <utility>

#include "engine/model/choice/choice_order.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/classify/answer_merge.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/run/global_info.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

using enum CLASSIFIER_NAME;

// Also learns the letters that tend to touch, as strings.
INT_THRESHOLD adapt_touching_strings{"adapt_touching_strings", 0};
// Takes effect in rate_choices alone, which update_amm_as calls only when its ratings argument is
// set.
INT_THRESHOLD adapt_rate_choices{"adapt_rate_choices", 0};  // AMM rates the others' choices one by one
// AMM is not asked again where it agrees with two others.
INT_THRESHOLD adapt_keep_agreement{"adapt_keep_agreement", 0};

// The nearest AMM choice counts as a match only below this distance: 124 still does, 125 does not.
constexpr int amm_no_match_distance = 125;

// The order is free, since adapt_to_strings tries every string at every position. An "ffi" of
// three single letters is thus learnt as "ff", as "ffi" and, one letter on, as "fi".
constexpr std::u16string_view touching_strings[] = {u"ll",  u"li",  u"il", u"iv", u"cl", u"fi", u"fl", u"ff", u"ft",
                                                    u"ffi", u"ffl", u"nn", u"ra", u"rb", u"rc", u"rd", u"re", u"rf",
                                                    u"rg",  u"rh",  u"ri", u"rl", u"rm", u"rn", u"ro", u"rp", u"rs",
                                                    u"rt",  u"ru",  u"rv", u"rw", u"rx", u"ry", u"rz"};

// Walks the pointers rather than the list itself, because erase_choice takes entries out of that
// list.
template <class Predicate>
void erase_choices_if(CLUMPGRP& group, Predicate unwanted) {
  for (const CLASS_CH* choice : group.choices.pointers()) {
    if (unwanted(*choice)) group.erase_choice(choice);
  }
}

// The group's first choice is the yardstick: the top choice, AMM's first and that of either PCC or
// ZPX must equal it. A missing choice counts as disagreement, so an empty group never agrees.
bool amm_agrees_with_two(const CLUMPGRP& group) {
  const CLASS_CH* first = group.choices.front();
  const auto agrees = [&](const CLASS_CH* choice) { return first && choice && *choice == *first; };
  return agrees(group.top_choice) && agrees(group.first_choice_of(AMM)) &&
         (agrees(group.first_choice_of(PCC)) || agrees(group.first_choice_of(ZPX)));
}

bool is_dictionary_word(const WORD_CH& reading) {
  return reading.source == WordSource::SYS_DICT && reading.word_class <= WordClass::INT_DICT;
}

// The second-best dictionary reading of a word whose best is one; otherwise the best itself.
const WORD_CH& witness_of(const WORDGRP& word) {
  const WORD_CH& best = *word.hypotheses.front();
  if (!is_dictionary_word(best)) return best;
  // The search starts behind the best reading, so a word with a single dictionary reading is its
  // own witness. There must be at least one hypothesis, which adapt_to_word checks beforehand.
  const auto rival = std::find_if(std::next(word.hypotheses.begin()), word.hypotheses.end(), is_dictionary_word);
  return rival ? *rival : best;
}

// How many of the pairs spell exactly the text; 0 if they do not.
int pairs_spelling(std::u16string_view text, std::span<const GRPNCH> pairs) {
  // Each pair must match the front of what is left of the text. For "ffi", the pairs "ff" and "i"
  // take two letters and then one, which makes 2; a single "ffi" makes 1. Pairs beyond the end of
  // the text do not matter.
  int count = 0;
  for (const GRPNCH& pair : pairs) {
    const int matched = pair.choice->match_str(text);
    if (matched == 0) return 0;
    text.remove_prefix(matched);
    ++count;
    if (text.empty()) return count;
  }
  return 0;
}

// Takes off the front of the run as much as one existing candidate covers, and returns that candidate.
CLUMPGRP* take_longest(std::span<const GRPNCH>& run) {
  // The run must not be empty. Its front group is the fallback and covers one pair. With the pairs
  // "r", "n" and a candidate from the start of "r" to the end of "n", that candidate covers 2 and
  // wins.
  CLUMPGRP* longest = run.front().group;
  std::size_t covered = 1;
  for (CLUMPGRP& group : longest->start->groups) {
    const auto last = std::ranges::find(run, group.end, [](const GRPNCH& pair) { return pair.group->end; });
    const std::size_t length = static_cast<std::size_t>(last - run.begin()) + 1;
    // A candidate that ends inside a pair or beyond the run cannot stand for whole pairs. At equal
    // length the earlier one stays.
    if (last == run.end() || length <= covered) continue;
    longest = &group;
    covered = length;
  }
  run = run.subspan(covered);
  return longest;
}

}  // namespace

void CLASS_MGR::rate_choices(CLUMPGRP& group, int font, const POLY_REGN& region) {
  for (CLASS_CH* choice : group.choices.pointers()) {
    if (choice->flag({CLASS_CH_FLAGS::log_prob, CLASS_CH_FLAGS::duplicate})) continue;
    if (choice->is_reject() || choice->get_ch() == join_char) continue;
    if (adapt_rate_choices) ask(AMM, group, font, region, {.proposed = choice});
    // A rating that is already there is kept, so repeated calls do not ask CSEL again for the same
    // choice.
    if (choice->csel_rating == unset_score) ask(CSEL, group, font, region, {.proposed = choice});
  }
}

void CLASS_MGR::update_amm_as(CLUMPGRP& group, int font, POLY_REGN& region, bool ratings) {
  if (ratings) rate_choices(group, font, region);
  group.amm_choice = nearest_choice_of(group, AMM);
  // Without a near enough match the flags stay as they were, neither refused nor valid anew.
  if (!group.amm_choice || group.amm_choice->distance >= amm_no_match_distance) return;

  const bool valid = langpack.check_amm_validity(group);
  // Sets the flag or clears it, so an earlier refusal does not outlast a valid match. The
  // amm_valid flags below are only ever set here.
  group.set_flag(CLUMPGRP_FLAGS::amm_refused, !valid);
  if (!valid) return;
  group.set_flag(CLUMPGRP_FLAGS::amm_valid);
  for (CLUMP& clump : group.clumps()) clump.set_flag(CLUMP_FLAGS::amm_valid);
}

void CLASS_MGR::update_amm_as(WORDGRP& word, POLY_REGN& region) {
  for_each_candidate(word, [&](CLUMPGRP& group) { update_amm_as(group, word.first_break->font, region, false); });
  langpack.update_and_prune(word, region);
}

// Learns a group only where the best reading and its witness use the same group with the same
// choice. Where two dictionary readings differ, as in one letter, that letter is left out and the
// others are still learnt. A word that is its own witness agrees throughout.
void CLASS_MGR::adapt_to_word(WORDGRP& word, POLY_REGN& region) {
  if (word.hypotheses.empty()) return;
  const WORD_CH& best = *word.hypotheses.front();
  std::span<const GRPNCH> witness = witness_of(word).pairs();
  // The ink of a worn "@" runs into the figure beside it. From the blotted 6 of a "@6%" the page would learn to read
  // its own amount of "28.40" as "26.40".
  bool is_beside_at = false;
  for (const auto& [group, choice] : best.pairs()) {
    // Must run for each pair, before any of the exits below, as it also remembers whether this one
    // is an "@" for the next. In "@6%" the 6 finds the flag set and is blotted; the "%" finds it
    // cleared again.
    const bool is_blotted = std::exchange(is_beside_at, choice->get_ch() == u'@') && ChrUIsDigit(choice->get_ch());
    const auto match = std::ranges::find(witness, group, &GRPNCH::group);
    if (match == witness.end()) continue;
    // Both readings run from left to right, so the next search starts behind this match. After a
    // miss the witness stays whole, and later groups can still be found.
    witness = {match + 1, witness.end()};
    // Outside the dictionary, an i or l is too often a piece of something else.
    const bool trusted = is_dictionary_word(best) || !choice->is_any_of(u"il");
    if (match->choice == choice && choice->get_ch() != no_space_char && trusted && !is_blotted) {
      adapt_to_group(*group, word.first_break->font, *choice);
    }
  }
  if (adapt_touching_strings) adapt_to_strings(best, word, region);
}

void CLASS_MGR::adapt_to_group(CLUMPGRP& group, int font, const CLASS_CH& accepted) {
  // The Cyrillic ones stand for letters that were cut in the wrong place.
  if (accepted.classifier == CLASSIFIER_NAME::AMBI && GlobalInfo::lang_isnt_latin()) return;
  const auto is_barred_l = [](const CLASS_CH& choice) { return choice.get_ch() == u'ł'; };
  // While a barred l is among the choices, a plain l is too doubtful to be learnt.
  if (accepted.get_ch() == u'l' && std::ranges::any_of(group.choices, is_barred_l)) return;
  if (slot(AMM).is_on()) slot(AMM).adapt_to_group(group, font, accepted);
}

void CLASS_MGR::adapt_to_strings(const WORD_CH& reading, WORDGRP& word, POLY_REGN& region) {
  // Groups joined here get a vintage above any in the word. The word's own maximum is raised at
  // the end, and only if a join was made.
  const int vintage = word.get_max_vintage() + 1;
  int joins = 0;
  for (int first = 0; first < reading.grp_count(); ++first) {
    for (const std::u16string_view text : touching_strings) {
      const int count = pairs_spelling(text, reading.pairs().subspan(first));
      // A count of 1 means that one group already holds the whole string, so there is nothing to
      // join.
      if (count > 1) joins += adapt_to_group_set(reading, word.first_break->font, vintage, text, first, count, region);
    }
  }
  if (joins > 0) word.set_max_vintage(vintage);
}

// Covers the pairs with as few existing candidates as take_longest finds and joins these from left
// to right. For "f", "f", "i" with a candidate for "ff", one join is enough; without it there are
// two. If one candidate covers them all, it is learnt with no join.
int CLASS_MGR::adapt_to_group_set(const WORD_CH& reading, int font, int vintage, std::u16string_view text, int first,
                                  int count, POLY_REGN& region) {
  std::span<const GRPNCH> rest = reading.pairs().subspan(first, count);
  CLUMPGRP* covered = take_longest(rest);
  int joins = 0;
  for (; !rest.empty(); ++joins) {
    covered = make_joined_group(*covered, *take_longest(rest), font, vintage, region, *this);
    // Nothing is learnt when a join fails, but the joins already made are still reported, so that
    // the word's vintage is raised for them.
    if (!covered) return joins;
  }
  adapt_to_group(*covered, font, CLASS_CH(SYSTEM, 0, text));
  return joins;
}

void CLASS_MGR::complete_adaption() {
  if (slot(AMM).is_on()) slot(AMM).init_classifier();
}

void CLASS_MGR::adaptive_re_classify(WORDGRP& word, POLY_REGN& region) {
  for_each_candidate(word, [&](CLUMPGRP& group) {
    // Groups whose AMM answer already holds are spared; only the rest are asked again.
    if (group.flag(CLUMPGRP_FLAGS::forced) || langpack.check_amm_validity(group)) return;
    adaptive_classify(group, word.first_break->font, region);
  });
  langpack.update_and_prune(word, region);
}

void CLASS_MGR::adaptive_classify(CLUMPGRP& group, int font, POLY_REGN& region) {
  // The old answers must go first, or update_amm_as might pick one from before the learning as the
  // nearest.
  erase_choices_if(group, [](const CLASS_CH& choice) { return choice.classifier == AMM; });
  ask(AMM, group, font, region);
  update_amm_as(group, font, region, false);
}

void CLASS_MGR::clean_adaptive_classify(WORDGRP& word, POLY_REGN& region) {
  for_each_candidate(word, [&](CLUMPGRP& group) {
    if (group.flag(CLUMPGRP_FLAGS::forced) || (adapt_keep_agreement && amm_agrees_with_two(group))) return;
    clean_adaptive_classify(group, word.first_break->font, region);
    // Set for every group that was asked again, even if the answers come out the same.
    word.set_flag(WORDGRP_FLAGS::changed);
  });
  langpack.create_and_prune(word, COMB_TYPES::Auto, region, true, false);
}

void CLASS_MGR::clean_adaptive_classify(CLUMPGRP& group, int font, POLY_REGN& region) {
  erase_choices_if(group, [](const CLASS_CH& choice) { return choice.classifier == AMM || choice.is_log_prob(); });
  // With some choices gone, the marking of duplicates has to be renewed before AMM adds its
  // answers.
  reset_duplicates(group.choices);
  ask(AMM, group, font, region);
  // The erasing may have emptied the group and AMM may answer nothing; a reject keeps it from
  // staying without a choice.
  if (group.choices.empty()) add_reject(group, CSEL);
  update_amm_as(group, font, region, false);
}

}  // namespace zelk
