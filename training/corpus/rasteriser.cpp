/*
 * Fills outlines by accumulation: add_edge notes where along each row the coverage changes, and
 * rasterise sums these changes from left to right. bounds_of leaves the spare column that this
 * scheme needs. embolden works on the outlines themselves, before they are rasterised.
 */
#include "training/corpus/rasteriser.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace zelk::training {
namespace {

// Records, for each pixel the edge crosses, by how much the coverage changes from its left neighbour.
void add_edge(Coverage& changes, Point from, Point to) {
  // A level edge changes no winding, and its slope would divide by zero.
  if (from.y == to.y) return;
  // The sign keeps the edge's direction, so that the loop can always walk down the image.
  const float sign = from.y < to.y ? 1 : -1;
  if (sign < 0) std::swap(from, to);
  const float slope = (to.x - from.x) / (to.y - from.y);
  // Stopping 1.001 short of the width makes width - 2 the last cell, so the write to x + 1 stays
  // in the row.
  const auto x_at = [&](float y) { return std::clamp(from.x + (y - from.y) * slope, 0.f, changes.width - 1.001f); };
  for (int y = static_cast<int>(from.y); y < to.y; ++y) {
    const float top = std::max<float>(y, from.y);
    const float bottom = std::min<float>(y + 1, to.y);
    const auto [left, right] = std::minmax({x_at(top), x_at(bottom)});
    const int first = static_cast<int>(left);
    const int last = static_cast<int>(right);
    for (int x = first; x <= last; ++x) {
      const float enters = std::max<float>(x, left);
      const float leaves = std::min<float>(x + 1, right);
      // Each cell gets its share of the edge's height in this row. An edge within one column takes
      // it all, which also avoids 0 / 0 when it is vertical.
      const float height = sign * (bottom - top) * (first == last ? 1 : (leaves - enters) / (right - left));
      const float middle = (enters + leaves) / 2 - x;
      // A vertical edge at 2.25 that spans the row adds 0.75 to cell 2 and 0.25 to cell 3, so the
      // running sum is 1 from cell 3 on.
      changes.at(x, y) += height * (1 - middle);
      changes.at(x + 1, y) += height * middle;
    }
  }
}

// Points to the right of the direction of travel. That is outward when, with y upwards, outer
// contours run anticlockwise and holes clockwise. The tiny term turns a repeated point into a zero
// normal instead of a division by zero.
Point outward_normal(Point from, Point to) {
  const float dx = to.x - from.x;
  const float dy = to.y - from.y;
  const float length = std::sqrt(dx * dx + dy * dy) + 1e-9f;
  return {dy / length, -dx / length};
}

}  // namespace

Rect bounds_of(std::span<const Contour> contours) {
  if (contours.empty()) return {};
  constexpr float far = std::numeric_limits<float>::max();
  Point low{far, far};
  Point high{-far, -far};
  for (const Contour& contour : contours) {
    for (const Point point : contour) {
      low = {std::min(low.x, point.x), std::min(low.y, point.y)};
      high = {std::max(high.x, point.x), std::max(high.y, point.y)};
    }
  }
  const auto cell = [](float at) { return static_cast<int>(std::floor(at)); };
  // Right and bottom are exclusive, and the right has one more column for the share that add_edge
  // puts at x + 1.
  return {cell(low.x), cell(low.y), cell(high.x) + 2, cell(high.y) + 1};
}

Coverage rasterise(std::span<const Contour> contours, const Rect& area) {
  Coverage coverage(area.width(), area.height());
  const auto local = [&](Point point) { return Point{point.x - area.left, point.y - area.top}; };
  for (const Contour& contour : contours) {
    // Starting from the last point closes the contour, which must therefore not be empty.
    Point previous = local(contour.back());
    for (const Point point : contour) {
      add_edge(coverage, previous, local(point));
      previous = local(point);
    }
  }
  for (int y = 0; y < coverage.height; ++y) {
    float* row = coverage.row(y);
    float winding = 0;
    for (int x = 0; x < coverage.width; ++x) {
      winding += row[x];
      // Either direction of winding counts as ink, and overlapping contours do not exceed full
      // ink.
      row[x] = std::min(std::abs(winding), 1.f);
    }
  }
  return coverage;
}

void embolden(Contour& contour, Point amount) {
  constexpr float bluntest_mitre = 0.7f;
  // Kept because the closing edge needs the first point where it stood before the loop moved it.
  const Point first = contour.front();
  Point before = outward_normal(contour.back(), first);
  for (std::size_t i = 0; i < contour.size(); ++i) {
    const Point after = outward_normal(contour[i], i + 1 < contour.size() ? contour[i + 1] : first);
    // On a straight run the divisor is 2 and the point moves by `amount`; at a right angle it is 1
    // and both edges do. At a sharp spike it would near 0 and throw the point far out, hence the
    // floor.
    const float mitre = std::max(1 + before.x * after.x + before.y * after.y, bluntest_mitre);
    contour[i].x += amount.x * (before.x + after.x) / mitre;
    contour[i].y += amount.y * (before.y + after.y) / mitre;
    before = after;
  }
}

}  // namespace zelk::training
