// Reads a word as letters between a few punctuation marks, by a beam search without a model of sequences.

#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/viterbi/path_states.h"
#include "engine/recognition/core/viterbi/top_choice_words.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// Looks for the best path of letters with a limited number of punctuation marks before and after
// them. The search is run with a limit of no marks, then one, then two on each side, and stops at
// the first limit that gives a reading. Each run puts an empty state on the first clump and moves
// from clump to clump, where the best states are extended by the candidates that start there. The
// counts of letters and marks in a state decide which kinds of character may follow. The best
// state on the last clump that has a letter is then traced back into a reading.
constexpr int beam_width = 20;
constexpr int max_marks_per_side = 2;

using CharacterTest = bool (*)(char16_t);

// Here a state's two keys are counts.
int letters(const VIT_STATE& state) { return state.first_key; }
// Positive before the first letter, negative after the last.
int marks(const VIT_STATE& state) { return static_cast<std::int16_t>(state.second_key); }

// The best of the states that are eligible; of equals the first.
template <class Test>
VIT_STATE* best_of(const Beam& beam, Test eligible) {
  // Relies on the beam being sorted best first, so the first match is also the best.
  const auto found = std::ranges::find_if(beam, [&](const VIT_STATE* state) { return eligible(*state); });
  return found == beam.end() ? nullptr : *found;
}

// One choice of one candidate, as the next step of the paths in a beam.
struct Extension {
  const Beam& beam;
  CLUMPGRP& group;
  CLASS_CH& choice;
  // The choice's log-probability, already scaled by the candidate's share of the word's ink.
  float value;

  // A negative mark count wraps around in the unsigned key, so -1 is stored as 65535, and marks()
  // casts it back to -1.
  VIT_STATE after(VIT_STATE& state, int letter_count, int mark_count) const {
    return VIT_STATE(static_cast<char16_t>(letter_count), static_cast<char16_t>(mark_count), 0, 0, &state, &choice,
                     &group, state.score + value);
  }

  // Only one state that ends in this kind of character is kept.
  void compete(const VIT_STATE& newcomer, CharacterTest is_same_kind) const {
    // Looks for a state on the same clump whose last character passes the same test. An equal
    // score goes to the newcomer.
    VIT_STATE_LIST& arrived = group.end->viterbi_states;
    const auto rival =
        std::ranges::find_if(arrived, [&](const VIT_STATE& state) { return is_same_kind(state.choice->get_ch()); });
    if (!rival) {
      arrived.emplace_back(newcomer);
    } else if (rival->score <= newcomer.score) {
      *rival = newcomer;
    }
  }

  // A path with trailing marks has a negative count and takes no more letters. The new state's
  // mark count starts again at zero, which frees the trailing side from what was used up in front.
  void as_letter(CharacterTest is_letter) const {
    VIT_STATE* best = best_of(beam, [](const VIT_STATE& state) { return marks(state) >= 0; });
    if (best) compete(after(*best, letters(*best) + 1, 0), is_letter);
  }

  void as_leading_mark(int max_marks) const {
    VIT_STATE* best =
        best_of(beam, [&](const VIT_STATE& state) { return !letters(state) && marks(state) < max_marks; });
    if (best) compete(after(*best, 0, marks(*best) + 1), ChrUIsPunct);
  }

  // For blanks and line-end hyphens inside the word. The counts are carried on unchanged, and all
  // eligible states are kept, without competing.
  void as_nothing() const {
    for (VIT_STATE* state : beam) {
      if (letters(*state) > 0 && marks(*state) >= 0)
        group.end->viterbi_states.emplace_back(after(*state, letters(*state), marks(*state)));
    }
  }

  // With a limit of 2, a path at -1 may still go to -2, but one at -2 is refused.
  void as_trailing_mark(int max_marks) const {
    for (VIT_STATE* state : beam) {
      if (letters(*state) > 0 && -marks(*state) < max_marks)
        group.end->viterbi_states.emplace_back(after(*state, letters(*state), marks(*state) - 1));
    }
  }
};

// Only the candidate's best letter and its best marks are tried.
void extend_by(CLUMPGRP& group, const Beam& beam, int max_marks, CharacterTest is_letter, double word_weight) {
  bool letter_done = false;
  bool leading_done = false;
  bool trailing_done = false;
  for (CLASS_CH& choice : scored_choices(group)) {
    if (!is_open_choice(choice)) continue;
    // Makes the path's score a mean weighted by ink, so that it does not depend on the number of
    // candidates. A candidate with 25 of 100 units and -400000 adds -100000.
    const double value = group.weight / word_weight * LANGPACK::class_seg_lp(choice, &group);
    const Extension extension{beam, group, choice, static_cast<float>(value)};
    const char16_t ch = choice.get_ch();
    const bool is_mark = ChrUIsPunct(ch);
    if (ch == no_space_char || ch == null_char || (ch == u'-' && is_line_end(group.end))) {
      extension.as_nothing();
    } else if (is_letter(ch) && !std::exchange(letter_done, true)) {
      extension.as_letter(is_letter);
    } else if (is_mark && !std::exchange(leading_done, true)) {
      extension.as_leading_mark(max_marks);
    }
    // Not part of the chain above, because the same mark may open the word on one path and close
    // it on another.
    if (is_mark && !std::exchange(trailing_done, true)) extension.as_trailing_mark(max_marks);
    if (letter_done && leading_done && trailing_done) break;
  }
}

std::unique_ptr<WORD_CH> letter_word_search(int max_marks, CLUMP* first, CLUMP* end, CharacterTest is_letter,
                                            double word_weight, WordSource source) {
  const ScopedStateLists state_lists(first, end);
  // The seed has no candidate, and that is where the trace back stops. It must be added after the
  // lists are cleared.
  first->viterbi_states.emplace_back(0, 0, 0, 0, nullptr, nullptr, nullptr, 0.0f);
  for (CLUMP& clump : ClumpRun(first, end)) {
    if (clump.viterbi_states.empty()) continue;
    const Beam beam = best_vit_states(clump.viterbi_states, beam_width);
    for (CLUMPGRP& group : clump.groups) {
      if (group.end) extend_by(group, beam, max_marks, is_letter, word_weight);
    }
  }
  // Paths of marks alone also reach the end, but are no words.
  const VIT_STATE* best = nullptr;
  for (const VIT_STATE& state : end->viterbi_states) {
    if (letters(state) > 0 && (!best || state.score > best->score)) best = &state;
  }
  return best ? vit_path_to_word(*best, source) : nullptr;
}

// The smallest limit with any reading wins, even if more marks would score better.
std::unique_ptr<WORD_CH> with_fewest_marks(CLUMP* first, CLUMP* end, CharacterTest is_letter, WordSource source) {
  if (first == end) return nullptr;
  const double word_weight = std::max(1, total_word_weight(first, end));
  for (int max_marks = 0; max_marks <= max_marks_per_side; ++max_marks) {
    if (auto reading = letter_word_search(max_marks, first, end, is_letter, word_weight, source)) return reading;
  }
  return nullptr;
}

}  // namespace

std::unique_ptr<WORD_CH> top_alpha_search(CLUMP* first, CLUMP* end) {
  return with_fewest_marks(first, end, ChrUIsAlpha, WordSource::TOPALPHA);
}

std::unique_ptr<WORD_CH> top_cap_search(CLUMP* first, CLUMP* end) {
  return with_fewest_marks(first, end, ChrUIsUpper, WordSource::ALLCAPS);
}

}  // namespace zelk
