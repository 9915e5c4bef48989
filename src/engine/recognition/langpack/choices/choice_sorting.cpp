// Finds particular choices of a candidate, and orders choices and candidates by their scores.

#include <algorithm>
#include <utility>

#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/choices/choice_zones.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

template <class Predicate>
CLASS_CH* first_or_head(CLASS_CH_LIST& list, Predicate wanted) {
  const auto found = std::ranges::find_if(list, wanted);
  return found ? found.get() : list.front();
}

bool is_other_than(const CLASS_CH& choice, const CLASS_CH* key) { return !key || choice != *key; }

// The answers that have the rating change places among themselves.
void sort_by_rating(CLASS_CH_LIST& list, std::int16_t CLASS_CH::*rating, const CLASS_CH* key) {
  const auto is_rated = [&](const CLASS_CH* choice) {
    return !choice->is_log_prob() && choice->classifier != CLASSIFIER_NAME::GROUNDTRUTH &&
           choice->*rating != unset_score;
  };
  const std::vector<CLASS_CH*> all = list.pointers();
  std::vector<CLASS_CH*> rated;
  std::ranges::copy_if(all, std::back_inserter(rated), is_rated);
  std::ranges::stable_sort(
      rated, {}, [&](const CLASS_CH* choice) { return std::pair(choice->*rating, is_other_than(*choice, key)); });

  auto next_rated = rated.begin();
  for (CLASS_CH* choice : all) list.push_back(take_from_list(is_rated(choice) ? *next_rated++ : choice));
}

}  // namespace

CLASS_CH* LANGPACK::top_comb_ch(CLASS_CH_LIST& list, CLASSIFIER_NAME classifier) {
  if (classifier == CLASSIFIER_NAME::UNKNOWN) return list.front();
  return first_or_head(list, [&](const CLASS_CH& choice) { return choice.classifier == classifier; });
}

CLASS_CH* LANGPACK::top_comb_ch_real(CLASS_CH_LIST& list, CLASSIFIER_NAME classifier) {
  return first_or_head(list, [&](const CLASS_CH& choice) {
    return (classifier == CLASSIFIER_NAME::UNKNOWN || choice.classifier == classifier) &&
           !is_failure_char(choice.get_ch());
  });
}

const CLASS_CH& LANGPACK::find_key_ch(const CLASS_CH& choice, const CLASS_CH_LIST& list) {
  for (const CLASS_CH& answer : answers_in(list)) {
    if (answer == choice) return answer;
  }
  return choice;
}

void LANGPACK::sort_by_logprob(CLASS_CH_LIST& list, const CLASS_CH* key) {
  list.sort_by([&](const CLASS_CH& choice) { return std::pair(-log_prob(choice), is_other_than(choice, key)); });
}

void LANGPACK::sort_by_cselconf(CLASS_CH_LIST& list, const CLASS_CH* key) {
  sort_by_rating(list, &CLASS_CH::csel_rating, key);
}

void LANGPACK::sort_by_ammconf(CLASS_CH_LIST& list, const CLASS_CH* key) {
  sort_by_rating(list, &CLASS_CH::amm_rating, key);
}

void LANGPACK::sort_groups_by_prob(CLUMPGRP_LIST& groups) {
  groups.sort_by([](const CLUMPGRP& group) {
    return group.choices.empty() ? -unset_lp : -class_seg_lp(*group.choices.front(), &group);
  });
}

void LANGPACK::sort_groups_by_prob(WORDGRP& word) {
  for (CLUMP& clump : word.clumps()) sort_groups_by_prob(clump.groups);
}

}  // namespace zelk
