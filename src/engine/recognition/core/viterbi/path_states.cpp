// Selects and clears the states of the beam searches, and turns a path of them into a reading.

#include "engine/recognition/core/viterbi/path_states.h"

#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

// Ranks the states of a clump by total score, and follows the links from a path's last state back
// to its start to make a scored reading. The links are addresses of states on the clumps, so a
// reading must be made before the lists are cleared.
Beam best_vit_states(VIT_STATE_LIST& states, int limit) {
  Beam beam(limit);
  for (VIT_STATE& state : states) beam.offer(&state, state.score);
  return beam;
}

void ScopedStateLists::clear() const {
  for (CLUMP& clump : ClumpRun(first_, end_)) clump.viterbi_states.clear();
  // The run stops short of the end clump, which holds the finished paths.
  end_->viterbi_states.clear();
}

std::unique_ptr<WORD_CH> reading_from_last_to_first(std::vector<GRPNCH>& pairs, WordSource source) {
  // The pairs still run backwards here, so this cuts off the start of the word.
  if (std::ssize(pairs) > max_path_length) pairs.resize(max_path_length);
  std::ranges::reverse(pairs);
  auto reading = std::make_unique<WORD_CH>();
  if (!reading->setup(pairs)) return nullptr;
  reading->source = source;
  langpack.compute_confidence(*reading);
  return reading;
}

std::unique_ptr<WORD_CH> vit_path_to_word(const VIT_STATE& last, WordSource source) {
  static std::vector<GRPNCH> pairs;
  pairs.clear();
  for (const VIT_STATE* state = &last; state && state->group; state = state->previous)
    pairs.push_back({state->group, state->choice});
  return reading_from_last_to_first(pairs, source);
}

}  // namespace zelk
