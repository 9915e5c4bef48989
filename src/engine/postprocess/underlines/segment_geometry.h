// Where straight segments meet each other and rectangles.
#pragma once

#include <optional>

#include "host/base/box.h"

namespace zelk {

struct LineSegment {
  int x1 = 0;
  int y1 = 0;
  int x2 = 0;
  int y2 = 0;

  // Also beyond the ends; y1 when the segment is upright.
  double y_at(double x) const { return x1 == x2 ? y1 : y1 + (x - x1) * (y2 - y1) / (x2 - x1); }
};

// The ends count. Parallel segments never meet.
std::optional<tagPOINT> intersect_segments(const LineSegment& a, const LineSegment& b);
// All four sides of the rectangle count.
bool segment_touches_rect(const LineSegment& segment, const tagRECT& rect);

}  // namespace zelk
