// How much of a ruled line is there, on a page that may be a little tilted or rough.
#pragma once

#include <algorithm>

#include "host/image/image.h"

namespace zelk {

// The shares of a level or an upright line that have ink within a pixel of it. The page has 1 bit per pixel.
inline double level_ink(const CImage& page, int y, int left, int right) {
  const auto is_ink = [&](int x, int row) { return page.contains(x, row) && bit_at(page.row(row), x); };
  int covered = 0;
  for (int x = left; x < right; ++x) covered += is_ink(x, y) || is_ink(x, y - 1) || is_ink(x, y + 1);
  return double(covered) / std::max(right - left, 1);
}
inline double upright_ink(const CImage& page, int x, int top, int bottom) {
  const auto is_ink = [&](int column, int y) { return page.contains(column, y) && bit_at(page.row(y), column); };
  int covered = 0;
  for (int y = top; y < bottom; ++y) covered += is_ink(x, y) || is_ink(x - 1, y) || is_ink(x + 1, y);
  return double(covered) / std::max(bottom - top, 1);
}

}  // namespace zelk
