// Where the recognition core stands with one word, kept between its passes over the page.
#pragma once

#include <cstdint>

namespace zelk {

enum class WATER_OBJECTIVE : std::uint8_t {
  none,
  find_reading,     // the dictionaries know no reading yet
  choose_reading,   // they know several, or not the best one
  check_reading,    // they know exactly one, and it is the best
  accept_non_word,  // still no dictionary reading after many cycles
  settled,
};

enum class WATER_STATE : std::uint8_t {
  fresh,
  nothing_to_repair,  // the last weapon found no bad segmentation
  repairing,
  done,
};

class WATER {
 public:
  WATER_OBJECTIVE objective() const { return objective_; }
  WATER_STATE state() const { return state_; }
  int count() const { return count_; }    // cycles spent on the word
  int weapon() const { return weapon_; }  // weapons that have brought a gain in this cycle

  void set_objective(WATER_OBJECTIVE objective) { objective_ = objective; }
  void set_state(WATER_STATE state) { state_ = state; }
  void set_count(int count) { count_ = static_cast<std::uint8_t>(count); }
  void set_weapon(int weapon) { weapon_ = static_cast<std::uint8_t>(weapon); }

 private:
  WATER_OBJECTIVE objective_ = WATER_OBJECTIVE::none;
  std::uint8_t count_ = 0;
  WATER_STATE state_ = WATER_STATE::fresh;
  std::uint8_t weapon_ = 0;
};

}  // namespace zelk
