// The steps of the word search.
#pragma once

#include "engine/model/clump/candidate.h"
#include "engine/recognition/core/word_search/search_queue.h"
#include "host/base/threshold.h"

namespace zelk {

inline BOOL_THRESHOLD wordsearch_trace{"wordsearch_trace", false};  // writes to the log

// These queue the successors of a state and answer their number. The second is for a state with a pending wildcard.
int expand_search_state(SEARCH_CONTEXT& search, const SEARCH_STATE& state);
int expand_wildcard_state(SEARCH_CONTEXT& search, const SEARCH_STATE& state);

// Queues a waiting copy of the state for each wildcard step that may begin at the candidate.
void offer_wildcards(const SEARCH_CONTEXT& search, const SEARCH_STATE& state, STATE_INSERTER& inserter, CLUMPGRP& group,
                     int base_cost);

// Files the reading of a complete path in the list. False when the clumps cannot be cut to fit its wildcard step.
bool state_to_word(const SEARCH_STATE& last, WORD_CH_LIST& readings, int font, POLY_REGN& region);

// Of the leading log-probability choices, the word search takes these.
inline bool is_searched(const CLASS_CH& choice) {
  return !choice.flag(CLASS_CH_FLAGS::duplicate) && choice.classifier != CLASSIFIER_NAME::WILDCARD;
}

}  // namespace zelk
