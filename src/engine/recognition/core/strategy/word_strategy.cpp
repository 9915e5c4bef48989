// The strategy machine of a word: the number of its dictionary readings sets an objective, and each objective has its
// weapon. A cycle ends when the weapon gains nothing.

#include "engine/recognition/core/strategy/word_strategy.h"

#include <algorithm>
#include <array>
#include <ctime>

#include "engine/model/word/word_debug.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/core/strategy/dictionary_watch.h"
#include "engine/recognition/core/strategy/repair_weapons.h"
#include "engine/recognition/core/strategy/segmentation_repair.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/choices/descender_alternatives.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

using enum WATER_OBJECTIVE;

INT_THRESHOLD watch_ambig_precore{"watch_ambig_precore", 0};  // tries look-alikes from the first reading on
INT_THRESHOLD watch_keep_trying{"watch_keep_trying", 0};      // never gives up a word without a dictionary reading
INT_THRESHOLD watch_long_word{"watch_long_word", 7};          // a longer one is trusted if it is the only reading

constexpr int max_cycles = 5;
// Gains made at weapon 0, 1 and 2 let the word go on, and one made at weapon 3 ends the cycle.
constexpr int max_gains_per_cycle = 3;
// By cycle: probabilities from 0.995 down to 0.9.
constexpr std::array<int, max_cycles> acceptable_word_lp = {-178, -358, -719, -1825, -3748};

// Only again keeps the loop in recognize_word running. Both stop and wait leave it; what bars a
// later call from entering it is the state done in the word's WATER.
enum class NextStep { again, stop, wait };

bool best_is_from_dictionary(const WORDGRP& word) {
  return !word.hypotheses.empty() && word.hypotheses.front()->from_dictionary();
}

bool is_lone_i(const WORDGRP& word) { return !word.hypotheses.empty() && word.hypotheses.front()->is_Iword(); }

// Empty when the word has no reading. Two empty scores compare equal, so a word that still has no
// reading counts as unchanged.
std::optional<int> best_score(const WORDGRP& word) {
  const WORD_CH* best = word.hypotheses.front();
  return best ? std::optional(best->word_lp + best->class_lp) : std::nullopt;
}

// Offers more choices to a word that the dictionaries do not know.
void widen_choices(WORDGRP& word, const WordContext& context) {
  // Recutting follows the best reading, so a word without one skips it. The word is read again
  // only if some cut or join was made.
  if (!word.hypotheses.empty() && recut_pieces(word, context) > 0) read_again(word, context);
  // Look-alikes are kept for a word with nothing left to repair, and then only if watch_use_ambigs
  // is not 0. In the other states only descender alternatives are offered.
  if (word.water.state() != WATER_STATE::nothing_to_repair) {
    if (add_word_descender_alternatives(word, context.region)) read_again(word, context);
  } else if (watch_use_ambigs) {
    read_with_ambiguities(word, context);
  }
}

// Tries to shake the only dictionary reading by offering look-alikes at every position. If the
// count is then no longer 1, or the best reading is not from a dictionary, the readings must be
// weighed against each other. If it holds, a length of 8 settles the word under the default limit,
// while 7 still leads to a check. The flag spares finish_word a second search.
WATER_OBJECTIVE challenge_single_reading(WORDGRP& word, const WordContext& context) {
  ambig_try_every_position(word.first_clump(), word.end_clump());
  const int readings = read_again(word, context);
  word.set_flag(WORDGRP_FLAGS::ambiguities_tried);
  if (readings != 1 || !best_is_from_dictionary(word)) return choose_reading;
  return word.hypotheses.front()->strlen() > watch_long_word ? settled : check_reading;
}

// Any figures make a number, so it vouches for none of them: a touching "28" passes for a misshapen 2.
bool is_doubtful_number(const WORDGRP& word) {
  constexpr int misfit = -100000;
  const WORD_CH* best = word.hypotheses.front();
  return best && (best->word_class == WordClass::PURENUM || best->word_class == WordClass::UNITNUM) &&
         std::ranges::any_of(best->pairs(), [](const GRPNCH& pair) {
           // Pairs that lack a choice or a group are passed over; one badly fitting digit is
           // enough to put the number in doubt.
           return pair.choice && pair.group && ChrUIsDigit(pair.choice->get_ch()) &&
                  LANGPACK::class_seg_lp(*pair.choice, pair.group) < misfit;
         });
}

// The doubtful number is tested first, because a dictionary count of 1 would otherwise send it to
// check_reading. After five cycles the doubt is dropped and the count decides. A count of 1 whose
// reading is not the best one still leads to choose_reading.
WATER_OBJECTIVE objective_by_readings(const WORDGRP& word) {
  if (is_doubtful_number(word) && word.water.count() < max_cycles) return find_reading;
  if (word.dictionary_count < 1) return word.water.count() < max_cycles ? find_reading : accept_non_word;
  return word.dictionary_count == 1 && best_is_from_dictionary(word) ? check_reading : choose_reading;
}

// Chooses the objective anew from the present readings, which it may change on the way by reading
// the word again. A settled word keeps its objective.
WATER_OBJECTIVE choose_word_objective(WORDGRP& word, const WordContext& context) {
  const WATER_OBJECTIVE present = word.water.objective();
  if (present == settled) return settled;
  // Taken before the choices are widened, so a single reading that only the widening brings up
  // goes to check_reading without the challenge. The comparison relies on the order in which the
  // objectives are declared.
  const bool has_new_single_reading = present <= find_reading && objective_by_readings(word) == check_reading;
  if (word.dictionary_count == 0 && present == find_reading) widen_choices(word, context);

  const WATER_OBJECTIVE objective =
      has_new_single_reading ? challenge_single_reading(word, context) : objective_by_readings(word);
  // A new objective starts with its first weapon and a fresh state. The cycle count is kept, so
  // changing objectives does not give a word more cycles.
  if (objective != present) {
    word.water.set_objective(objective);
    word.water.set_state(WATER_STATE::fresh);
    word.water.set_weapon(0);
  }
  return objective;
}

// Answers as the weapons do.
int use_weapon(WATER_OBJECTIVE objective, WORDGRP& word, const WordContext& context) {
  // The default covers none and settled. A finish_word that refuses counts as no gain, so the step
  // then ends the cycle.
  switch (objective) {
    case find_reading:
      return weapon_repair(word, context);
    case choose_reading:
      return weapon_dict_chop(word, context);
    case check_reading:
      return weapon_check_single(word, word.dictionary_count, context);
    case accept_non_word:
      return weapon_wildcards(word, context);
    default:
      return finish_word(word, word.dictionary_count, context) ? word_finished : 0;
  }
}

// With a limit of 5, the call that raises the count from 4 to 5 marks the word done. Earlier ones
// only make it wait, with the weapon back at 0 for the next cycle.
NextStep end_cycle(WATER& water, bool has_dictionary_reading) {
  water.set_count(water.count() + 1);
  water.set_weapon(0);
  if (water.count() < max_cycles) return NextStep::wait;
  if (watch_keep_trying && !has_dictionary_reading && water.objective() == find_reading) return NextStep::wait;
  water.set_state(WATER_STATE::done);
  return NextStep::stop;
}

NextStep word_strategy_step(WORDGRP& word, const WordContext& context) {
  // Without a reading there is nothing to repair. The first word at this break goes to the back of
  // its list, so that another comes to the front, and no cycle is counted.
  if (word.hypotheses.empty()) {
    WORDGRP_LIST& rivals = word.first_break->words;
    rivals.push_back(rivals.pop_front());
    return NextStep::wait;
  }
  WATER& water = word.water;
  // Score and objective are noted before choose_word_objective, which may read the word again; the
  // comparison below shows whether that changed anything.
  const std::optional<int> old_score = best_score(word);
  const WATER_OBJECTIVE old_objective = water.objective();
  // Joins are tried only before the first objective is set. After a join the word is read again
  // and comes back here with the objective still none, until no pair is joined.
  if (old_objective == none && join_suspect_pairs(word, context) > 0) return NextStep::again;

  WATER_OBJECTIVE objective = choose_word_objective(word, context);
  bool has_dictionary_reading = word.dictionary_count > 0;
  // Nothing changed while choosing. If a weapon has already gained in this cycle, the cycle ends.
  // Otherwise a search for a reading uses the checking weapon for this step; the objective stored
  // in the WATER remains find_reading.
  if (objective == old_objective && best_score(word) == old_score) {
    if (water.weapon() != 0) return end_cycle(water, has_dictionary_reading);
    if (objective == find_reading) objective = check_reading;
  }

  const int gains = use_weapon(objective, word, context);
  if (gains == word_finished) return NextStep::stop;
  bool goes_on = gains > 0 && water.weapon() < max_gains_per_cycle;
  // In the last cycle a search that has used up its gains may still go on if reading the word
  // again finds something. If it finds nothing, the word enters end_cycle as one without a
  // dictionary reading, which lets watch_keep_trying apply.
  if (gains > 0 && !goes_on && objective == find_reading && water.count() >= max_cycles - 1) {
    goes_on = read_again(word, context) != 0;
    has_dictionary_reading = false;
  }
  if (!goes_on) return end_cycle(water, has_dictionary_reading);
  water.set_weapon(water.weapon() + 1);
  return NextStep::again;
}

void renew_adaptive_answers(WORDGRP& word, bool classify_again, const WordContext& context) {
  if (classify_again) {
    context.classifiers.adaptive_re_classify(word, context.region);
  } else {
    context.classifiers.update_amm_as(word, context.region);
  }
}

// The early search comes before the flag test, so it runs even if ambiguities were tried, as long
// as no objective is set. After that, level 1 needs no known reading and the objective
// find_reading, level 2 accepts none or one, and 0 matches neither.
bool wants_last_ambiguity_search(const WORDGRP& word, int known_readings) {
  const WATER_OBJECTIVE objective = word.water.objective();
  if (known_readings == 0 && watch_ambig_precore && objective == none) return true;
  if (word.flag(WORDGRP_FLAGS::ambiguities_tried)) return false;
  if (watch_use_ambigs == ambigs_for_unknown_words) return known_readings == 0 && objective == find_reading;
  return watch_use_ambigs == ambigs_for_single_readings && known_readings <= 1;
}

// False when the next word is not settled yet; it then takes the matter up.
bool resolve_lone_i(WORDGRP& word) {
  WORDGRP* following = word.end_break ? word.end_break->words.back() : nullptr;
  if (!following) return false;
  // The flag makes the next word call finish_waiting_words once it is settled itself.
  if (following->hypotheses.empty() || !following->flag(WORDGRP_FLAGS::done)) {
    following->set_flag(WORDGRP_FLAGS::awaited_by_lone_i);
    return false;
  }
  decide_lone_i(word, *following->hypotheses.front());
  return true;
}

void finish_waiting_words(const WORDGRP& word, const WordContext& context) {
  // Passed as the number of known readings. Being 2, it is above every limit in
  // wants_last_ambiguity_search, so no further search is made.
  constexpr int i_and_one = 2;
  for (WORDGRP& before : word.first_break->ending_words()) {
    if (!is_lone_i(before)) continue;
    // finish_word returns at once for a word marked done, so the mark must go before the word can
    // be decided and adapted.
    before.set_flag(WORDGRP_FLAGS::done, false);
    finish_word(before, i_and_one, context);
  }
}

}  // namespace

int read_again(WORDGRP& word, const WordContext& context) {
  return watch_dict(word, context.factory, nullptr, WTREE_TYPES::iterations, context.region);
}

int read_with_ambiguities(WORDGRP& word, const WordContext& context) {
  if (!word.hypotheses.empty()) ambig_best_path(*word.hypotheses.front());
  const int readings = read_again(word, context);
  word.set_flag(WORDGRP_FLAGS::ambiguities_tried);
  return readings;
}

void decide_lone_i(WORDGRP& word, const WORD_CH& following) {
  const bool follows_pronoun = following.word_class == WordClass::POST_I;
  langpack.reorder_I_and_1(follows_pronoun ? StrokeBias::letter : StrokeBias::digit, word.hypotheses);
}

void debug_word(WORDGRP& word, POLY_REGN& region) {
  if (word_debug_control.displays()) display_word(word, region, score_displayer);
}

bool finish_word(WORDGRP& word, int known_readings, const WordContext& context) {
  if (word.flag(WORDGRP_FLAGS::done)) return true;
  if (!word.hypotheses.empty() && wants_last_ambiguity_search(word, known_readings)) {
    // Say no reading was known and the search finds one: the word is not settled but goes on with
    // choose_reading.
    if (read_with_ambiguities(word, context) > known_readings) {
      word.water.set_objective(choose_reading);
      return false;
    }
    if (word.hypotheses.empty()) return false;
  }
  // Must be set before the waiting words are finished, since resolve_lone_i accepts this word's
  // reading only when it is marked done.
  word.set_flag(WORDGRP_FLAGS::done);
  word.water.set_objective(settled);

  if (watch_fix_iwords && is_lone_i(word)) {
    if (!resolve_lone_i(word)) return true;
  } else if (word.flag(WORDGRP_FLAGS::awaited_by_lone_i)) {
    finish_waiting_words(word, context);
  }
  context.classifiers.adapt_to_word(word, context.region);
  return true;
}

void recognize_word(bool adapt, WORDGRP& word, const WordContext& context) {
  const std::clock_t start = std::clock();
  // A step changes candidates, and the reading after it makes the change count for the next step.
  // The adaptive answers are renewed once, after the first step and before its reading.
  for (bool is_first = true; word.water.state() != WATER_STATE::done; is_first = false) {
    const NextStep next = word_strategy_step(word, context);
    if (is_first) renew_adaptive_answers(word, adapt, context);
    read_again(word, context);
    debug_word(word, context.region);
    if (next != NextStep::again) break;
  }

  const WORD_CH* best = word.hypotheses.front();
  // The bar drops with the cycles used: -178 for a word with none, -3748 from the fourth on, since
  // a count of 5 is held to the last entry. A word that falls short is left for a later call.
  if (best && best->word_lp > acceptable_word_lp[std::min(word.water.count(), max_cycles - 1)])
    finish_word(word, word.dictionary_count, context);
  // Repairs may have split or joined clumps, so the counts are corrected for each run from the
  // word's start up to its end break.
  for (WORDBRK* run = word.first_break; run && run != word.end_break; run = run->next()) run->correct_clump_counts();
  word.recognition_ticks += static_cast<std::uint32_t>(std::clock() - start);
}

}  // namespace zelk
