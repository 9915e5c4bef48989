#include "engine/layout/words/breaking/word_breaker.h"

#include <algorithm>
#include <optional>

#include "engine/layout/words/breaking/gap_strategies.h"
#include "engine/layout/words/breaking/spaced_letters.h"
#include "engine/layout/words/breaking/word_records.h"
#include "engine/layout/words/clump_gap.h"
#include "engine/model/clump/candidate.h"

namespace zelk {
namespace {

// Off, a leader is a word of its own however near it stands. On, the factors below (in x-heights) decide.
BOOL_THRESHOLD wordgap_measure_leaders{"wordgap_measure_leaders", false};
DOUBLE_THRESHOLD wordgap_max_leader_height{"wordgap_max_leader_height", 0.9};  // a higher repeated mark is no leader
DOUBLE_THRESHOLD wordgap_beside_leader{"wordgap_beside_leader", 0.9};
DOUBLE_THRESHOLD wordgap_within_leader{"wordgap_within_leader", 2.0};

constexpr double long_dash_width = 1.5;  // In character widths.

// Decides the gaps in and beside rows of repeated marks, such as dot leaders.
std::optional<CLUMP_SPACE> flagged_gap_class(const LINE_GAP_INFO& info, const CLUMP& left, const CLUMP& right) {
  const bool left_repeats = left.flag(CLUMP_FLAGS::row_repeat);
  const bool right_repeats = right.flag(CLUMP_FLAGS::row_repeat);
  if (!left_repeats && !right_repeats) return std::nullopt;

  const bool within = left_repeats && right_repeats;
  const CLUMP_SPACE unmeasured = within ? CLUMP_SPACE::none : CLUMP_SPACE::definite;
  if (!wordgap_measure_leaders) return unmeasured;

  const int height = std::max(left_repeats ? left.box.height() : 0, right_repeats ? right.box.height() : 0);
  if (height > wordgap_max_leader_height * info.x_height) return std::nullopt;
  const double factor = within ? wordgap_within_leader : wordgap_beside_leader;
  if (factor < 0) return unmeasured;
  return gap_between(left, right) > factor * info.x_height ? CLUMP_SPACE::definite : CLUMP_SPACE::none;
}

bool is_long_dash(const CLUMP& clump, const POLY_REGN& region) {
  return clump.first_char() == u'-' && region.unit_width > 0 && clump.box.width() > long_dash_width * region.unit_width;
}

CLUMP_SPACE classify_gap(LINE_STRATEGY& strategy, const LINE_GAP_INFO& info, int left_index, const CLUMP& left,
                         int right_index, const CLUMP& right) {
  if (right.box.left <= left.box.right) return CLUMP_SPACE::none;
  if (const std::optional<CLUMP_SPACE> decided = flagged_gap_class(info, left, right)) return *decided;
  const CLUMP_SPACE space = strategy.gap_class(left_index, left, right_index, right);
  return space == CLUMP_SPACE::none && is_long_dash(right, info.region) ? CLUMP_SPACE::possible : space;
}

// Moves the line's clumps to the region, with the spaces between them. True if it found a break.
bool break_line(POLY_REGN& region, TEXT_LINE& line, const REGION_GAPS& usual, GAP_SAMPLE_BUFFER& samples) {
  const LINE_GAP_INFO info(region, line, usual, samples);
  const std::unique_ptr<LINE_STRATEGY> strategy = choose_line_strategy(info);
  CLUMP_LIST& waiting = bk_line(line)->clumps;
  SpacedLetterRuns runs;
  bool broken = false;

  line.first_clump = region.clumps.push_back(waiting.pop_front());
  const CLUMP* rightmost = line.first_clump;
  int rightmost_index = 0;
  for (int index = 1; CLUMP* clump = waiting.front(); ++index) {
    const CLUMP_SPACE space = classify_gap(*strategy, info, rightmost_index, *rightmost, index, *clump);
    if (space == CLUMP_SPACE::none) {
      runs.note_no_break(*clump);
    } else {
      runs.note_break(*region.clumps.back(), *clump);
      region.clumps.push_back(rightmost->space_clump(clump, space));
      broken = true;
    }
    region.clumps.push_back(waiting.pop_front());
    if (clump->box.right > rightmost->box.right) {
      rightmost = clump;
      rightmost_index = index;
    }
  }
  runs.collapse(*line.first_clump, *region.clumps.back());
  return broken;
}

// A wider bar is an em dash. As a hyphen, it joined the words on both sides: "experts-including".
bool may_be_hyphen(const CLUMP& clump) {
  constexpr double widest_hyphen = 1.35;  // in x-heights
  const int x_height = clump.sublines.x_height();
  if (x_height > 0 && clump.box.width() > widest_hyphen * x_height) return false;
  const auto ends_in_dash = [](const CLASS_CH& choice) { return is_one_of(choice.get_ch(choice.length() - 1), u"-_"); };
  return std::ranges::any_of(clump.groups,
                             [&](const CLUMPGRP& group) { return std::ranges::any_of(group.choices, ends_in_dash); });
}

// `following` is the first clump of the next line, or null.
std::unique_ptr<CLUMP> end_space(const CLUMP& last, CLUMP* following, bool several_words) {
  const bool goes_on_right = following && last.box.right < following->box.left;
  const bool same_row = goes_on_right && following->sublines.x_line < last.sublines.baseline;
  const bool hyphenated = following && !goes_on_right && several_words && may_be_hyphen(last);
  auto space = last.space_clump(following, hyphenated ? CLUMP_SPACE::possible : CLUMP_SPACE::definite);
  space->set_flag(same_row ? CLUMP_FLAGS::wide_space : CLUMP_FLAGS::line_end);
  return space;
}

}  // namespace

void break_region_words(POLY_REGN& region) {
  prepare_for_words(region);
  GAP_SAMPLE_BUFFER samples;
  const REGION_GAPS usual(region);
  for (TEXT_LINE& line : region.textlines) {
    const bool several_words = break_line(region, line, usual, samples);
    const TEXT_LINE* next = next_in_list(&line);
    CLUMP* following = next ? bk_line(*next)->clumps.front() : nullptr;
    line.end_clump = region.clumps.push_back(end_space(*region.clumps.back(), following, several_words));
  }
  make_word_records(region);
}

void make_words(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) break_region_words(region);
}

}  // namespace zelk
