// Follows the boundary from side to side, and looks at the two pixels ahead to see where it turns.

#include "engine/geometry/rects/union_outline.h"

#include <algorithm>
#include <tuple>

namespace zelk {
namespace {

// Whether a rectangle covers the pixel that touches `corner` in the diagonal direction (dx, dy).
bool covers(std::span<const tagRECT> rects, I2COORD corner, int dx, int dy) {
  const int x = dx > 0 ? corner.x : corner.x - 1;
  const int y = dy > 0 ? corner.y : corner.y - 1;
  return std::ranges::any_of(rects, [&](const tagRECT& rect) { return rect.contains_pixel(x, y); });
}

// The boundary can only turn where it meets the line of some rectangle's side.
int distance_to_next_side(std::span<const tagRECT> rects, I2COORD point, I2COORD heading) {
  int nearest = 0;
  for (const tagRECT& rect : rects) {
    for (const I2COORD corner : {I2COORD(rect.left, rect.top), I2COORD(rect.right, rect.bottom)}) {
      const int distance = (corner.x - point.x) * heading.x + (corner.y - point.y) * heading.y;
      if (distance > 0 && (nearest == 0 || distance < nearest)) nearest = distance;
    }
  }
  return nearest;
}

I2COORD next_heading(std::span<const tagRECT> rects, I2COORD point, I2COORD heading) {
  const I2COORD inwards(heading.y, -heading.x);
  if (!covers(rects, point, heading.x + inwards.x, heading.y + inwards.y)) return inwards;
  if (covers(rects, point, heading.x - inwards.x, heading.y - inwards.y)) return -inwards;
  return heading;
}

}  // namespace

void RectilinearPath::append_outline_step(I2COORD step) {
  if (!edges.empty() && ((step.x == 0 && edges.back().x == 0) || (step.y == 0 && edges.back().y == 0))) {
    edges.back() += step;
  } else {
    edges.push_back(step);
  }
}

RectilinearPath rects_to_outline(std::span<const tagRECT> rects) {
  std::vector<tagRECT> solid(rects.begin(), rects.end());
  std::erase_if(solid, [](const tagRECT& rect) { return rect.is_empty(); });
  if (solid.empty()) return {};

  const tagRECT first = std::ranges::min(solid, {}, [](const tagRECT& r) { return std::tuple(r.top, r.left); });
  RectilinearPath path{I2COORD(first.left, first.top), {}};
  I2COORD point = path.start;
  I2COORD heading(0, 1);
  do {
    const int distance = distance_to_next_side(solid, point, heading);
    const I2COORD step = heading * distance;
    path.append_outline_step(step);
    point += step;
    heading = next_heading(solid, point, heading);
  } while (point != path.start);
  return path;
}

}  // namespace zelk
