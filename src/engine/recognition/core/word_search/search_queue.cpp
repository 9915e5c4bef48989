// Makes, keeps and orders the states of a word search.

#include "engine/recognition/core/word_search/search_queue.h"

#include <algorithm>
#include <utility>

#include "engine/model/clump/candidate.h"

namespace zelk {
namespace {

// States are copied into pooled storage, linked into a ring of lists by cost, and handed out at a
// rising cost level. A new state enters at the present level whatever it costs, and is moved on
// only when it reaches the front. The pool passes from one finished search to the next, which
// overwrites the old states.
std::vector<std::unique_ptr<SEARCH_STATE>> spare_states;

}  // namespace

void SearchQueue::SEARCH_STATE_LIST::insert_after(SEARCH_STATE* ahead, SEARCH_STATE& state) {
  state.next_queued = std::exchange(ahead ? ahead->next_queued : first, &state);
  if (!state.next_queued) last = &state;
}

// `ahead` must still be in the list of the present level, so a run of insertions must not be
// interrupted by a pop.
void SearchQueue::insert(SEARCH_STATE& state, SEARCH_STATE* ahead) {
  bucket(cost_level_).insert_after(ahead, state);
  ++queued_;
}

SEARCH_STATE* SearchQueue::pop() {
  while (queued_ > 0) {
    SEARCH_STATE_LIST& present = bucket(cost_level_);
    SEARCH_STATE* state = present.first;
    if (!state) {
      if (cost_level_++ >= cost_limit_) return nullptr;
      continue;
    }
    present.first = state->next_queued;
    // Otherwise the next append would link to a state that has already left the list.
    if (!present.first) present.last = nullptr;
    if (state->cost <= cost_level_) {
      --queued_;
      return state;
    }
    // At most 31 levels ahead, because 32 would lead back to this same list. At level 10 a cost of
    // 50 waits in the list for 41, and from there moves on to 50.
    SEARCH_STATE_LIST& later = bucket(std::min(state->cost, cost_level_ + bucket_count - 1));
    later.insert_after(later.last, *state);
  }
  return nullptr;
}

SEARCH_CONTEXT::SEARCH_CONTEXT(POLY_REGN& region, const CLUMP* end, const WILDCARDS& wildcards, bool top_choices)
    : region(region),
      end(end),
      wildcards(wildcards),
      top_choices(top_choices),
      wildcards_on(!wildcards.empty()),
      states_(std::exchange(spare_states, {})) {}

SEARCH_CONTEXT::~SEARCH_CONTEXT() { spare_states = std::move(states_); }

SEARCH_STATE& SEARCH_CONTEXT::keep(const SEARCH_STATE& state) {
  if (state.wildcard_steps == 0) clumps_reached_ = std::max(clumps_reached_, state.clumps_covered);
  if (states_made_ == states_.size()) states_.push_back(std::make_unique<SEARCH_STATE>());
  // Growing the vector moves only the pointers, so the states' addresses, which parents and the
  // queue hold, stay valid.
  return *states_[states_made_++] = state;
}

SEARCH_STATE successor(const SEARCH_STATE& parent, CLUMPGRP* group, CLASS_CH* choice, int step_cost,
                       const PFSM_HANDLE& handle) {
  SEARCH_STATE state;
  state.parent = &parent;
  state.position = group ? group->end : parent.position;
  state.cost = parent.cost + step_cost;
  state.depth = parent.depth + 1;
  state.clumps_covered = parent.clumps_covered + (group ? group->clump_count : 0);
  state.lone_hyphens = parent.lone_hyphens;
  state.group = group;
  state.choice = choice;
  state.handle = handle;
  state.type = handle.get_machine().get_type();
  state.wildcard_steps = parent.wildcard_steps;
  state.wildcard_budget = parent.wildcard_budget;
  return state;
}

}  // namespace zelk
