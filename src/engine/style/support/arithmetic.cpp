// Whole-degree directions, from a table of arctangents.

#include "engine/style/support/arithmetic.h"

#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace zelk::style {
namespace {

// In degrees, by the ratio in 256ths.
const auto arctangents = [] {
  std::array<std::int8_t, 257> table{};
  for (int ratio = 0; ratio <= 256; ++ratio)
    table[ratio] = static_cast<std::int8_t>(std::lround(std::atan(ratio / 256.0) * 180 / std::numbers::pi));
  return table;
}();

int arctangent(int shorter, int longer) { return arctangents[(256 * shorter + longer / 2) / longer]; }

}  // namespace

int angle_of(int dx, int dy) {
  if (dx == 0 && dy == 0) return 0;
  const int across = std::abs(dx), up = std::abs(dy);
  const int acute = across > up ? arctangent(up, across) : 90 - arctangent(across, up);
  const int angle = dx < 0 ? 180 - acute : acute;
  return dy < 0 ? -angle : angle;
}

}  // namespace zelk::style
