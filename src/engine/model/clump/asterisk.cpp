/*
 * Decides from the contour of a clump's single outline whether it looks like an asterisk. The
 * contour is measured from its mean point, each stretch that runs far out becomes one arm, and the
 * arms must then be five to eight in number, similar in length and about evenly spread. The arms
 * keep the order of the contour throughout, because the angles are taken between neighbours.
 */
#include "engine/model/clump/asterisk.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/clump.h"

namespace zelk {
namespace {

struct ContourPoint {
  double x = 0;  // from the middle of the contour
  double y = 0;

  // Left squared to spare a root; limits compared with it must be squared as well.
  double squared_reach() const { return x * x + y * y; }
};

std::vector<ContourPoint> contour_about_middle(const POLY_STEP& outline) {
  std::vector<ContourPoint> contour;
  contour.reserve(outline.count);
  ContourPoint middle;
  for (const OutlineStep step : outline.steps()) {
    contour.push_back({double(step.from().x), double(step.from().y)});
    // Adding each point's share gives the mean, which is complete only after the loop, so the
    // points are shifted in a second pass.
    middle.x += contour.back().x / outline.count;
    middle.y += contour.back().y / outline.count;
  }
  for (ContourPoint& point : contour) {
    point.x -= middle.x;
    point.y -= middle.y;
  }
  return contour;
}

// Where the contour runs furthest out, in its order.
std::vector<ContourPoint> arms_of(const POLY_STEP& outline) {
  constexpr double min_reach = 0.6;  // of the longest arm
  std::vector<ContourPoint> contour = contour_about_middle(outline);
  // Starting at the point nearest the middle keeps an arm from being split between the end and the
  // start of the list. The contour must not be empty.
  std::ranges::rotate(contour, std::ranges::min_element(contour, {}, &ContourPoint::squared_reach));
  // With a longest reach of 20 the limit is 0.36 * 400 = 144, a reach of 12.
  const double limit =
      min_reach * min_reach * std::ranges::max(contour, {}, &ContourPoint::squared_reach).squared_reach();
  std::vector<ContourPoint> arms;
  bool in_arm = false;
  for (const ContourPoint& point : contour) {
    const bool is_out = point.squared_reach() > limit;
    if (is_out && !in_arm) arms.push_back(point);
    // Each arm is represented by its furthest point. A round blob never drops below the limit, so
    // it yields one arm and fails the count.
    if (is_out && point.squared_reach() > arms.back().squared_reach()) arms.back() = point;
    in_arm = is_out;
  }
  return arms;
}

}  // namespace

bool is_asterisk(const CLUMP& clump) {
  constexpr std::size_t min_arms = 5;
  constexpr std::size_t max_arms = 8;
  constexpr double shortest_arm = 0.75;  // of the longest
  constexpr double max_uneven = 0.5;     // of the angle between two arms
  constexpr int min_size = 8;            // in pixels
  const POLY_STEP* outline = clump.outlines.has_one_member() ? clump.first_outline()->as<POLY_STEP>() : nullptr;
  if (!outline || std::min(clump.box.width(), clump.box.height()) < min_size) return false;

  const std::vector<ContourPoint> arms = arms_of(*outline);
  if (arms.size() < min_arms || arms.size() > max_arms) return false;
  const auto reach = [](const ContourPoint& arm) { return std::sqrt(arm.squared_reach()); };
  const auto angle = [](const ContourPoint& arm) { return std::atan2(arm.y, arm.x); };
  const double longest = reach(std::ranges::max(arms, {}, reach));
  const double even = 2 * std::numbers::pi / static_cast<double>(arms.size());
  // Starting from the last arm makes the first turn close the circle.
  double previous = angle(arms.back());
  return std::ranges::all_of(arms, [&](const ContourPoint& arm) {
    // The remainder takes the short way round: from 170 to -170 degrees is a turn of 20, not 340.
    // The absolute value accepts either direction of the contour. With five arms the even turn is
    // 72 degrees, and 36 to 108 pass.
    const double turn =
        std::abs(std::remainder(angle(arm) - std::exchange(previous, angle(arm)), 2 * std::numbers::pi));
    return reach(arm) >= shortest_arm * longest && std::abs(turn - even) <= max_uneven * even;
  });
}

}  // namespace zelk
