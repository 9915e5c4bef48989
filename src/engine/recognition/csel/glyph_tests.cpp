#include "engine/recognition/csel/glyph_tests.h"

#include <algorithm>
#include <cstdlib>

namespace zelk::csel {
namespace {

// In pixels.
constexpr int widest_tested_one = 32;
constexpr int widest_tested_d = 64;
constexpr int min_d_elongation = 5;  // between width and height
constexpr int widest_square_margin = 3;
constexpr int min_rounding = 2;  // by which the margin of a round corner is the wider

struct Margins {
  int left;
  int right;
};

Margins margins_of_row(const segment_struct& segment, int y) {
  Margins margins{0, 0};
  while (margins.left < segment.width && !segment.is_ink(margins.left, y)) ++margins.left;
  while (margins.right < segment.width - 1 && !segment.is_ink(segment.width - 1 - margins.right, y)) ++margins.right;
  return margins;
}

// At the top or the bottom, judged by the outermost row and the one inside it.
bool only_left_corner_is_square(const segment_struct& segment, int outer_row, int inner_row) {
  const Margins outer = margins_of_row(segment, outer_row);
  const Margins inner = segment.height >= 3 ? margins_of_row(segment, inner_row) : outer;
  const int left = std::min(outer.left, inner.left);
  return left <= widest_square_margin && left <= std::min(outer.right, inner.right) - min_rounding;
}

}  // namespace

bool cs_one_test(const segment_struct& segment) {
  if (segment.width > widest_tested_one) return false;
  const int middle = segment.height / 2;
  if (segment.is_ink(0, middle)) return true;
  if (!segment.is_ink(1, middle)) return false;
  const auto reaches_right = [&](int y) { return segment.height > 2 * y && segment.is_ink(segment.width - 1, y); };
  return reaches_right(0) || reaches_right(1) || reaches_right(2);
}

bool cs_d_test(const segment_struct& segment) {
  if (segment.width > widest_tested_d || std::abs(segment.width - segment.height) < min_d_elongation) return false;
  return only_left_corner_is_square(segment, 0, 1) &&
         only_left_corner_is_square(segment, segment.height - 1, segment.height - 2);
}

}  // namespace zelk::csel
