// The slant of the strokes of a letter, from chords along its outline.

#include <cstdint>
#include <optional>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

// Height over lean of the steepest slant to the right...
DOUBLE_THRESHOLD polystep_italic_max{"polystep_italic_max", 2.25};
DOUBLE_THRESHOLD polystep_italic_min{"polystep_italic_min", 2.25};  // ...and to the left

namespace {

constexpr int slant_scale = 10;

bool is_upright(int lean, int height) {
  return static_cast<float>(lean * polystep_italic_max) <= static_cast<float>(height) &&
         static_cast<float>(-lean * polystep_italic_min) <= static_cast<float>(height);
}

void add_chord(SlantVector& sum, int dx, int dy, int weight) {
  sum.x += dx * slant_scale * weight;
  sum.y += dy * slant_scale * weight;
  sum.weight += weight;
}

// `outwards` and `preferred_y` are +1 or -1.
void take_if_further(I2COORD& corner, I2COORD point, int outwards, int preferred_y) {
  const int gain = (point.x - corner.x) * outwards;
  if (gain > 0 || (gain == 0 && (point.y - corner.y) * preferred_y > 0)) corner = point;
}

// Follows the outline's passes from one row to the other. A pass counts with its chord to the point where it reaches
// the far row, and again with the chord to the point where it goes on beyond it.
class StrokePasses {
 public:
  StrokePasses(int upper_row, int lower_row, SlantVector& sum) : upper_(upper_row), lower_(lower_row), sum_(sum) {}

  void take(const OutlineStep& step) {
    if (step.vertical() && step.y == (step.code == SOUTH ? upper_ : lower_)) {
      heading_ = step.dy();
      origin_ = step.from();
      arrived_ = false;
    } else if (runs_against(step)) {
      heading_ = 0;
    }
    if (on_far_row(step)) count_at(step);
  }

  // The last pass may run on through the outline's start point.
  void finish(const POLY_STEP& outline) {
    if (heading_ == 0 || arrived_) return;
    for (const OutlineStep step : outline.steps()) {
      if (runs_against(step)) return;
      if (on_far_row(step)) return count_at(step);
    }
  }

 private:
  bool runs_against(const OutlineStep& step) const { return step.dy() * heading_ < 0; }
  bool on_far_row(const OutlineStep& step) const { return heading_ != 0 && step.y == (heading_ > 0 ? lower_ : upper_); }

  void count_at(const OutlineStep& step) {
    const int events = !arrived_ + step.vertical();
    if (events == 0) return;
    const I2COORD chord = (origin_ - step.from()) * heading_;
    const bool upright = is_upright(chord.x, -chord.y);
    if (upright) add_chord(sum_, chord.x, chord.y, 2 * events * (lower_ - upper_));
    arrived_ = true;
    if (!upright || step.vertical()) heading_ = 0;
  }

  int upper_;
  int lower_;
  SlantVector& sum_;
  int heading_ = 0;  // The dy of the pass under way.
  bool arrived_ = false;
  I2COORD origin_;
};

// Two walkers that leave one point of an outline in opposite directions.
class EdgeWalkers {
 public:
  EdgeWalkers(const POLY_STEP& outline, const OutlineStep& from, bool up_is_backwards)
      : outline_(outline),
        up_{from.from(), from.index, !up_is_backwards},
        down_{from.from(), from.index, up_is_backwards},
        steps_left_(outline.count) {}

  I2COORD upper() const { return up_.point; }
  I2COORD lower() const { return down_.point; }

  // False when the walkers meet on the way.
  bool spread_to(int upper_row, int lower_row) {
    while (up_.point.y > upper_row) {
      if (!advance(up_)) return false;
    }
    while (down_.point.y < lower_row) {
      if (!advance(down_)) return false;
    }
    return true;
  }

 private:
  struct Walker {
    I2COORD point;
    int index;
    bool forwards;
  };

  bool advance(Walker& walker) {
    if (walker.forwards) {
      walker.point += outline_.step(walker.index);
      walker.index = (walker.index + 1) % outline_.count;
    } else {
      walker.index = (walker.index + outline_.count - 1) % outline_.count;
      walker.point -= outline_.step(walker.index);
    }
    return --steps_left_ > 0;
  }

  const POLY_STEP& outline_;
  Walker up_;
  Walker down_;
  int steps_left_;
};

std::optional<OutlineStep> outermost_on_row(const POLY_STEP& outline, int row, bool left) {
  std::optional<OutlineStep> found;
  for (const OutlineStep step : outline.steps()) {
    if (step.y == row && (!found || (left ? step.x < found->x : step.x > found->x))) found = step;
  }
  return found;
}

struct HalfMoments {
  std::int64_t twice_x = 0;
  std::int64_t twice_y = 0;
  std::int64_t area = 0;

  F4COORD twice_centroid() const { return F4COORD(twice_x, twice_y) / static_cast<float>(area); }
};

}  // namespace

void POLY_STEP::compute_box_italic(int row, SlantCorners& corners, bool lower_ties_down) const {
  const int lower_preference = lower_ties_down ? 1 : -1;
  for (const OutlineStep step : steps()) {
    if (step.y >= row) {
      take_if_further(corners.lower_right, step.from(), 1, lower_preference);
      take_if_further(corners.lower_left, step.from(), -1, lower_preference);
    }
    if (step.y <= row) {
      take_if_further(corners.upper_right, step.from(), 1, -1);
      take_if_further(corners.upper_left, step.from(), -1, -1);
    }
  }
}

void POLY_STEP::compute_italic_vector(int top, int bottom, int inset_divisor, SlantVector& sum) const {
  const auto inset = [&](int from, int towards) {
    return (inset_divisor / 2 + towards + (inset_divisor - 1) * from) / inset_divisor;
  };
  StrokePasses passes(inset(top, bottom), inset(bottom, top), sum);
  for (const OutlineStep step : steps()) passes.take(step);
  passes.finish(*this);
}

void POLY_STEP::round_italic_vector(int top, int bottom, bool left, SlantVector& sum) const {
  const int highest = (7 * top + bottom + 3) / 8;
  const int lowest = (top + 7 * bottom + 4) / 8;
  const std::optional<OutlineStep> middle = outermost_on_row(*this, (top + bottom) / 2, left);
  if (!middle) return;

  EdgeWalkers walkers(*this, *middle, is_hole() != left);
  if (!walkers.spread_to((5 * top + 3 * bottom + 4) / 8, (3 * top + 5 * bottom + 4) / 8)) return;
  while (walkers.upper().y > highest && walkers.lower().y < lowest) {
    if (!walkers.spread_to(walkers.upper().y - 1, walkers.lower().y + 1)) return;
    const int lean = walkers.upper().x - walkers.lower().x;
    int rise = walkers.upper().y - walkers.lower().y + 2;
    // A bowl leans less than the stems of the same font, so a slight lean is made more of.
    if (2 * static_cast<float>(lean * polystep_italic_max) <= static_cast<float>(-rise)) rise = (2 * rise - 1) / 3;
    if (is_upright(lean, -rise)) add_chord(sum, lean, rise, lowest - highest);
  }
}

SlantVector POLY_STEP::compute_vsplit_centroids() const {
  HalfMoments upper, lower;
  for (const OutlineStep step : steps()) {
    HalfMoments& half = step.row() < box.centre_y() ? upper : lower;
    const int x = step.x - start.x;
    const std::int64_t width = -step.dy() * x;
    half.twice_x += width * x;
    half.twice_y += width * (2 * (step.row() - start.y) + 1);
    half.area += width;
  }
  if (upper.area == 0 || lower.area == 0) return {};
  const F4COORD offset = (upper.twice_centroid() - lower.twice_centroid()) * (slant_scale / 2.0f);
  const SlantVector slant{.x = static_cast<int>(offset.x), .y = static_cast<int>(offset.y)};
  return is_upright(slant.x, -slant.y) ? slant : SlantVector();
}

}  // namespace zelk
