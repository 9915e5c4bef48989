// The trained estimate that a cut separates two characters, given what the clump was read as. It is stored in the
// language pack's model.
#pragma once

#include <array>

#include "engine/model/choice/class_index.h"
#include "engine/recognition/langpack/probability_tree.h"
#include "host/base/threshold.h"

namespace zelk {

// From these levels on the vector chopper asks for the trained estimates, and lets them replace the points' values.
inline constexpr int chop_tree_scores_level = 2;
inline constexpr int chop_tree_values_level = 3;
// What the trained estimates may decide.
inline INT_THRESHOLD chop_tree_value_level{"chop_tree_value_level", chop_tree_scores_level};

// Of the key that CHOP_DETAIL::compute_kcon makes.
inline constexpr std::array chop_dims{5, 5, 3, 3, 5, 4, 2, 2, 2, 2, 2, 2, 2};

class VCHOP_VALUE {
 public:
  bool is_trained() const { return trained_; }
  void clear();

  void serialize(BIT_SERIAL& stream) const;
  // On failure it is empty and untrained.
  [[nodiscard]] bool deserialize(BIT_SERIAL& stream);

  // The tree has a table for each class, and the feature code of a cut as its key.
  CLASSIND& classes() { return classes_; }
  TREE_PROB& set_chop_tree() { return tree_; }
  int log_prob(int class_index, int kcon) const { return tree_.ch_to_lp(class_index, kcon); }

 private:
  CLASSIND classes_;
  bool trained_ = false;
  TREE_PROB tree_;
};

extern VCHOP_VALUE chop_valuer;

}  // namespace zelk
