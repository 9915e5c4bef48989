// Text repeats its letters: the prototypes that settled recent segments are tried before any search.
#pragma once

#include <vector>

#include "engine/recognition/csel/search/work.h"

namespace zelk::csel {

struct cs_context_struct;

class AnswerHistory {
 public:
  explicit AnswerHistory(std::size_t capacity) : capacity_(capacity) {}

  void clear() { entries_.clear(); }

  // Remembers the work's direct answer in place of the one unused longest.
  void cs_history_add(const cs_work_struct& work);

  // Both give a direct answer and return true when a remembered prototype covers the segment. The first looks only
  // at those of a like signature and a fitting aspect.
  bool cs_history_a_match(cs_work_struct& work, const cs_context_struct& context);
  bool cs_history_b_match(cs_work_struct& work);

 private:
  struct Entry {
    DirectAnswer answer;
    int signature = 0;

    bool cs_proto_within(const ShapeVector& shape) const;
  };

  bool use(std::vector<Entry>::iterator entry, cs_work_struct& work, AnswerSource source);

  std::size_t capacity_;
  std::vector<Entry> entries_;  // the most recently used first
};

}  // namespace zelk::csel
