// Wildcard steps: the dictionary proposes characters in place of candidates that the classifiers got wrong.

#include <optional>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/core/word_search/search_steps.h"

namespace zelk {
namespace {

// From these shares of mended characters on, a region counts as one of broken, or of touching, letters.
FLOAT_THRESHOLD broken_region_fraction{"wildcard_join_fraction", 0.06f};
FLOAT_THRESHOLD touching_region_fraction{"wildcard_split_fraction", 0.06f};
INT_THRESHOLD step_cost{"wildcard_step_cost", 24};           // of any wildcard
INT_THRESHOLD character_cost{"wildcard_character_cost", 8};  // for each character that it stands for
INT_THRESHOLD candidate_cost{"wildcard_candidate_cost", 1};  // for each candidate that it replaces
// For replacing one character by one, which nothing but the dictionary suggests.
INT_THRESHOLD substitution_cost{"wildcard_substitution_cost", 32};
INT_THRESHOLD speck_perimeter{"wildcard_speck_perimeter", 10};           // a larger speck costs more to delete
FLOAT_THRESHOLD max_character_width{"wildcard_character_width", 1.86f};  // in x-heights
FLOAT_THRESHOLD max_gap_width{"wildcard_gap_width", 0.8f};               // in pixels

constexpr int max_deleted_specks = 4;  // the largest perimeter that can be deleted, in specks
constexpr int max_followed_groups = 24;

// Where neither or both kinds of damage prevail, one candidate for two characters and two for one
// pass, but not two for two. Broken regions allow merging several candidates into one character or
// none; touching ones allow splitting into as many characters or more, and no deletion.
bool suits_region(WildcardShape shape, const POLY_REGN& region) {
  const auto [candidates, characters] = shape;
  const bool is_broken = region.join_fraction > broken_region_fraction;
  const bool is_touching = region.chop_fraction > touching_region_fraction;
  if (is_broken == is_touching) return candidates <= 2 && characters <= 2 && candidates + characters <= 3;
  return is_broken ? candidates >= characters && characters <= 1 : characters >= candidates && characters >= 1;
}

// Its cost, if it is allowed.
std::optional<int> wildcard_allowed(WildcardShape shape, const CLUMPGRP& group, const POLY_REGN& region) {
  const bool deletes = shape.characters == 0;
  if (!suits_region(shape, region) || (deletes && group.weight > max_deleted_specks * speck_perimeter))
    return std::nullopt;
  // With the default costs, one candidate read as two characters costs 24 + 16 + 1 = 41, and one
  // read as one costs 33 + 32 = 65. Deleting a single speck of weight 15 costs 25 + 5 = 30.
  const int cost = step_cost + character_cost * shape.characters + candidate_cost * shape.candidates;
  if (deletes) return cost + std::max(0, group.weight - speck_perimeter);
  return shape == WildcardShape{1, 1} ? cost + substitution_cost : cost;
}

// What can come after the replaced candidates.
struct HINT_SET {
  bool end_reachable = false;
  std::u16string followers;

  bool can_follow(const PFSM_HANDLE& handle) const {
    return (end_reachable && handle.at_end()) ||
           std::ranges::any_of(followers, [&](char16_t ch) { return handle.would_accept(ch); });
  }
};

// `to_skip` counts the candidates still to be passed, this one included, so at 0 the candidate is
// one that may follow. Only the last replaced candidate may touch the end. The limit bounds the
// fan-out: the first follower hands 24 on, the second 23.
void collect_follow_hints(HINT_SET& hints, int to_skip, CLUMPGRP& group, const CLUMP* end, int limit) {
  if (to_skip == 0 && group.start == end) {
    hints.end_reachable = true;
  } else if (to_skip == 0) {
    for (const CLASS_CH& choice : scored_choices(group)) {
      if (is_searched(choice)) hints.followers += choice.get_ch();
    }
  } else if (group.end && (to_skip == 1 || group.end != end)) {
    for (auto next = group.end->groups.begin(); next && limit > 0; ++next, --limit)
      collect_follow_hints(hints, to_skip - 1, *next, end, limit);
  }
}

struct Proposal {
  SHORT_STRING text;
  PFSM_HANDLE handle;  // after the text
};

// Builds strings from the characters that the machine suggests, then lays each finished string
// over every run of candidates of the wanted length. The hints are collected once, before any
// string is built, and drop strings after which nothing on the page could follow.
class Replacement {
 public:
  Replacement(SEARCH_CONTEXT& search, const SEARCH_STATE& state, STATE_INSERTER& inserter)
      : end_(search.end), state_(state), first_(*state.pending_group), inserter_(inserter) {
    collect_follow_hints(hints_, state.pending_shape.candidates, first_, end_, max_followed_groups);
  }

  void generate_hint_strings(const Proposal& proposal) {
    if (proposal.text.length() == state_.pending_shape.characters) {
      // The text has its full length here, so its handle must accept a following character or be
      // able to end the word.
      if (hints_.can_follow(proposal.handle)) make_wildcard_states(proposal, state_.pending_shape.candidates, first_);
      return;
    }
    const ADVANCE_HINT hint = proposal.handle.hint();
    if (wordsearch_trace) hint.log("advance hint");
    for (int i = 0; i < hint.get_count(); ++i) {
      Proposal longer{proposal.text, proposal.handle.advance(hint.get_choice(i))};
      longer.text.append(hint.get_choice(i));
      if (longer.handle.is_set()) generate_hint_strings(longer);
    }
  }

 private:
  // Follows every run of `count` candidates that begins with this one.
  void make_wildcard_states(const Proposal& proposal, int count, CLUMPGRP& group) {
    const bool is_first = &group == &first_;
    // A run is dropped if any of its candidates starts at a line end. The first and last
    // candidates are also checked against the text, since a reading that the classifiers already
    // offer needs no wildcard.
    if (is_line_end(group.start) || ((is_first || count == 1) && repeats_reading(proposal.text, group, is_first)))
      return;
    if (count == 1) {
      if (fits_width(proposal.text, group)) queue(proposal, group);
    } else if (group.end && group.end != end_) {
      for (CLUMPGRP& next : group.end->groups) make_wildcard_states(proposal, count - 1, next);
    }
  }

  static bool repeats_reading(const SHORT_STRING& text, CLUMPGRP& group, bool is_first) {
    return std::ranges::any_of(scored_choices(group), [&](const CLASS_CH& choice) {
      // For "rn" over two candidates, the first must not already offer r, nor the last n, and
      // neither may offer "rn" as a whole.
      return is_searched(choice) && (choice.is(is_first ? text.first() : text.last()) || text.equals_choice(choice));
    });
  }

  bool fits_width(const SHORT_STRING& text, const CLUMPGRP& last) const {
    const auto length = static_cast<float>(text.length());
    const auto x_height = static_cast<float>(first_.start->sublines.x_height());
    const auto width = static_cast<float>(last.box.right - first_.box.left);
    // Two characters at an x-height of 20 may span 0.8 + 1.86 * 2 * 20 = 75.2 pixels.
    return width <= max_gap_width * (length - 1) + max_character_width * length * x_height;
  }

  void queue(const Proposal& proposal, CLUMPGRP& last) {
    // The step costs 0 because the waiting state has already been charged for it.
    SEARCH_STATE next = successor(state_, &first_, nullptr, 0, proposal.handle);
    next.position = last.end;
    next.clumps_covered += last.clump_count;
    next.made_by_wildcard = true;
    next.wildcard_end_group = &last;
    next.generated = proposal.text;
    inserter_.insert(next);
  }

  const CLUMP* end_;
  const SEARCH_STATE& state_;
  CLUMPGRP& first_;
  STATE_INSERTER& inserter_;
  HINT_SET hints_;
};

}  // namespace

WILDCARDS::WILDCARDS(std::string_view text) {
  std::uint8_t candidates = 0;
  std::uint8_t number = 0;
  bool is_second = false;
  // Running one past the end lets the last number be closed like the others. "1/2,2/1" gives {1,
  // 2} and {2, 1}. Each separator closes a number, an empty one counting as 0, so separators must
  // be single. A number left without a partner is dropped.
  for (std::size_t i = 0; i <= text.size() && count_ < shapes_.size(); ++i) {
    if (i < text.size() && text[i] >= '0' && text[i] <= '9') {
      number = static_cast<std::uint8_t>(number * 10 + text[i] - '0');
      continue;
    }
    if (is_second) shapes_[count_++] = {candidates, number};
    candidates = std::exchange(number, 0);
    is_second = !is_second;
  }
}

void offer_wildcards(const SEARCH_CONTEXT& search, const SEARCH_STATE& state, STATE_INSERTER& inserter, CLUMPGRP& group,
                     int base_cost) {
  for (const WildcardShape shape : search.wildcards.shapes()) {
    const std::optional<int> cost = wildcard_allowed(shape, group, search.region);
    if (!cost) continue;
    // The copy keeps the parent and last step of the state, so it takes that state's place in the
    // path and adds no step of its own.
    SEARCH_STATE waiting = state;
    waiting.cost += base_cost + *cost;
    ++waiting.wildcard_steps;
    // The budget is unsigned, so the caller must make sure that it is above 0.
    --waiting.wildcard_budget;
    waiting.pending_group = &group;
    waiting.pending_shape = shape;
    inserter.insert(waiting);
  }
}

int expand_wildcard_state(SEARCH_CONTEXT& search, const SEARCH_STATE& state) {
  STATE_INSERTER inserter(search);
  const auto [candidates, characters] = state.pending_shape;
  if (candidates == 1 && characters == 0 && !is_line_end(state.pending_group->start)) {
    // The machine does not move, and wildcard_end_group stays null, which lets the finished path
    // tell a deletion from a replacement.
    SEARCH_STATE deletion = successor(state, state.pending_group, nullptr, 0, state.handle);
    deletion.made_by_wildcard = true;
    inserter.insert(deletion);
  } else if (candidates >= 1 && characters >= 1 && characters <= SHORT_STRING::capacity) {
    // Building a string ends only when its length equals the wanted number. The check against the
    // capacity is needed because SHORT_STRING drops what does not fit and would never reach a
    // greater length.
    Replacement(search, state, inserter).generate_hint_strings({{}, state.handle});
  }
  return inserter.count();
}

}  // namespace zelk
