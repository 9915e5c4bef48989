/*
 * Scores a candidate against the learnt prototypes and collects a short list of answers, sorted by
 * score. The centroid sample is scanned first, and the baseline sample then adds to its answers,
 * through the tree if there is one. Both ways of looking write ratings into the proposed choices
 * as they go and pass their finds through insert_answer, which keeps the order and the single
 * entry for a class. The ratings are reset at the start, because afterwards they can only be
 * lowered.
 */
#include "engine/recognition/classify/amm/search.h"

#include <algorithm>

#include "engine/recognition/classify/amm/memory.h"

namespace zelk {
namespace {

// After a score this good, only the classes that others proposed are still tried.
FLOAT_THRESHOLD amm_proposed_only_cut{"amm_proposed_only_cut", 0.5f};
FLOAT_THRESHOLD amm_narrow_factor{"amm_narrow_factor", 2.0f};  // 0 counts no answer as narrow

constexpr std::size_t max_answers = 5;
constexpr int worst_rating = 63;
constexpr float ratings_per_unit = 3;

void lower_rating(const CLASS_CH& label, int rating, std::int16_t CLASS_CH::*field, CLASS_CH_LIST& proposed) {
  for (CLASS_CH& choice : proposed) {
    if (choice.is_log_prob() || choice != label) continue;
    // The unrated mark of 125 needs its own test: a rejection is rated 126, which would otherwise
    // never replace it.
    if (choice.*field == mm_unrated || choice.*field > rating) choice.*field = static_cast<std::int16_t>(rating);
  }
}

void rate_proposed(const CLASS_CH& label, float score, CLASS_CH_LIST& proposed) {
  if (score != mm_no_match) lower_rating(label, mm_rating(score), &CLASS_CH::amm_rating, proposed);
}

MM_ANSWERS::iterator find_class(MM_ANSWERS& answers, const MM_ACHAR& record) {
  return std::ranges::find(answers, record.class_index,
                           [](const MM_ANSWER& answer) { return answer.record->class_index; });
}

// Drops the class's later entry, if it has one.
void insert_at(MM_ANSWERS& answers, MM_ANSWERS::iterator place, const MM_ANSWER& answer) {
  // An index, because inserting may invalidate the iterators.
  const auto index = place - answers.begin();
  answers.insert(place, answer);
  // An answer placed at the end of a full list is itself the one that drops out.
  if (answers.size() > max_answers) answers.pop_back();
  for (auto later = index + 1; later < std::ssize(answers); ++later) {
    if (answers[later].record->class_index == answer.record->class_index) answers.erase(answers.begin() + later);
  }
}

void insert_for_class(MM_ANSWERS& answers, const MM_ANSWER& answer) {
  // The place lies behind equal scores, so the earlier answer wins a tie. An entry of the same
  // class before that place is at least as good, and the new one is then ignored; a class not
  // found gives the end, which passes the test.
  const auto place = std::ranges::upper_bound(answers, answer.score, {}, &MM_ANSWER::score);
  if (find_class(answers, *answer.record) >= place) insert_at(answers, place, answer);
}

void insert_answer(MM_ANSWERS& answers, MM_PROTO& prototype, float score) {
  MM_ACHAR& record = *prototype.record;
  insert_for_class(answers, {score, &record, &prototype});
  // A ring prototype also answers for its look-alikes, with the same score, as far as they have a
  // record in this placement.
  if (prototype.state != ProtoState::ring) return;
  for (const char16_t ch : others_in_answer_ring(record.label.get_ch())) {
    if (MM_ACHAR* alike = amm_memory.record_for({&ch, 1}, record.placement)) {
      insert_for_class(answers, {score, alike, &prototype});
    }
  }
}

MM_ANSWERS flat_scan(Placement placement, const MM_SAMP& sample, CLASS_CH_LIST& proposed) {
  MM_ANSWERS answers;
  float running_bound = amm_bound();
  for (MM_ACHAR& record : amm_memory.records(placement)) {
    if (!record.may_match(sample)) continue;
    const bool is_proposed = mm_is_proposed(record.label, proposed);
    // Once an answer has lowered the bound, taking the margin off gives back the best score so
    // far. At 0.4, say, classes that nobody proposed are skipped, while proposed ones are still
    // matched with the full bound so that they get their rating.
    if (!is_proposed && running_bound - amm_bound_margin <= amm_proposed_only_cut) continue;
    const auto [prototype, score] = record.best_match(sample, is_proposed ? amm_bound() : running_bound);
    if (!prototype) continue;
    if (is_proposed) rate_proposed(record.label, score, proposed);
    insert_answer(answers, *prototype, score);
    running_bound = std::min(running_bound, score + amm_bound_margin);
  }
  return answers;
}

MM_ANSWERS descend(const MM_TREE& root, const MM_SAMP& sample, CLASS_CH_LIST& proposed) {
  MM_ANSWERS answers;
  for (MM_PROTO* prototype : root.within_reach(sample, amm_bound())) {
    const auto known = find_class(answers, *prototype->record);
    // Once a class has an answer, a further prototype of it has to score better to count.
    const float bound = known == answers.end() ? amm_bound() : known->score;
    const float score = prototype->match(sample, false, bound);
    rate_proposed(prototype->record->label, score, proposed);
    if (score < bound) insert_answer(answers, *prototype, score);
  }
  return answers;
}

void merge_answers(MM_ANSWERS& answers, const MM_ANSWERS& more) {
  for (const MM_ANSWER& answer : more) {
    const auto place =
        std::ranges::find_if(answers, [&](const MM_ANSWER& other) { return other.score >= answer.score; });
    // The place lies before equal scores here. A known entry at that place takes the lower score
    // without disturbing the order: with A at 1.0 and B at 2.0, a new B at 1.5 just changes B. An
    // entry further back is replaced through insert_at.
    if (const auto known = find_class(answers, *answer.record); known != answers.end() && known <= place) {
      known->score = std::min(known->score, answer.score);
    } else {
      insert_at(answers, place, answer);
    }
  }
}

}  // namespace

int mm_rating(float score, int per_area) {
  const float rating = score * ratings_per_unit * (1.0f / std::max(per_area, 1)) / amm_score_unit;
  // Fractions are cut off, so 63.6 is still 63, and rejection starts at 64.
  return rating >= worst_rating + 1 ? reject_distance : std::max(static_cast<int>(rating), 0);
}

MM_ANSWERS mm_search(const PlacedSamples& samples, CLASS_CH_LIST& proposed) {
  for (CLASS_CH& choice : proposed) {
    if (!choice.is_log_prob()) choice.amm_rating = mm_unrated;
  }
  MM_ANSWERS answers;
  if (samples.centroid) answers = flat_scan(Placement::centroid, *samples.centroid, proposed);
  if (!samples.baseline) return answers;
  // With no answer from the centroid sample, every baseline record is scanned instead of the tree.
  if (answers.empty()) return flat_scan(Placement::baseline, *samples.baseline, proposed);
  merge_answers(answers, amm_memory.tree ? descend(*amm_memory.tree, *samples.baseline, proposed)
                                         : flat_scan(Placement::baseline, *samples.baseline, proposed));
  return answers;
}

bool mm_answer_is_narrow(const MM_ANSWERS& answers) {
  return !answers.empty() && amm_narrow_factor > 0 &&
         is_one_of(answers.front().record->label.get_ch(), u"!(){}[]iIlt/\\");
}

bool mm_is_proposed(const CLASS_CH& label, const CLASS_CH_LIST& proposed) {
  return std::ranges::any_of(
      proposed, [&](const CLASS_CH& choice) { return choice.get_ch() == label.get_ch() && choice == label; });
}

void mm_rate_proposed_csa(const CLASS_CH& label, int rating, CLASS_CH_LIST& proposed) {
  // The rating is already a distance and is not converted by mm_rating.
  if (rating != mm_no_match) lower_rating(label, rating, &CLASS_CH::csel_rating, proposed);
}

}  // namespace zelk
