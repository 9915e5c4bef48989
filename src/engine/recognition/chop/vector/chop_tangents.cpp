// The direction of an outline on either side of a chop point.

#include <optional>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/recognition/chop/vector/chop_geometry.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

INT_THRESHOLD chop_tangent_mode{"chop_tangent_mode", 0};  // 0 follows runs of steps, any other sums plain steps
DOUBLE_THRESHOLD chop_tangent_fraction{"chop_tangent_fraction", 0.3};  // of the x-height

// Two straight runs of this many steps make a corner.
constexpr int corner_run = 3;

enum class Way { backwards, forwards };

// The codes of an outline's steps, leading away from a chop point. Step -1 is the first on its other side.
struct Flank {
  const CHOP_PT& point;
  Way way;

  POLY_STEP_DIR code(int distance) const {
    const int count = point.outline->count;
    const int index = way == Way::forwards ? point.index + distance : point.index - 1 - distance;
    return point.outline->chain_code(index >= 0 && index < count ? index : (index % count + count) % count);
  }
};

// Stops where the flank turns back, or turns a corner towards the ink.
I2COORD tangent_of_runs(const Flank& flank, int max_steps) {
  if (max_steps <= 0) return {};
  const bool ink_below = flank.point.dir == cut_downwards;
  const bool has_direction = ink_below || flank.point.dir == cut_upwards;
  const POLY_STEP_DIR turning_back = ink_below ? EAST : WEST;
  const POLY_STEP_DIR towards_ink = ink_below == (flank.way == Way::backwards) ? NORTH : SOUTH;

  I2COORD tangent;
  POLY_STEP_DIR run_code = flank.code(0);
  int run = 1;
  int longest_horizontal = 0;
  std::optional<POLY_STEP_DIR> first_vertical;
  for (int distance = 1; distance < max_steps; ++distance) {
    const POLY_STEP_DIR code = flank.code(distance);
    if (code == run_code) {
      if (has_direction && code == towards_ink && run >= corner_run && longest_horizontal >= corner_run) return tangent;
      ++run;
      continue;
    }

    tangent += POLY_STEP::step_from_chain(run_code) * run;
    if (is_vertical(run_code)) {
      first_vertical = first_vertical.value_or(run_code);
    } else if (run > longest_horizontal) {
      const bool runs_through_point = run == distance && flank.code(-1) == run_code;
      longest_horizontal = run + runs_through_point;
    }
    if (has_direction && code == turning_back) return tangent;
    if (is_vertical(code) && code != first_vertical.value_or(code)) return tangent;
    run_code = code;
    run = 1;
  }
  return tangent + POLY_STEP::step_from_chain(run_code) * run;
}

I2COORD tangent_of_steps(const Flank& flank, int max_steps) {
  I2COORD tangent;
  for (int distance = 0; distance < max_steps; ++distance) {
    const I2COORD step = POLY_STEP::step_from_chain(flank.code(distance));
    if (step.dot(tangent) < 0) break;
    tangent += step;
  }
  return tangent;
}

}  // namespace

void CHOP_DETAIL::set_tangents(int size) {
  const int max_steps = round_to_int(dblmuldbl(size, chop_tangent_fraction));
  const auto tangent = chop_tangent_mode == 0 ? tangent_of_runs : tangent_of_steps;
  back_tangent = tangent({*this, Way::backwards}, max_steps);
  forward_tangent = tangent({*this, Way::forwards}, max_steps);
}

}  // namespace zelk
