// Extends a path of the word search by each choice that its machine accepts next.

#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/core/word_search/search_steps.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Of the classifiers' doubts in the cost of a path.
INT_THRESHOLD lp_cost_weight{"wordsearch_lp_cost_weight", 1, {0, 100}};
INT_THRESHOLD sign_cost{"wordsearch_sign_cost", 2, {0, 100}};  // of each character that is neither letter nor digit
// What a letter adds to the cost of a path, by its likelihood.
INT_THRESHOLD sure_cost{"wordsearch_sure_cost", 0, {0, 100}};
INT_THRESHOLD likely_cost{"wordsearch_likely_cost", 1, {0, 100}};
INT_THRESHOLD doubtful_cost{"wordsearch_doubtful_cost", 2, {0, 100}};
INT_THRESHOLD unlikely_cost{"wordsearch_unlikely_cost", 3, {0, 100}};
INT_THRESHOLD hopeless_cost{"wordsearch_hopeless_cost", 10, {0, 100}};
// A wildcard is cheap near the end of the word, and where few choices were accepted.
INT_THRESHOLD wildcard_cost_per_clump{"wordsearch_wildcard_cost_per_clump", 16, {0, 100}};
INT_THRESHOLD wildcard_cost_per_rival{"wordsearch_wildcard_cost_per_rival", 4, {0, 100}};

constexpr int compound_joint_cost = 2;
// A choice must be above these log-probabilities for its cost.
constexpr int sure_lp = -10000;
constexpr int likely_lp = -25000;
constexpr int doubtful_lp = -100000;

int lp_cost_class(const CLASS_CH& choice, const CLUMPGRP& group) {
  const int lp = LANGPACK::class_seg_lp(choice, &group);
  if (lp > sure_lp) return sure_cost;
  if (lp > likely_lp) return likely_cost;
  if (lp > doubtful_lp) return doubtful_cost;
  return lp > unset_lp ? unlikely_cost : hopeless_cost;
}

bool is_letter_or_digit(char16_t ch) {
  const bool is_latin_letter = (ch >= u'a' && ch <= u'z') || (ch >= u'A' && ch <= u'Z') ||
                               (ch >= u'À' && ch <= u'ǿ' && ch != u'×' && ch != u'÷');
  return is_latin_letter || ChrUIsAlNum(ch);
}

// Empty for a character that has none.
std::u16string_view look_alikes_of(char16_t ch) {
  for (const std::u16string_view family : {u"0O", u"1Iil"}) {
    if (is_one_of(ch, family)) return family;
  }
  return {};
}

class Expansion {
 public:
  Expansion(SEARCH_CONTEXT& search, const SEARCH_STATE& state) : search_(search), state_(state), inserter_(search) {}

  int run() {
    const bool offers_wildcards = search_.wildcards_on && state_.wildcard_budget > 0 && !state_.made_by_wildcard;
    for (CLUMPGRP& group : state_.position->groups) {
      read_choices(group);
      if (offers_wildcards) offer_wildcards(search_, state_, inserter_, group, wildcard_base_cost(group));
    }
    if (search_.region.language == LANGUAGES::german && state_.handle.at_end()) start_compound_part();
    return inserter_.count();
  }

 private:
  void read_choices(CLUMPGRP& group) {
    for (CLASS_CH& choice : scored_choices(group)) {
      const char16_t ch = choice.get_ch();
      if (!is_searched(choice) || ch == join_char || ch == reject_char) continue;
      if (!only_these_.empty() && !is_one_of(ch, only_these_)) continue;
      if (!read(group, choice) || !search_.top_choices) continue;
      only_these_ = look_alikes_of(ch);
      if (only_these_.empty()) return;
    }
  }

  bool read(CLUMPGRP& group, CLASS_CH& choice) {
    const bool divides_word = is_line_end(group.start) && group.start->space() == CLUMP_SPACE::possible;
    PFSM_HANDLE handle = state_.handle;
    int signs = 0;
    for (const char16_t ch : choice.get_str()) {
      if (ch == no_space_char) {
        if (divides_word) handle = handle.advance(u'\n');
      } else if (ch != null_char) {
        handle = handle.advance(ch);
        signs += !is_letter_or_digit(ch) && !parts_digits(group, ch);
      }
      if (!handle.is_set()) return false;
    }
    const int cost = lp_cost_weight * lp_cost_class(choice, group) + sign_cost * signs;
    SEARCH_STATE next = successor(state_, &group, &choice, cost, handle);
    next.lone_hyphens += choice.is(u'-');
    inserter_.insert(next);
    return true;
  }

  // It belongs to the number as its digits do. Did it cost more, "8.78" would be given up for an "878" that takes ".7"
  // for an unlikely 7.
  bool parts_digits(const CLUMPGRP& mark, char16_t ch) const {
    return state_.type == MachineType::digit && is_one_of(ch, u".,:/-–") && mark.end && mark.end != search_.end &&
           ChrUIsDigit(mark.end->first_char());
  }

  int wildcard_base_cost(const CLUMPGRP& group) const {
    return wildcard_cost_per_clump * ClumpRun(group.start, search_.end).count() +
           wildcard_cost_per_rival * inserter_.count();
  }

  void start_compound_part() {
    static CLASS_CH joint(CLASSIFIER_NAME::SYSTEM, 0, compound_joint);
    const PFSM_HANDLE handle = state_.handle.advance(compound_joint);
    if (handle.is_set()) inserter_.insert(successor(state_, nullptr, &joint, compound_joint_cost, handle));
  }

  SEARCH_CONTEXT& search_;
  const SEARCH_STATE& state_;
  STATE_INSERTER inserter_;
  // Once a top choice has look-alikes, nothing else is read from this clump on any candidate.
  std::u16string_view only_these_;
};

}  // namespace

int expand_search_state(SEARCH_CONTEXT& search, const SEARCH_STATE& state) {
  if (!state.position || state.position == search.end || state.handle.get_machine().stops_search()) return 0;
  return state.pending_group ? expand_wildcard_state(search, state) : Expansion(search, state).run();
}

}  // namespace zelk
