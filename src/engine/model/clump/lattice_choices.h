// Look-ups among the candidates and choices of a word, for those who search, cut and score it.
#pragma once

#include <algorithm>
#include <ranges>

#include "engine/model/clump/candidate.h"

namespace zelk {

// The log-probability choices, which lead the list.
inline auto scored_choices(CLUMPGRP& group) {
  return group.choices | std::views::take_while([](const CLASS_CH& choice) { return choice.is_log_prob(); });
}

// No classifier saw it: the ambiguity search or a wildcard put it there.
inline bool is_proposal(const CLASS_CH& choice) {
  return choice.classifier == CLASSIFIER_NAME::WILDCARD || choice.classifier == CLASSIFIER_NAME::AMBI;
}

// What a classifier answers in place of a character: a piece of one, several together, or none that it knows.
constexpr bool is_failure_char(char16_t ch) { return ch == split_char || ch == join_char || ch == reject_char; }

// Greater distances are no measures but marks, such as reject_distance.
inline constexpr int worst_measured_distance = 124;

// PCC's distance from a sign that is out of the question.
inline constexpr int far_distance = 98;

inline int pcc_distance(const CLUMPGRP& group, char16_t ch) {
  int nearest = far_distance;
  for (const CLASS_CH& choice : group.choices) {
    if (choice.classifier == CLASSIFIER_NAME::PCC && choice.is(ch)) nearest = std::min<int>(nearest, choice.distance);
  }
  return nearest;
}

inline bool is_line_end(const CLUMP* clump) { return clump && clump->flag(CLUMP_FLAGS::line_end); }

// The first choice that begins with the character, or null.
inline CLASS_CH* choice_starting_with(CLUMPGRP& group, char16_t ch) {
  return std::ranges::find(group.choices, ch, [](const CLASS_CH& choice) { return choice.get_ch(); }).get();
}

// The candidate from `start` up to `end`, or null.
inline CLUMPGRP* group_between(CLUMP& start, const CLUMP* end) {
  return std::ranges::find(start.groups, end, &CLUMPGRP::end).get();
}

// Stands for any letter.
inline constexpr char16_t wildcard_char = 999;

}  // namespace zelk
