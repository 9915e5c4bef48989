// Quarter turns of outlines, and the approximation of a chain code by a few edges.

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {
namespace {

constexpr int min_rounded_box_side = 200;
constexpr int rounded_box_edge_band = 4;
constexpr int rounded_corner_reach = 50;
constexpr int min_rounded_corner_points = 200;
constexpr double rounded_box_share = 0.95;

// Adding one to each two-bit code flips its low bit and carries that into the high one; subtracting borrows instead.
constexpr std::uint8_t low_code_bits = 0x55;
std::uint8_t turned_left(std::uint8_t codes) { return codes ^ low_code_bits ^ (codes & low_code_bits) << 1; }
std::uint8_t turned_right(std::uint8_t codes) { return codes ^ low_code_bits ^ (~codes & low_code_bits) << 1; }

// Follows a closed path and sets a vertex at its outermost point each time it gets further than the tolerance from
// the vertex before. After a perfectly straight stretch the tolerance is zero, so straight edges end at their corner.
class PathSimplifier {
 public:
  PathSimplifier(std::span<const I2COORD> steps, int tolerance, bool hole)
      : steps_(steps), squared_tolerance_(tolerance * tolerance), hole_(hole), limit_(squared_tolerance_) {}

  std::vector<I2COORD> edges() && {
    if (steps_.empty()) return {I2COORD()};
    restart_at(0);
    for (std::size_t i = 1; i < steps_.size(); ++i) {
      if ((reach_ + steps_[i]).squared_length() <= limit_) {
        follow(i);
        continue;
      }
      bent_ |= (reach_ + steps_[i]).cross(lead_) != 0;
      emit_lead();
      restart_at(after_lead_);
      for (std::size_t again = after_lead_; again <= i; ++again) follow(again);
    }
    edges_.push_back(reach_);
    return std::move(edges_);
  }

 private:
  void restart_at(std::size_t i) {
    lead_ = reach_ = steps_[i];
    after_lead_ = i + 1;
    bent_ = false;
  }

  void follow(std::size_t i) {
    reach_ += steps_[i];
    const int side = reach_.cross(lead_);
    bent_ |= side != 0;
    if (hole_ ? side >= 0 : side <= 0) {
      lead_ = reach_;
      after_lead_ = i + 1;
    }
  }

  void emit_lead() {
    if (!edges_.empty() && lead_.cross(edges_.back()) == 0) {
      edges_.back() += lead_;
      return;
    }
    edges_.push_back(lead_);
    limit_ = bent_ ? squared_tolerance_ : 0;
  }

  std::span<const I2COORD> steps_;
  int squared_tolerance_;
  bool hole_;
  int limit_;
  I2COORD reach_;  // From the last vertex to the current point.
  I2COORD lead_;   // From the last vertex to the outermost point so far.
  std::size_t after_lead_ = 0;
  bool bent_ = false;
  std::vector<I2COORD> edges_;
};

}  // namespace

void POLY_BASE::rotate_right(I2COORD frame, bool subtree) {
  start.rotate_right(frame);
  box.rotate_right(frame);
  if (!subtree) return;
  for (POLY_BASE& child : children) child.rotate_right(frame, true);
}

void POLY_BASE::rotate_left(I2COORD frame, bool subtree) {
  start.rotate_left(frame);
  box.rotate_left(frame);
  if (!subtree) return;
  for (POLY_BASE& child : children) child.rotate_left(frame, true);
}

void POLY_STEP::rotate_right(I2COORD frame, bool subtree) {
  std::ranges::transform(packed_steps(), store_, turned_right);
  POLY_BASE::rotate_right(frame, subtree);
}

void POLY_STEP::rotate_left(I2COORD frame, bool subtree) {
  std::ranges::transform(packed_steps(), store_, turned_left);
  POLY_BASE::rotate_left(frame, subtree);
}

void POLY_VECT::rotate_right(I2COORD frame, bool subtree) {
  for (I2COORD& vector : vectors_) vector.rotate_right({});
  POLY_BASE::rotate_right(frame, subtree);
}

void POLY_VECT::rotate_left(I2COORD frame, bool subtree) {
  for (I2COORD& vector : vectors_) vector.rotate_left({});
  POLY_BASE::rotate_left(frame, subtree);
}

bool POLY_STEP::check_rbox_shape() const {
  if (box.width() < min_rounded_box_side || box.height() < min_rounded_box_side) return false;
  int on_edge = 0;
  int near_corner = 0;
  for (const OutlineStep step : steps()) {
    const int from_side = std::min(step.x - box.left, box.right - step.x);
    const int from_end = std::min(step.y - box.top, box.bottom - step.y);
    if (std::min(from_side, from_end) <= rounded_box_edge_band) {
      ++on_edge;
    } else if (from_side + from_end < rounded_corner_reach) {
      ++near_corner;
    }
  }
  return near_corner > min_rounded_corner_points && near_corner + on_edge > rounded_box_share * count;
}

std::array<I2COORD, 4> POLY_STEP::convert_to_box() const {
  I2COORD upper_left = start, lower_left = start, lower_right = start, upper_right = start;
  for (const OutlineStep step : steps()) {
    const int sum = step.x + step.y;
    const int difference = step.x - step.y;
    if (sum < upper_left.x + upper_left.y) upper_left = step.from();
    if (difference < lower_left.x - lower_left.y) lower_left = step.from();
    if (sum > lower_right.x + lower_right.y) lower_right = step.from();
    if (difference > upper_right.x - upper_right.y) upper_right = step.from();
  }
  return {upper_left, lower_left, lower_right, upper_right};
}

std::vector<I2COORD> POLY_STEP::simplify(int tolerance) const {
  std::vector<I2COORD> unit_steps(count);
  for (int i = 0; i < count; ++i) unit_steps[i] = step(i);
  return PathSimplifier(unit_steps, tolerance, is_hole()).edges();
}

std::vector<I2COORD> POLY_STEP::simplify(int scale, int tolerance) const {
  // Points round away from the ink, so that the small outline still covers it.
  std::vector<I2COORD> scaled;
  for (const OutlineStep step : steps()) {
    const POLY_STEP_DIR before = chain_code((step.index + count - 1) % count);
    const auto rounding = [&](POLY_STEP_DIR far_edge) {
      return (step.code == far_edge || before == far_edge) != is_hole() ? scale - 1 : 0;
    };
    scaled.emplace_back((step.x + rounding(NORTH)) / scale, (step.y + rounding(EAST)) / scale);
  }
  std::vector<I2COORD> moves;
  for (std::size_t i = 0; i < scaled.size(); ++i) {
    const I2COORD next = scaled[(i + 1) % scaled.size()];
    if (next != scaled[i]) moves.push_back(next - scaled[i]);
  }
  if (moves.size() <= 3) return {};
  return PathSimplifier(moves, tolerance, is_hole()).edges();
}

}  // namespace zelk
