// The states of one word search and the queue that hands them out, cheapest first.
#pragma once

#include <array>
#include <limits>
#include <memory>
#include <vector>

#include "engine/recognition/core/word_search/short_string.h"
#include "engine/recognition/core/word_search/word_search.h"
#include "host/language/word_machine.h"

namespace zelk {

// The beginning of a path through the word.
struct SEARCH_STATE {
  SEARCH_STATE* next_queued = nullptr;
  const SEARCH_STATE* parent = nullptr;  // null for a root
  CLUMP* position = nullptr;             // the next clump to read
  int cost = 0;
  int depth = 0;
  int clumps_covered = 0;
  int lone_hyphens = 0;

  // The last step. A wildcard step has no choice, and the joint of a compound no candidate.
  CLUMPGRP* group = nullptr;
  CLASS_CH* choice = nullptr;
  PFSM_HANDLE handle;
  MachineType type = MachineType::letter;

  std::uint8_t wildcard_steps = 0;
  std::uint8_t wildcard_budget = 0;
  bool made_by_wildcard = false;
  SHORT_STRING generated;                  // stands for the candidates from `group`...
  CLUMPGRP* wildcard_end_group = nullptr;  // ...to this one

  // A wildcard step is only worked out when the search has come to its cost. Till then a copy of the state waits.
  CLUMPGRP* pending_group = nullptr;
  WildcardShape pending_shape;
};

// A ring of lists, one for each cost from the present level on.
class SearchQueue {
 public:
  // Null when none is left within the limit.
  SEARCH_STATE* pop();
  // After `ahead`, or else at the front. It moves to the list for its cost when its turn comes.
  void insert(SEARCH_STATE& state, SEARCH_STATE* ahead);
  // No state dearer than the last one will be handed out.
  void close_at_present_cost() { cost_limit_ = cost_level_; }

 private:
  static constexpr int bucket_count = 32;

  struct SEARCH_STATE_LIST {
    SEARCH_STATE* first = nullptr;
    SEARCH_STATE* last = nullptr;

    void insert_after(SEARCH_STATE* ahead, SEARCH_STATE& state);
  };

  SEARCH_STATE_LIST& bucket(int cost) { return buckets_[cost % bucket_count]; }

  std::array<SEARCH_STATE_LIST, bucket_count> buckets_;
  int queued_ = 0;
  int cost_level_ = 0;
  int cost_limit_ = std::numeric_limits<int>::max();
};

// One search. All its states live as long as it does, in memory that the next search uses again.
class SEARCH_CONTEXT {
 public:
  SEARCH_CONTEXT(POLY_REGN& region, const CLUMP* end, const WILDCARDS& wildcards, bool top_choices);
  SEARCH_CONTEXT(const SEARCH_CONTEXT&) = delete;
  SEARCH_CONTEXT& operator=(const SEARCH_CONTEXT&) = delete;
  ~SEARCH_CONTEXT();

  SEARCH_STATE& keep(const SEARCH_STATE& state);
  int states_made() const { return static_cast<int>(states_made_); }
  int clumps_reached() const { return clumps_reached_; }

  POLY_REGN& region;
  const CLUMP* const end;
  const WILDCARDS& wildcards;
  const bool top_choices;
  bool wildcards_on;  // until a word is found without them
  SearchQueue queue;

 private:
  std::vector<std::unique_ptr<SEARCH_STATE>> states_;
  std::size_t states_made_ = 0;
  int clumps_reached_ = 0;
};

// Queues new states in the order given, ahead of all older ones.
class STATE_INSERTER {
 public:
  explicit STATE_INSERTER(SEARCH_CONTEXT& search) : search_(search) {}

  void insert(const SEARCH_STATE& state) {
    SEARCH_STATE& kept = search_.keep(state);
    search_.queue.insert(kept, last_);
    last_ = &kept;
    ++count_;
  }
  int count() const { return count_; }

 private:
  SEARCH_CONTEXT& search_;
  SEARCH_STATE* last_ = nullptr;
  int count_ = 0;
};

// The state after one more step. Without a candidate it stays where it is.
SEARCH_STATE successor(const SEARCH_STATE& parent, CLUMPGRP* group, CLASS_CH* choice, int step_cost,
                       const PFSM_HANDLE& handle);

}  // namespace zelk
