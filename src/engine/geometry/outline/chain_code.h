// The four directions of a chain code, and cursors over a packed sequence of them.
#pragma once

#include <cstdint>
#include <iterator>

#include "host/base/box.h"

namespace zelk {

// North is towards smaller y. Each code is a left turn, as seen on the page, from the one before.
enum POLY_STEP_DIR : std::uint8_t { EAST = 0, NORTH = 1, WEST = 2, SOUTH = 3 };

constexpr POLY_STEP_DIR reversed(int code) { return static_cast<POLY_STEP_DIR>(code ^ 2); }
constexpr bool is_vertical(int code) { return (code & 1) != 0; }

// Four codes to a byte, the first in the lowest bits.
constexpr POLY_STEP_DIR packed_code(const std::uint8_t* store, int i) {
  return static_cast<POLY_STEP_DIR>((store[i >> 2] >> ((i & 3) * 2)) & 3);
}

inline constexpr int step_dx[4] = {1, 0, -1, 0};
inline constexpr int step_dy[4] = {0, -1, 0, 1};

// One step of an outline and the pixel corner (x, y) that it leaves.
struct OutlineStep {
  int x = 0;
  int y = 0;
  int index = 0;
  POLY_STEP_DIR code = EAST;

  int dx() const { return step_dx[code]; }
  int dy() const { return step_dy[code]; }
  I2COORD from() const { return I2COORD(x, y); }
  I2COORD to() const { return I2COORD(x + dx(), y + dy()); }
  bool vertical() const { return is_vertical(code); }
  int row() const { return y - (code == NORTH); }    // The pixel row that a vertical step passes.
  int column() const { return x - (code == WEST); }  // The pixel column that a horizontal step passes.
};

// What POLY_STEP::steps() answers: a single-pass range of OutlineStep.
class StepWalk {
 public:
  StepWalk(const std::uint8_t* store, int count, I2COORD start)
      : store_(store), count_(count), step_{start.x, start.y} {
    read_code();
  }
  StepWalk begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  bool operator==(std::default_sentinel_t) const { return step_.index >= count_; }
  OutlineStep operator*() const { return step_; }
  void operator++() {
    step_.x += step_dx[step_.code];
    step_.y += step_dy[step_.code];
    ++step_.index;
    read_code();
  }

 private:
  void read_code() {
    codes_ >>= 2;
    if (step_.index % 4 == 0 && step_.index < count_) codes_ = store_[step_.index / 4];
    step_.code = static_cast<POLY_STEP_DIR>(codes_ & 3);
  }

  const std::uint8_t* store_;
  int count_;
  unsigned codes_ = 0;  // The current one, in the lowest bits, and those that follow it in its byte.
  OutlineStep step_;
};

}  // namespace zelk
