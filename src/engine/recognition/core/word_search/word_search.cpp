// The best-first search over a word's candidates and choices, led by two word machines at once.

#include "engine/recognition/core/word_search/word_search.h"

#include <string>

#include "engine/recognition/core/word_search/search_steps.h"
#include "host/base/threshold.h"
#include "host/language/utf8.h"
#include "host/services/log.h"

namespace zelk {
namespace {

INT_THRESHOLD clump_limit{"wordsearch_clump_limit", 50};            // a longer word is not searched
INT_THRESHOLD max_words{"wordsearch_max_words", 8};                 // readings to be found
INT_THRESHOLD enough_words{"wordsearch_enough_words", 2};           // beyond these, only words of no higher cost
INT_THRESHOLD max_states{"wordsearch_max_states", 1024};            // after which the search only finishes what it has
INT_THRESHOLD max_lone_hyphens{"wordsearch_max_lone_hyphens", 10};  // in one word
INT_THRESHOLD root_cost{"wordsearch_root_cost", 0, {0, 100}};       // of beginning a word
INT_THRESHOLD number_root_cost{"wordsearch_number_root_cost", 2, {0, 100}};  // against dictionary words

// Each state holds only its own piece of the text, so the walk from the last state to the root
// puts each piece in front.
void trace(const SEARCH_STATE& last) {
  std::u16string text;
  for (const SEARCH_STATE* state = &last; state; state = state->parent)
    text.insert(0, state->choice ? state->choice->get_str() : state->generated.to_wide());
  const auto [candidates, characters] = last.pending_shape;
  const std::string waiting = last.pending_group ? formatted("deferred %d:%d ", candidates, characters) : "";
  log_message(LogLevel::trace, "%s|%s| @ %d", waiting.c_str(), to_utf8(text).c_str(), last.cost);
}

SEARCH_STATE root_state(CLUMP* first, const PFSM_HANDLE& machine, int cost, bool may_use_wildcard = false) {
  SEARCH_STATE root;
  root.position = first;
  root.cost = cost;
  root.handle = machine;
  root.type = machine.get_machine().get_type();
  root.wildcard_budget = may_use_wildcard;
  return root;
}

void queue_roots(SEARCH_CONTEXT& search, CLUMP* first, const PFSM_FACTORY& factory, bool letter_strings) {
  STATE_INSERTER inserter(search);
  // Only the dictionary root gets a wildcard budget; letter strings begin without one.
  inserter.insert(letter_strings ? root_state(first, factory.get_alpha_machine(), root_cost)
                                 : root_state(first, factory.get_dict_machine(), root_cost, true));
  // By default a number starts at 2 beside a dictionary word at 0, so its later steps must be
  // cheaper by more than 2 to come out first. Beside letter strings it starts level.
  inserter.insert(root_state(first, factory.get_number_machine(), letter_strings ? root_cost : number_root_cost));
}

bool passes_through(const SEARCH_STATE& last, MachineType type) {
  // The last state itself is tested, but the root is not: its type only tells which machine the
  // path began in.
  for (const SEARCH_STATE* state = &last; state->parent; state = state->parent) {
    if (state->type == type) return true;
  }
  return false;
}

// Also gives the state its final type.
bool is_complete(const SEARCH_CONTEXT& search, SEARCH_STATE& state) {
  if (state.position != search.end || !state.handle.at_end()) return false;
  // Wildcard steps must be fewer than half the depth: one in three passes, as 2 < 3, but one in
  // two fails, as 2 >= 2. Depth 0 fails too.
  if ((state.wildcard_steps > 0 && !search.wildcards_on) || 2 * state.wildcard_steps >= state.depth) return false;
  // This has to precede the test below, whose walk begins at this state and so counts the
  // completion type.
  state.type = state.handle.get_machine().completion_type();
  return !(passes_through(state, MachineType::unit_prefix) && passes_through(state, MachineType::unit_suffix));
}

// The next complete state, or null.
const SEARCH_STATE* next_search_state(SEARCH_CONTEXT& search) {
  while (SEARCH_STATE* state = search.queue.pop()) {
    // Deferred wildcard steps may still be queued when wildcards are switched off.
    if (state->pending_group && !search.wildcards_on) continue;
    if (wordsearch_trace) trace(*state);
    if (is_complete(search, *state)) return state;
    // Past either limit a state can still complete, but it gets no successors. The loop goes on
    // until the queue runs dry.
    if (search.states_made() < max_states && state->lone_hyphens < max_lone_hyphens)
      expand_search_state(search, *state);
  }
  return nullptr;
}

// The first word that needs no wildcard displaces all that do.
std::vector<const SEARCH_STATE*> complete_states(SEARCH_CONTEXT& search) {
  std::vector<const SEARCH_STATE*> found;
  while (std::ssize(found) < max_words) {
    // With wildcards on the queue stays open, so that a dearer word without one can still turn up.
    if (std::ssize(found) >= enough_words && !search.wildcards_on) search.queue.close_at_present_cost();
    const SEARCH_STATE* state = next_search_state(search);
    if (!state) break;
    // After three wildcard words, say, the list is emptied and this word becomes its first. A word
    // that would come only after `max_words` wildcard words is not reached.
    if (search.wildcards_on && state->wildcard_steps == 0) {
      search.wildcards_on = false;
      found.clear();
    }
    found.push_back(state);
  }
  return found;
}

}  // namespace

WORD_SEARCH_RESULT word_search(CLUMP* first, CLUMP* end, int font, const char* wildcards, WordSearchMode mode,
                               POLY_REGN& region, const PFSM_FACTORY& factory, WORD_CH_LIST& readings) {
  return word_search_2(first, end, font, WILDCARDS(wildcards ? wildcards : ""), mode, region, factory, readings);
}

WORD_SEARCH_RESULT word_search_2(CLUMP* first, CLUMP* end, int font, const WILDCARDS& wildcards, WordSearchMode mode,
                                 POLY_REGN& region, const PFSM_FACTORY& factory, WORD_CH_LIST& readings) {
  // The limit itself is refused, so by default 49 clumps are the most searched. Both counts are
  // then zero and `readings` is left as it was.
  if (ClumpRun(first, end).count() >= clump_limit) return {};
  SEARCH_CONTEXT search(region, end, wildcards, mode.top_choices);
  queue_roots(search, first, factory, mode.letter_strings);
  const std::vector<const SEARCH_STATE*> found = complete_states(search);
  // The pointers lead to states handed out by `search`, so the words are built while it still
  // exists.
  for (const SEARCH_STATE* state : found) state_to_word(*state, readings, font, region);
  return {static_cast<int>(found.size()), search.clumps_reached()};
}

}  // namespace zelk
