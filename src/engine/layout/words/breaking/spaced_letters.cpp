#include "engine/layout/words/breaking/spaced_letters.h"

#include <algorithm>
#include <utility>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/word_spaces.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Takes the pieces of a chopped clump for one letter, and does not ask what the letters were read as.
BOOL_THRESHOLD wordgap_collapse_by_units{"wordgap_collapse_by_units", false};

constexpr double widest_letter_space = 1.25;  // Times their mean.

bool is_space(const CLUMP* clump) { return clump && clump->is_space(); }

bool is_chop_piece(const CLUMP& clump) {
  return !clump.groups.empty() && clump.groups.front()->flag(CLUMPGRP_FLAGS::chopped);
}

bool is_letter(const CLUMP& clump) {
  const CLASS_CH* choice = clump.groups.empty() ? nullptr : clump.groups.front()->top_nonrej();
  return choice && ChrUIsAlpha(choice->get_ch());
}

bool may_be_letter(const CLUMP& clump) { return is_letter(clump) || is_chop_piece(clump); }

void mark_spaced(CLUMP& letter) {
  if (CLUMPGRP* group = letter.groups.front()) group->set_flag(CLUMPGRP_FLAGS::spaced_letter);
}

void mark_spaced(ClumpRun letters) {
  for (CLUMP& letter : letters) mark_spaced(letter);
}

void join_across(CLUMP* space) {
  mark_spaced(*space->previous());
  mark_spaced(*space->next());
  take_from_list(space).reset();
}

void collapse_spaced_letters(CLUMP& first, CLUMP& last, float limit) {
  CLUMP* space_before = nullptr;
  CLUMP* letter = nullptr;
  bool follows_single = false;
  for (CLUMP* current = &first; current != &last; current = current->next()) {
    if (is_space(space_before)) {
      const bool single = current->is_space() && is_letter(*letter);
      if ((single || follows_single) && space_before->box.width() <= limit) join_across(space_before);
      follows_single = single;
      if (single && current->next() == &last) return join_across(current);
    }
    space_before = std::exchange(letter, current);
  }
}

bool only_chop_pieces(CLUMP* from, const CLUMP& end) {
  return std::ranges::all_of(ClumpRun(from, &end), [](const CLUMP& clump) { return is_chop_piece(clump); });
}

void collapse_spaced_letters2(CLUMP& first, CLUMP& last, float limit) {
  // The first clumps of the units before the current one, the nearest first.
  CLUMP* letter = nullptr;
  CLUMP* space_before = nullptr;
  CLUMP* earlier_letter = nullptr;
  bool earlier_is_single = true;
  bool pending = false;
  for (CLUMP* current = &first; current != &last; current = current->next()) {
    if (is_chop_piece(*current) && (!letter || is_chop_piece(*letter))) continue;

    CLUMP* const following = current->next();
    if (earlier_is_single && is_space(space_before) && (pending || current->is_space())) {
      pending = current->is_space() && (following == &last || is_space(following->next()) || is_chop_piece(*following));
      if (space_before->box.width() <= limit) {
        mark_spaced({letter, current});
        join_across(std::exchange(space_before, nullptr));
      }
    }
    if (pending && current->is_space() && current->box.width() <= limit && only_chop_pieces(following, last)) {
      mark_spaced({letter, current});
      mark_spaced(last);
      return join_across(current);
    }
    earlier_is_single = !earlier_letter || earlier_letter->is_space();
    earlier_letter = std::exchange(space_before, std::exchange(letter, current));
  }
}

}  // namespace

void SpacedLetterRuns::note_no_break(const CLUMP& clump) {
  if (is_chop_piece(clump)) return;
  run = 0;
  after_break = false;
}

void SpacedLetterRuns::note_break(const CLUMP& previous, const CLUMP& clump) {
  if (!after_break) {
    run = 0;
  } else if (may_be_letter(clump)) {
    count_letter(previous);
  }
  after_break = true;
}

void SpacedLetterRuns::count_letter(const CLUMP& letter) {
  if (run > 0) {
    run_gap_sum += letter.previous()->box.width();
    ++run_gap_count;
  }
  longest_run = std::max(longest_run, ++run);
}

void SpacedLetterRuns::collapse(CLUMP& first, CLUMP& last) {
  if (run > 0 && after_break && may_be_letter(last)) count_letter(last);
  if (longest_run < spacing_spacedmin || run_gap_count == 0 || lists_the_alphabet(first, last)) return;

  const float letter_space = static_cast<float>(run_gap_sum) / static_cast<float>(run_gap_count);
  if (stand_alone(letter_space, first, last) || WordSpaces(first, last).are_like(letter_space)) return;

  const auto limit = static_cast<float>(widest_letter_space * run_gap_sum / run_gap_count);
  if (wordgap_collapse_by_units) {
    collapse_spaced_letters2(first, last, limit);
  } else {
    collapse_spaced_letters(first, last, limit);
  }
}

}  // namespace zelk
