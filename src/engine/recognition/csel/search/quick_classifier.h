// Remembers the last answer for each coarse signature, and repeats it for a segment of the same size and pattern.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/recognition/csel/answer.h"
#include "engine/recognition/csel/search/work.h"

namespace zelk::csel {

struct cs_context_struct;

QuickKey quick_key(const Zoning& features);

class QuickClassifier {
 public:
  void bquick_clear();

  // True when it has answered. Otherwise it may still leave the work a class to try first.
  bool bquick_entry(cs_work_struct& work, const cs_context_struct& context) const;

  void bquick_learn(const cs_work_struct& work, const AnswerList& answers, const cs_context_struct& context);

 private:
  static constexpr int signature_count = 4096;

  struct Entry {
    std::uint64_t dark = 0;
    std::uint64_t sure = 0;
    std::int8_t height = 0;  // so a segment of 128 pixels or more is never answered from here
    std::int8_t width = 0;
    ClassId shape_class = no_class;
    std::uint8_t rating = 0;
    bool is_single = false;  // the answer had no alternatives
    bool is_joined = false;
    bool in_conflict = false;  // two characters have had this signature

    bool is_valid() const { return shape_class != no_class; }
    bool matches(const cs_work_struct& work, int size_tolerance) const;
  };

  std::vector<Entry> entries_;
};

}  // namespace zelk::csel
