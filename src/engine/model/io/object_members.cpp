// The stored members that are not simply a field of their object.

#include "engine/model/io/object_members.h"

#include <bit>

namespace zelk {

using LogProbabilities = std::array<std::int16_t, 2>;

ScoreBytes score_bytes(const CLASS_CH& choice) {
  // The two 16-bit values fill the four bytes exactly, and `set_scores` splits them again in the
  // same order.
  if (choice.is_log_prob()) return std::bit_cast<ScoreBytes>(LogProbabilities{choice.clp, choice.slp});
  const auto byte = [](int score) { return static_cast<std::int8_t>(score); };
  return {byte(choice.distance), byte(choice.csel_rating), byte(choice.amm_rating), byte(choice.rank)};
}

// The choice's `log_prob` flag must already be set, as it decides how the bytes are understood.
void set_scores(CLASS_CH& choice, ScoreBytes bytes) {
  if (choice.is_log_prob()) {
    const auto [clp, slp] = std::bit_cast<LogProbabilities>(bytes);
    choice.clp = clp;
    choice.slp = slp;
    choice.distance = choice.rank = 0;
  } else {
    choice.distance = bytes[0];
    choice.csel_rating = bytes[1];
    choice.amm_rating = bytes[2];
    choice.rank = bytes[3];
  }
}

// Takes in direct children only. Links are stored as places in this order, so changing it would
// make stored links point elsewhere.
std::vector<CHOP_PT*> chop_family(POLY_STEP& head) {
  std::vector<CHOP_PT*> family = head.chop_pts().pointers();
  for (POLY_STEP& child : only<POLY_STEP>(head.children)) {
    for (CHOP_PT& point : child.chop_pts()) family.push_back(&point);
  }
  return family;
}

}  // namespace zelk
