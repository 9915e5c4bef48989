#include "engine/recognition/classify/answer_merge.h"

#include <algorithm>
#include <optional>

#include "engine/geometry/region/region.h"
#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/answer_correction.h"
#include "engine/run/global_info.h"
#include "host/language/alphabets.h"
#include "host/page/page.h"
#include "host/page/page_characters.h"

namespace zelk {
namespace {

// Neighbours of equal distance share a rank, unless the second is the first that misfits the sublines.
class Ranker {
 public:
  explicit Ranker(bool by_sublines) : by_sublines_(by_sublines) {}

  void rank(CLASS_CH& choice) {
    const bool misfits = choice.flag(CLASS_CH_FLAGS::bad_sublines);
    if (choice.distance != previous_distance_ || (by_sublines_ && misfits && !previous_misfits_)) ++rank_;
    choice.rank = rank_;
    previous_distance_ = choice.distance;
    previous_misfits_ = misfits;
  }

 private:
  bool by_sublines_;
  std::int16_t rank_ = -1;
  std::optional<int> previous_distance_;
  bool previous_misfits_ = true;
};

// Puts the classifier's earlier choices in the place of the answers that repeat them, and the others at the end.
void take_back_earlier_choices(CLASS_CH_LIST& answers, CLUMPGRP& group, CLASSIFIER_NAME classifier, bool rating) {
  if (!group.first_choice_of(classifier)) return;
  std::vector<CLASS_CH*> unmatched = answers.pointers();
  for (auto it = group.choices.begin(); it;) {
    CLASS_CH& earlier = *it++;
    if (earlier.classifier != classifier) continue;
    const auto rank_anew = [&](int distance, CLASS_CH* before) {
      earlier.distance = static_cast<std::int16_t>(distance);
      earlier.set_flag(CLASS_CH_FLAGS::duplicate, false);
      answers.at(before).insert(take_from_list(&earlier));
    };

    const auto match = std::ranges::find_if(
        unmatched, [&](const CLASS_CH* answer) { return answer->classifier == classifier && *answer == earlier; });
    if (match == unmatched.end()) {
      rank_anew(rating ? earlier.distance : reject_distance, nullptr);
      continue;
    }
    CLASS_CH* answer = *match;
    earlier.tag = answer->tag;
    if (earlier.distance != answer->distance) rank_anew(answer->distance, answer);
    unmatched.erase(match);
    answers.erase(answer);
  }
}

bool is_guest_on_page(char16_t letter) {
  return GlobalInfo::thePage && is_guest_letter(GlobalInfo::thePage->GetEnabledLanguages(), letter);
}

}  // namespace

void drop_filtered_answers(CLASS_CH_LIST& answers, const POLY_REGN& region) {
  if (region.character_filter == 0) return;
  // Only PCC tells the marks of foreign letters apart. To CSEL the "Ö" of Turkish italics is an "Õ", and their quarrel
  // made "III.Ö." of "M.Ö.".
  const auto is_allowed = [&](char16_t ch, CLASSIFIER_NAME classifier) {
    return ch == join_char || ch == reject_char ||
           ((ChrPageUIsEnabledInSet(GlobalInfo::thePage, ch) & region.character_filter) != 0 &&
            (classifier != CLASSIFIER_NAME::CSEL || !is_guest_on_page(ch)));
  };
  answers.erase_if([&](const CLASS_CH& answer) {
    return !std::ranges::all_of(answer.get_str(), [&](char16_t ch) { return is_allowed(ch, answer.classifier); });
  });
}

int merge_answers(CLASS_CH_LIST answers, CLUMPGRP& group, CLASSIFIER_NAME classifier, bool rating) {
  int count = answers.size();
  take_back_earlier_choices(answers, group, classifier, rating);

  Ranker own(ranks_by_sublines(classifier));
  Ranker foreign(false);  // a classifier may answer under another's name
  while (std::unique_ptr<CLASS_CH> choice = answers.pop_front()) {
    if (choice->flag(CLASS_CH_FLAGS::duplicate)) {
      --count;
      continue;
    }
    (choice->classifier == classifier ? own : foreign).rank(*choice);
    insert_choice_into_poset(std::move(choice), group.choices);
  }

  if (count > 0) return count;
  add_reject(group, classifier);
  return 1;
}

CLASS_CH* nearest_choice_of(CLUMPGRP& group, CLASSIFIER_NAME classifier) {
  CLASS_CH* nearest = nullptr;
  for (CLASS_CH& choice : group.choices) {
    if (choice.classifier == classifier && (!nearest || choice.distance < nearest->distance)) nearest = &choice;
  }
  return nearest;
}

void add_reject(CLUMPGRP& group, CLASSIFIER_NAME classifier) {
  insert_choice_into_poset(std::make_unique<CLASS_CH>(classifier, reject_distance, reject_char), group.choices);
}

}  // namespace zelk
