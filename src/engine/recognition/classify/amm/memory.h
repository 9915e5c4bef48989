// All that AMM has learnt from the current document. There is one in the process, used by one thread at a time.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/model/choice/class_index.h"
#include "engine/recognition/classify/amm/class_record.h"
#include "engine/recognition/classify/amm/tree.h"
#include "host/base/threshold.h"

namespace zelk {

inline FLOAT_THRESHOLD amm_score_unit{"amm_score_unit", 0.25f, {0.01f, 100}};  // Three steps of a rating.
inline FLOAT_THRESHOLD amm_bound_factor{"amm_bound_factor", 5.0f};             // the worst match that is an answer
inline FLOAT_THRESHOLD amm_bound_margin{"amm_bound_margin", 0.3f};  // how much worse than the best an answer may be

// Only scores below this make answers.
inline float amm_bound() { return amm_score_unit * amm_bound_factor; }

class AmmMemory {
 public:
  void forget();
  // Drops the tree and the filters' links, so that prototypes can be deleted.
  void unlink_prototypes();

  // Those on the baseline are kept roughly in order of frequency.
  MM_ACHAR_LIST& records(Placement placement) { return records_[static_cast<int>(placement)]; }
  MM_ACHAR* find_record(std::u16string_view text, Placement placement) const;
  // Makes the record if there is none. Null when there is no room for another class.
  MM_ACHAR* record_for(std::u16string_view text, Placement placement);
  std::vector<MM_PROTO*> prototypes(Placement placement);

  // Adds a class that is new; -1 when there is no room for it.
  int class_of(std::u16string_view text);

  CLASSIND classes;

 private:
  static constexpr int max_classes = 512;
  static constexpr std::size_t placements = std::size(all_placements);

  std::array<MM_ACHAR_LIST, placements> records_;
  std::array<std::array<MM_ACHAR*, placements>, max_classes> class_table_{};

 public:
  // Over the prototypes on the baseline; null until it is built. It points to them, so it must be destroyed first.
  std::unique_ptr<MM_TREE> tree;
};

extern AmmMemory amm_memory;

}  // namespace zelk
