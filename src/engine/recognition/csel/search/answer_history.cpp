/*
 * Reuses recent answers for segments that fall within the radius of an earlier match. Entries are
 * kept with the latest used first, so the search meets those first and the one dropped when full
 * is the least recently used.
 */
#include "engine/recognition/csel/search/answer_history.h"

#include <algorithm>

#include "engine/recognition/csel/search/context.h"

namespace zelk::csel {

// A margin of zero still counts as within.
bool AnswerHistory::Entry::cs_proto_within(const ShapeVector& shape) const {
  return cs_proto_margin(answer.match.radius, answer.match.prototype, shape) <= 0;
}

void AnswerHistory::cs_history_add(const cs_work_struct& work) {
  if (entries_.size() == capacity_) entries_.pop_back();
  entries_.insert(entries_.begin(), {*work.direct, work.key.signature});
}

bool AnswerHistory::use(std::vector<Entry>::iterator entry, cs_work_struct& work, AnswerSource source) {
  if (entry == entries_.end()) return false;
  // Must come before the rotation, after which `entry` may refer to another answer.
  work.answer_directly(entry->answer.code, source);
  std::rotate(entries_.begin(), entry, entry + 1);
  return true;
}

bool AnswerHistory::cs_history_a_match(cs_work_struct& work, const cs_context_struct& context) {
  const auto matches = [&](const Entry& entry) {
    const int differences = entry.signature ^ work.key.signature;
    // Clearing the lowest set bit leaves zero if the signatures differ in one bit or none.
    const bool at_most_one = (differences & (differences - 1)) == 0;
    return at_most_one && context.admits_aspect(entry.answer.code, work.aspect) &&
           entry.cs_proto_within(work.probe.shape);
  };
  return use(std::ranges::find_if(entries_, matches), work, AnswerSource::recent_answers);
}

// Checks the shape alone, without signature or aspect.
bool AnswerHistory::cs_history_b_match(cs_work_struct& work) {
  const auto matches = [&](const Entry& entry) { return entry.cs_proto_within(work.probe.shape); };
  return use(std::ranges::find_if(entries_, matches), work, AnswerSource::recent_alternates);
}

}  // namespace zelk::csel
