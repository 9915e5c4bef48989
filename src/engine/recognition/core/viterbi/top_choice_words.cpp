// Finds the best segmentation of a word in one pass, with a single choice standing for each candidate.

#include "engine/recognition/core/viterbi/top_choice_words.h"

#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/viterbi/path_states.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

// `value_of` a candidate is its log-probability, or nothing if it cannot be used.
template <class Value>
void find_best_endings(CLUMP* first, CLUMP* end, Value value_of) {
  // Dividing by the word's ink makes the path score a weighted mean, and the minimum of 1 avoids a
  // division by zero.
  const double word_weight = std::max(1, total_word_weight(first, end));
  first->best_ending = nullptr;
  first->path_score = 0;
  // The run includes the end clump. Scores only flow forward, so a candidate's start has been
  // settled before its end is looked at.
  for (CLUMP& clump : ClumpRun(first->next(), end->next())) {
    clump.best_ending = nullptr;
    for (CLUMPGRP& group : clump.ending_groups()) {
      // The first clump has no ending of its own, so it is let through by name. From any other
      // clump without an ending no path leads back to the start.
      const bool is_reachable = group.start == first || group.start->best_ending;
      const std::optional<double> value = is_reachable ? value_of(group) : std::nullopt;
      if (!value) continue;
      // From a path at -100000, a candidate with 20 of 100 units and a value of -500000 leads to
      // -200000.
      const auto score = static_cast<float>(group.start->path_score + group.weight * *value / word_weight);
      // The first usable candidate is taken whatever the clump's old score says, and on a tie the
      // earlier one stays.
      if (clump.best_ending && score <= clump.path_score) continue;
      clump.best_ending = &group;
      clump.path_score = score;
    }
  }
}

// Follows the best endings from the end back to the start, so the pairs come out last to first. A
// clump without an ending, or a candidate without a choice, means that there is no reading.
template <class Choose>
std::unique_ptr<WORD_CH> read_best_path(const CLUMP* first, const CLUMP* end, Choose choice_of) {
  std::vector<GRPNCH> pairs;
  for (const CLUMP* clump = end; clump != first; clump = clump->best_ending->start) {
    CLUMPGRP* group = clump->best_ending;
    CLASS_CH* choice = group ? choice_of(*group) : nullptr;
    if (!choice) return nullptr;
    // A space that lies within the word is read as no space if the candidate offers that.
    CLASS_CH* no_space = choice->get_ch() == u' ' ? choice_starting_with(*group, no_space_char) : nullptr;
    pairs.push_back({group, no_space ? no_space : choice});
  }
  return reading_from_last_to_first(pairs, WordSource::TOPCHOICE);
}

CLASS_CH* real_choice(CLUMPGRP& group, CLASSIFIER_NAME classifier = CLASSIFIER_NAME::UNKNOWN) {
  return LANGPACK::top_comb_ch_real(group.choices, classifier);
}

// A candidate without the flag has no adaptive match to go by, so its class value stands in. With
// the flag, a closer match gives a higher value, and a missing or too distant one gives unset_lp.
int adaptive_lp(const CLUMPGRP& group, int class_lp) {
  if (!group.flag(CLUMPGRP_FLAGS::amm_segmented)) return class_lp;
  const CLASS_CH* match = group.amm_choice;
  return match && match->distance <= worst_measured_distance ? -match->distance : unset_lp;
}

double mixed_value(CLUMPGRP& group, const POLY_REGN& region, CLASSIFIER_NAME classifier, MixWeights weights) {
  const CLASS_CH* choice = real_choice(group, classifier);
  const int class_lp = choice ? LANGPACK::log_prob(*choice) : unset_lp;
  // The penalty looks at the top choice of any kind, while the class value comes from the best
  // real one. A candidate can thus pay for a failure and still be read as a character.
  double value = failure_penalty(LANGPACK::top_comb_ch(group.choices, classifier));
  if (weights.segmentation > 0) value += double{weights.segmentation} * langpack.jbseg_lp(group, region);
  if (weights.classification > 0) value += double{weights.classification} * class_lp;
  if (weights.adaptive > 0) value += double{weights.adaptive} * adaptive_lp(group, class_lp);
  return value;
}

}  // namespace

std::unique_ptr<WORD_CH> top_choice_search(CLUMP* first, CLUMP* end) {
  if (first == end) return nullptr;
  // A line end inside the word must be crossed by a hyphen. The end of the word itself is exempt.
  const auto needs_hyphen = [&](const CLUMPGRP& group) { return group.end != end && is_line_end(group.end); };
  find_best_endings(first, end, [&](CLUMPGRP& group) -> std::optional<double> {
    // Without a hyphen among its choices such a candidate is unusable, and the path has to go
    // round it.
    const CLASS_CH* choice = needs_hyphen(group) ? choice_starting_with(group, u'-') : real_choice(group);
    if (!choice) return std::nullopt;
    return LANGPACK::class_seg_lp(*choice, &group) + failure_penalty(choice);
  });
  return read_best_path(first, end, [&](CLUMPGRP& group) {
    CLASS_CH* hyphen = needs_hyphen(group) ? choice_starting_with(group, u'-') : nullptr;
    CLASS_CH* real = real_choice(group);
    // A hyphen without a log-probability gives way to a real choice if there is one.
    return hyphen && (hyphen->is_log_prob() || !real) ? hyphen : real;
  });
}

std::unique_ptr<WORD_CH> top_mix_search(CLUMP* first, CLUMP* end, const POLY_REGN& region, CLASSIFIER_NAME classifier,
                                        MixWeights weights) {
  if (first == end) return nullptr;
  // Every candidate gets a value here, if only a poor one, so none is ruled out and line ends get
  // no special treatment.
  find_best_endings(first, end,
                    [&](CLUMPGRP& group) { return std::optional(mixed_value(group, region, classifier, weights)); });
  return read_best_path(first, end, [&](CLUMPGRP& group) {
    if (CLASS_CH* choice = real_choice(group, classifier)) return choice;
    // The last resort is the first choice, so a candidate on the path must have at least one.
    return group.top_choice ? group.top_choice : group.choices.front();
  });
}

}  // namespace zelk
