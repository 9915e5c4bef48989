// Stores the trained estimates of cuts, and scores chop points by them.

#include "engine/recognition/langpack/chop_valuer.h"

#include <algorithm>

#include "engine/geometry/outline/chop_point.h"

namespace zelk {

VCHOP_VALUE chop_valuer;

namespace {

// Turn a log-probability into a value; the offset is that of one chance in 500.
INT_THRESHOLD chop_score_offset{"chop_score_offset", -221097};
INT_THRESHOLD chop_score_divisor{"chop_score_divisor", 500, {1, 100000}};

}  // namespace

void VCHOP_VALUE::clear() {
  tree_.clear();
  classes_.clear();
  trained_ = false;
}

void VCHOP_VALUE::serialize(BIT_SERIAL& stream) const {
  classes_.serialize(stream);
  tree_.serialize(stream);
}

bool VCHOP_VALUE::deserialize(BIT_SERIAL& stream) {
  if (!classes_.deserialize(stream) || !tree_.deserialize(stream)) {
    clear();
    return false;
  }
  // Look-ups add classes, which must not land on a table that was trained for something else.
  tree_.limit_tables(classes_.ch_count());
  trained_ = true;
  return true;
}

void CHOP_DETAIL::tree_value(const CLASS_CH& choice, int size, I2COORD upright) {
  if (!chop_valuer.is_trained()) {
    simple_value(size, upright);
    return;
  }
  lp = chop_valuer.log_prob(chop_valuer.classes().ch_to_index(choice), compute_kcon(size, nullptr));
  if (chop_tree_value_level >= chop_tree_values_level) {
    value = std::max<std::int16_t>(static_cast<std::int16_t>((lp - chop_score_offset) / chop_score_divisor), 0);
  }
}

}  // namespace zelk
