// For each class of a class index, the characters that it is easily confused with, each with a score.
// Offered to the host; the engine itself does not use it.
#pragma once

#include <deque>
#include <span>

#include "engine/model/choice/class_index.h"

namespace zelk {

class AMBIG_CH : public CLASSIND {
 public:
  AMBIG_CH() = default;
  // Copies one list for each class.
  AMBIG_CH(const CLASSIND& classes, std::span<const CLASS_CH_LIST> lists);

  // Drops the sets; the classes stay.
  void clear() { sets_.clear(); }

  // Null for a class without a set. An unknown string becomes such a class while the index has room.
  CLASS_CH_LIST* ch_to_ambigs(const CLASS_CH& choice);

  // False, with nothing written, when there are more than 32767 sets or more than 511 choices in one.
  [[nodiscard]] bool serialize(BIT_SERIAL& stream) const;
  // On failure there are no sets.
  [[nodiscard]] bool deserialize(BIT_SERIAL& stream);

 private:
  std::deque<CLASS_CH_LIST> sets_;
};

}  // namespace zelk
