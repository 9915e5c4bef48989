// The two zones of a candidate's choices: those with a log-probability, and then the classifiers' own answers.
#pragma once

#include <algorithm>
#include <ranges>

#include "engine/model/choice/choice.h"

namespace zelk {

template <class List>
auto first_answer(List& choices) {
  auto it = choices.begin();
  while (it && it->is_log_prob()) ++it;
  return it;
}

template <class List>
auto answers_in(List& choices) {
  return std::ranges::subrange(first_answer(choices), choices.end());
}

template <class List>
auto scored_in(List& choices) {
  return std::ranges::subrange(choices.begin(), first_answer(choices));
}

// Lets `visit` take the choice out of the list.
template <class Visit>
void for_each_scored(CLASS_CH_LIST& choices, Visit visit) {
  for (auto it = choices.begin(); it && it->is_log_prob();) visit(*it++);
}

inline bool is_combined(const CLASS_CH& choice) {
  return choice.classifier == CLASSIFIER_NAME::RCOMB || choice.classifier == CLASSIFIER_NAME::RCOMBA;
}

inline bool is_rejected(const CLASS_CH& choice) { return choice.flag(CLASS_CH_FLAGS::rejected); }

// A log-probability as a choice stores it.
inline std::int16_t stored_lp(int lp) { return static_cast<std::int16_t>(std::max(lp / CLASS_CH::lp_unit, -32768)); }

inline constexpr char16_t barred_l = u'ł';
// The rating of a character that AMM has not learnt.
inline constexpr int amm_has_no_prototype = 125;

}  // namespace zelk
