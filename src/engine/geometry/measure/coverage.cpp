// How much of a box, a segment or a row a chain-code outline covers.

#include <algorithm>
#include <optional>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {
namespace {

constexpr float on_line_tolerance = 1e-7f;

// Coordinates along (x) and across (y) a segment, from a point near its middle.
class SegmentFrame {
 public:
  SegmentFrame(I2COORD from, I2COORD to)
      : origin_((from.x + to.x) / 2, (from.y + to.y) / 2),
        unit_(F4COORD(to - from) / F4COORD(to - from).length()),
        first_(place(from)),
        last_(place(to)) {}

  F4COORD place(I2COORD point) const { return {unit_.dot(point - origin_), unit_.cross(point - origin_)}; }
  int side(F4COORD placed) const {
    return (placed.y > first_.y + on_line_tolerance) - (placed.y < first_.y - on_line_tolerance);
  }
  // Where the line between two placed points meets the segment's line, held within the segment.
  float crossing(F4COORD a, F4COORD b) const {
    return std::clamp(a.x + (b.x - a.x) * (first_.y - a.y) / (b.y - a.y), first_.x, last_.x);
  }

 private:
  I2COORD origin_;
  F4COORD unit_;
  F4COORD first_;
  F4COORD last_;
};

// A start point on the line belongs to the side that the outline came from.
int side_of_start(const POLY_STEP& outline, const SegmentFrame& frame) {
  I2COORD point = outline.start;
  int side = frame.side(frame.place(point));
  for (int i = outline.count - 1; side == 0 && i > 0; --i) {
    point -= outline.step(i);
    side = frame.side(frame.place(point));
  }
  return side;
}

}  // namespace

int POLY_STEP::intersect(const I2BOX& window) const {
  if (!box.overlaps(window)) return 0;
  int inside = 0;
  for (const OutlineStep step : steps()) {
    if (window.left <= step.column() && step.column() < window.right) {
      inside += step.dx() * std::clamp(step.y - window.top, 0, window.height());
    }
  }
  return inside;
}

float POLY_STEP::cross_section(I2COORD from, I2COORD to) const {
  if (from == to || intersect(I2BOX(from, to).grown(from.x == to.x, from.y == to.y)) == 0) return 0;
  const SegmentFrame frame(from, to);
  int side = side_of_start(*this, frame);
  F4COORD previous = frame.place(start);
  float length = 0;
  for (const OutlineStep step : steps()) {
    const F4COORD here = frame.place(step.to());
    if (frame.side(here) * side < 0) {
      side = -side;
      length += static_cast<float>(side) * frame.crossing(previous, here);
    }
    previous = here;
  }
  return length;
}

int POLY_STEP::cross_section_x(const I2BOX& window, int weight_above, int weight_below) const {
  const float weight = static_cast<float>(weight_above + weight_below);
  if (count == 0 || weight == 0) return 0;
  const int row = static_cast<int>(
      (weight * 0.5f + static_cast<float>(window.bottom * weight_above + window.top * weight_below)) / weight);
  // A run opens where the outline leaves the row for the nearer end of the window, and closes where it comes back.
  const POLY_STEP_DIR outward = weight_below < weight_above ? SOUTH : NORTH;

  int sum = 0;
  std::optional<int> opened_at;
  std::optional<int> first_return;
  for (const OutlineStep step : steps()) {
    if (step.y == row && step.code == outward && !opened_at) opened_at = step.x;
    if (step.code != reversed(outward) || step.y + step.dy() != row) continue;
    if (opened_at) {
      sum += step.x - *opened_at;
      opened_at.reset();
    } else {
      first_return = step.x;
    }
  }
  if (opened_at) sum += first_return.value_or(*opened_at) - *opened_at;
  return (outward == NORTH) != is_hole() ? -sum : sum;
}

int POLY_STEP::path_length(const I2BOX& window) const {
  if (box.right <= window.left || box.bottom <= window.top || box.left >= window.right || box.top >= window.bottom)
    return 0;
  int length = 0;
  for (const OutlineStep step : steps()) length += window.contains(step.from()) && window.contains(step.to());
  return length;
}

int POLY_STEP::longest_straight_peri_sect() const {
  int longest = 0;
  int run = 0;
  for (int i = 0; i < count; ++i) {
    run = i > 0 && chain_code(i) == chain_code(i - 1) ? run + 1 : 1;
    longest = std::max(longest, run);
  }
  return longest;
}

}  // namespace zelk
