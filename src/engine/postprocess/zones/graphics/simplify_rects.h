// Smooths a set of graphic rectangles: no overlaps, no stray stripes, few notches.
#pragma once

#include <algorithm>
#include <vector>

#include "host/image/image.h"

namespace zelk {

class PIXELS;

struct RectSimplifyContext {
  const PIXELS& image;  // for debug pictures
  std::vector<tagRECT> rects;
  std::vector<tagRECT> obstacles;  // what the rectangles must not grow into
  std::vector<tagRECT> columns;
  Resolution dpi;
  bool textual_pdf = false;  // thin graphics are meant
  bool transposed = false;   // all but the image
};

void simplify_rects(RectSimplifyContext& context);

constexpr bool rests_on(const tagRECT& upper, const tagRECT& lower) {
  return upper.bottom == lower.top && upper.h_overlap(lower) > 0;
}

// Empty unless `lower` lies below `upper`.
constexpr tagRECT gap_between(const tagRECT& upper, const tagRECT& lower) {
  return {std::max(upper.left, lower.left), upper.bottom, std::min(upper.right, lower.right), lower.top};
}

}  // namespace zelk
