// The Viterbi search. States are chosen for extension by their score, but compete by their score per character.

#include "engine/recognition/core/viterbi/beam_search.h"

#include <deque>

#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/viterbi/path_states.h"
#include "engine/recognition/langpack/class_model.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/base/threshold.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Weighs each step by its share of the word's ink, instead of counting characters.
INT_THRESHOLD viterbi_size_weighting{"viterbi_size_weighting", 0};

// Stands in for the model's score of a whole choice as soon as a reject_char turns up in its text.
// It is still multiplied by the sequence weight.
constexpr int reject_sequence_lp = -524288;
// Added to the class term of a step that leaves a line end when the path's last character is no
// hyphen. It makes such paths rank far lower but does not remove them from the search.
constexpr int unhyphenated_line_end_lp = -3000000;

// A state that may yet be made. Whole arrays of these are left uninitialised.
struct Step {
  char16_t first_key;
  char16_t second_key;
  int count;
  int pending_weight;
  float score;
  VIT_STATE* previous;

  // Scores are sums of log-probabilities, so longer paths would lose on the raw sum: -600000 over
  // 3 characters gives -200000 and beats -500000 over 2, which gives -250000. A count of zero, as
  // after a leading blank, leaves the score undivided.
  float normalised_score() const { return count > 0 ? score / static_cast<float>(count) : score; }
};

// The last three characters of a path, which begins with a space.
struct Window {
  Trigram characters;
  int length;

  // A second key of zero means that the path has only its opening space so far, so the next
  // character goes into the second place.
  Window(char16_t first, char16_t second) : characters{first, second, 0}, length(second ? 2 : 1) {}

  bool is_full() const { return length == std::ssize(characters); }
  // The third character fills the window, and from then on each push drops the oldest one.
  void push(char16_t ch) {
    if (is_full()) {
      characters = {characters[1], characters[2], ch};
    } else {
      characters[length++] = ch;
    }
  }
  // The keys are the last two characters. A full window {' ', 'a', 'b'} gives 'a' and 'b'. One
  // that holds only {' ', 'a'} gives the space and 'a', and one with the space alone gives zero as
  // its second key.
  char16_t first_key() const { return characters[is_full()]; }
  char16_t second_key() const { return characters[is_full() + 1]; }
};

// A path that is to be extended, with what the character model says of its next character.
struct OpenPath {
  VIT_STATE* state;
  // Filled only for a path with two characters, as the model needs both to say anything of a
  // third.
  ClassModel::Continuation next;

  bool has_two_characters() const { return state->second_key != 0; }
};

bool is_character(char16_t ch) { return ch != null_char && ch != no_space_char && ch != reject_char; }

// The ink that the character model has not been weighted with yet.
int unscored_weight(const VIT_STATE& last) {
  // Steps back over blanks to the last choice that is not one, and adds its ink to what the state
  // carries as pending. With 5 pending and a last character of weight 10 the answer is 15. If the
  // path holds nothing but blanks, the pending ink is all there is.
  const VIT_STATE* state = &last;
  while (state && state->choice->get_ch() == null_char) state = state->previous;
  return last.pending_weight + (state ? state->group->weight : 0);
}

// Turns choices into steps for one word. The weights, the alphabet and the mode of weighing are
// fixed when it is built, so all the steps that compete in a search are scored on the same terms.
// The word's weight is at least 1 because the scores are divided by it.
class StepScorer {
 public:
  StepScorer(LANGUAGES language, ViterbiWeights weights, CLUMP* first, CLUMP* end)
      : language_(language),
        alphabet_(weights.letter > 0 ? ViterbiAlphabet::letters : ViterbiAlphabet::shapes),
        sequence_weight_(weights.letter > 0 ? weights.letter : weights.shape),
        class_weight_(weights.classification),
        by_size_(viterbi_size_weighting != 0),
        word_weight_(by_size_ ? static_cast<float>(std::max(1, total_word_weight(first, end))) : 1) {}

  // The penalty for failure characters is added after the weighting, so it counts in full even
  // when the classification weight is zero.
  float class_term(const CLUMPGRP& group, const CLASS_CH& choice) const {
    const float lp = class_weight_ > 0 ? static_cast<float>(LANGPACK::class_seg_lp(choice, &group)) * class_weight_ : 0;
    return lp + static_cast<float>(failure_penalty(&choice));
  }

  // The window starts with the space alone, so a single character is not yet scored by the model:
  // that takes three. A ligature such as "fi" fills the window at once and has its one trigram
  // scored. A blank adds no character, so its ink is kept as pending.
  Step first_step(const CLUMPGRP& group, const CLASS_CH& choice) const {
    Window window(u' ', 0);
    const float sequence = sequence_term(window, choice.get_str());
    const bool adds_character = window.length > 1;
    return {.first_key = window.first_key(),
            .second_key = window.second_key(),
            .count = by_size_ || (adds_character && !group.is_space()),
            .pending_weight = adds_character ? 0 : group.weight,
            .score = weighted(class_term(group, choice), group.weight, sequence, group.weight),
            .previous = nullptr};
  }

  // Asks the model once for each state, so that all candidates and choices that extend it share
  // the answer.
  OpenPath open_path(VIT_STATE& state) const {
    OpenPath path{&state, {}};
    if (path.has_two_characters()) path.next = vt_after(state.first_key, state.second_key, alphabet_);
    return path;
  }

  // Whether `character_step` can stand in for `next_step`, which it does most of the time and far faster.
  bool reads_one_character(const CLASS_CH& choice) const {
    return !by_size_ && choice.length() == 1 && is_character(choice.get_ch());
  }
  // Gives the score that next_step would, without moving a window. The path must have two
  // characters, since only then is its continuation filled in. The keys shift by one, and a space
  // is not counted as a character.
  Step character_step(const OpenPath& path, const CLUMPGRP& group, char16_t ch, const VITCHMAP& classes,
                      float class_lp) const {
    return {.first_key = path.state->second_key,
            .second_key = ch,
            .count = path.state->steps + !group.is_space(),
            .pending_weight = 0,
            .score = path.state->score + (class_lp + sequence_weight_ * static_cast<float>(path.next.score(classes))),
            .previous = path.state};
  }

  // Takes what character_step cannot: blanks, rejects, choices of several characters, paths with
  // only a space, and weighing by size. A blank never fills the window, so it leaves both keys and
  // the count as they were.
  Step next_step(VIT_STATE& previous, const CLUMPGRP& group, const CLASS_CH& choice, float class_lp) const {
    Window window(previous.first_key, previous.second_key);
    const float sequence = sequence_term(window, choice.get_str());
    const bool is_blank = choice.get_ch() == null_char;
    const int count = previous.steps + (!by_size_ && window.is_full() && !group.is_space());
    // The sequence term is weighed by the ink before this candidate. The candidate's own ink waits
    // for the next character, or for end_step.
    const int sequence_size = by_size_ && !is_blank ? unscored_weight(previous) : 0;
    const int carried_weight = count <= 2 ? previous.pending_weight : 0;
    return {.first_key = window.first_key(),
            .second_key = window.second_key(),
            .count = count,
            .pending_weight = is_blank ? previous.pending_weight + group.weight : carried_weight,
            .score = previous.score + weighted(class_lp, group.weight, sequence, sequence_size),
            .previous = &previous};
  }

  // The space after the word.
  Step end_step(VIT_STATE& last) const {
    // Scores the closing space, which becomes no state: the reading is built from `previous`. The
    // language is handed to the model only when the path has a single step.
    Window window(last.first_key, last.second_key);
    const float sequence = sequence_term(window, u" ", last.previous ? std::nullopt : std::optional(language_));
    return {.first_key = window.first_key(),
            .second_key = window.second_key(),
            .count = last.steps + by_size_,
            .pending_weight = 0,
            .score = last.score + weighted(0, 0, sequence, by_size_ ? unscored_weight(last) : 0),
            .previous = &last};
  }

 private:
  // The mean over the characters, which it moves the window over.
  float sequence_term(Window& window, std::u16string_view text, std::optional<LANGUAGES> language = {}) const {
    // Takes a window of two characters before the text. With "to" in it, the text "rn" scores
    // "tor" and "orn", and if these give -300 and -500 the mean is -400. A blank ends the sum at
    // zero and leaves the window alone, and a reject gives its fixed value.
    int sum = 0;
    for (const char16_t ch : text) {
      if (ch == null_char || ch == no_space_char) return 0;
      if (ch == reject_char) return sequence_weight_ * reject_sequence_lp;
      window.push(ch);
      if (window.is_full()) sum += vt_score(window.characters, language, alphabet_);
    }
    return sequence_weight_ * static_cast<float>(text.size() > 1 ? sum / static_cast<int>(text.size()) : sum);
  }

  // By size, each term counts by its own share of the ink. A class term of -200000 on 30 units and
  // a sequence term of -400000 on 20, in a word of 100, give -140000.
  float weighted(float class_lp, int class_size, float sequence_lp, int sequence_size) const {
    if (!by_size_) return class_lp + sequence_lp;
    return (class_lp * static_cast<float>(class_size) + sequence_lp * static_cast<float>(sequence_size)) / word_weight_;
  }

  LANGUAGES language_;
  ViterbiAlphabet alphabet_;
  float sequence_weight_;
  float class_weight_;
  bool by_size_;
  float word_weight_;
};

// The state keeps the addresses of its candidate, its choice and the state before it, so all three
// must stay in place until the reading has been built.
VIT_STATE state_after(const Step& step, CLUMPGRP& group, CLASS_CH& choice) {
  return {step.first_key, step.second_key, step.count, step.pending_weight, step.previous, &choice, &group, step.score};
}

// Visits the candidates that start at the clump. On a space that is not definite the choice of a
// space is passed over, so the word can only run through it by another choice.
template <class Visit>
void for_each_reading_at(CLUMP& clump, Visit visit) {
  const bool space_is_doubtful = clump.is_space() && clump.space() != CLUMP_SPACE::definite;
  for (CLUMPGRP& group : clump.groups) {
    if (!group.end) continue;
    for (CLASS_CH& choice : scored_choices(group)) {
      if (is_open_choice(choice) && !(space_is_doubtful && choice.get_ch() == u' ')) visit(group, choice);
    }
  }
}

// The beam is picked by total score. Then each choice of each candidate keeps its own best steps,
// so a strong choice cannot crowd out the others before the next clump's beam is picked. The
// clump's own list must be complete by now, which holds because the clumps are taken in order.
void extend_states(CLUMP& clump, const StepScorer& scorer, int beam_width, int kept_per_choice) {
  const Beam beam = best_vit_states(clump.viterbi_states, beam_width);
  if (beam.empty()) return;
  // Kept between calls to reuse its memory. It must be cleared first, as it still points at the
  // states of the clump before.
  static std::vector<OpenPath> paths;
  paths.clear();
  for (VIT_STATE* state : beam) paths.push_back(scorer.open_path(*state));

  const bool ends_line = is_line_end(&clump);
  for_each_reading_at(clump, [&](CLUMPGRP& group, CLASS_CH& choice) {
    const float class_lp = scorer.class_term(group, choice);
    const bool is_one_character = scorer.reads_one_character(choice);
    const VITCHMAP classes = viterbi_mapping(choice.get_ch());
    Shortlist<Step> steps(kept_per_choice);
    for (const OpenPath& path : paths) {
      const bool lacks_hyphen = ends_line && path.state->second_key != u'-';
      const float lp = class_lp + (lacks_hyphen ? unhyphenated_line_end_lp : 0.0f);
      const Step step = is_one_character && path.has_two_characters()
                            ? scorer.character_step(path, group, choice.get_ch(), classes, lp)
                            : scorer.next_step(*path.state, group, choice, lp);
      steps.offer(step, step.normalised_score());
    }
    // Only the survivors become states, on the clump where the candidate ends, and they are
    // extended when the search gets there.
    for (const Step& step : steps) group.end->viterbi_states.emplace_back(state_after(step, group, choice));
  });
}

// Paths that give no reading, or one that is already in the list, use up neither a rank nor a
// place in `wanted`. If the second of three endings repeats the first, the third gets rank 2.
int append_readings(const Shortlist<Step>& endings, int wanted, WORD_CH_LIST& readings) {
  int added = 0;
  for (const Step& ending : endings) {
    if (added == wanted) break;
    std::unique_ptr<WORD_CH> reading = vit_path_to_word(*ending.previous, WordSource::VITERBI);
    if (!reading || std::find(readings.begin(), readings.end(), *reading)) continue;
    reading->rank = ++added;
    readings.push_back(std::move(reading));
  }
  return added;
}

}  // namespace

int viterbi_search(LANGUAGES language, ViterbiWeights weights, CLUMP* first, CLUMP* end, int wanted, int beam,
                   WORD_CH_LIST& readings) {
  // Clears the lists on every way out, so the readings have to be built before this goes out of
  // scope.
  const ScopedStateLists state_lists(first, end);
  if (first == end) return 0;
  const StepScorer scorer(language, weights, first, end);
  // The shortlists hold at most 100, so from 50 wanted readings on this margin shrinks.
  const int kept_steps = 2 * wanted;  // some paths spell the same

  // The first clump has no states to extend, so its choices start the paths. There is no beam yet,
  // and all of them are kept.
  for_each_reading_at(*first, [&](CLUMPGRP& group, CLASS_CH& choice) {
    group.end->viterbi_states.emplace_back(state_after(scorer.first_step(group, choice), group, choice));
  });
  for (CLUMP& clump : ClumpRun(first->next(), end)) extend_states(clump, scorer, beam, kept_steps);

  Shortlist<Step> endings(kept_steps);
  for (VIT_STATE* state : best_vit_states(end->viterbi_states, beam)) {
    const Step step = scorer.end_step(*state);
    endings.offer(step, step.normalised_score());
  }
  return append_readings(endings, wanted, readings);
}

// Scores the given pairs one after another with the search's own scorer. The result is the total,
// not the score per character, and an empty reading gives 0.
int value_viterbi_word(const WORD_CH& reading, LANGUAGES language, ViterbiWeights weights, CLUMP* first, CLUMP* end,
                       bool trace) {
  const StepScorer scorer(language, weights, first, end);
  // States point at the ones before them, and a deque does not move its elements when it grows at
  // the end. A vector would leave those pointers dangling.
  std::deque<VIT_STATE> path;
  for (const auto& [group, choice] : reading.pairs()) {
    Step step = path.empty() ? scorer.first_step(*group, *choice)
                             : scorer.next_step(path.back(), *group, *choice, scorer.class_term(*group, *choice));
    if (step.first_key != u' ' && choice->get_ch() != null_char) step.pending_weight = 0;
    if (trace) log_message(LogLevel::trace, "%s: %g", choice->debug_short().c_str(), step.score);
    path.push_back(state_after(step, *group, *choice));
  }
  return path.empty() ? 0 : static_cast<int>(scorer.end_step(path.back()).score);
}

}  // namespace zelk
