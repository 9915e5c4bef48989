// Judges strokes by their ink in each column or row.

#include "engine/layout/words/underlines/stroke_profiles.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {
namespace {

// With 12 rows or more, some row lies at least `min_bar_distance` from the fullest one, wherever
// that is: row 11 from row 5, row 0 from row 6.
constexpr int min_profile_height = 12;
constexpr int max_profile_height = 255;
constexpr int min_bar_distance = 6;
constexpr int max_thin_dots_height = 7;

// Two dots that have run together, in x-heights.
constexpr double min_dots_width = 0.2;
constexpr double max_dots_width = 0.85;
constexpr double min_dots_height = 0.125;
constexpr double max_dots_height = 0.33;
constexpr double min_dots_aspect = 1.5;

bool has_size_of_two_dots(const I2BOX& box, int x_height) {
  constexpr int min_x_height = 15;
  constexpr int max_x_height = 60;
  const int size = std::clamp(x_height, min_x_height, max_x_height);
  const bool width_fits = min_dots_width * size <= box.width() && box.width() < max_dots_width * size;
  const bool height_fits = min_dots_height * size < box.height() && box.height() < max_dots_height * size;
  return width_fits && height_fits && box.width() >= min_dots_aspect * box.height();
}

// Callers test this before `find_bars`, which reads its fullest row and so needs a profile that is
// not empty.
bool has_profile_height(const I2BOX& box) {
  return min_profile_height <= box.height() && box.height() <= max_profile_height;
}

// The fullest row of a clump, and the fullest that is not near it.
struct Bars {
  bool spans(const I2BOX& box) const { return ink >= 3 * box.width() / 4; }

  int row = 0;
  int ink = 0;
  int second_ink = 0;
  bool separated = false;  // Some row between them holds less than half of either.
};

// Of the outlines that are wider and taller than `ignored_size`.
Bars find_bars(const CLUMP& clump, I2COORD ignored_size) {
  // Index 0 is the clump's top row, so the top is added back to report a page row.
  std::vector<int> rows(clump.box.height());
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    if (outline.box.width() <= ignored_size.x || outline.box.height() <= ignored_size.y) continue;
    outline.horizontal_profile(clump.box.top, clump.box.bottom, true, rows);
  }
  // The sign of the first outline decides for the whole clump. Without the flip, the row with the
  // most ink would count as the least.
  if (clump.first_outline()->area < 0) std::ranges::transform(rows, rows.begin(), std::negate());

  const auto first = std::ranges::max_element(rows);
  auto second = rows.begin();
  for (auto row = rows.begin(); row != rows.end(); ++row) {
    if (std::abs(row - first) >= min_bar_distance && *row > *second) second = row;
  }
  // The fullest row has no less ink than the second, so a row below half of the second is below
  // half of both.
  const auto is_gap = [&](int ink) { return ink < *second / 2; };
  return {.row = clump.box.top + static_cast<int>(first - rows.begin()),
          .ink = *first,
          .second_ink = *second,
          .separated = std::any_of(std::min(first, second), std::max(first, second), is_gap)};
}

}  // namespace

// Compares three columns at the middle with three at each quarter point, taking the thinner side.
// Sums of 15 and 15 around a middle of 12 are pinched. In a very low shape, a middle column of 3
// is enough against sides of 12, since 9 is less.
bool is_pinched_stroke(const POLY_STEP& outline, int x_height) {
  if (!has_size_of_two_dots(outline.box, x_height)) return false;
  const int width = outline.box.width();
  std::vector<int> tops(width);
  std::vector<int> bottoms(width);
  outline.tb_profile_box(outline.box, tops, bottoms);
  // A box only 3 wide is sampled around columns 0 and 2, which also asks for columns -1 and 3.
  const auto thickness = [&](int x) { return x >= 0 && x < width && bottoms[x] > tops[x] ? bottoms[x] - tops[x] : 0; };
  const auto around = [&](int x) { return thickness(x - 1) + thickness(x) + thickness(x + 1); };
  const int dots = std::min(around(width / 4), around(3 * width / 4));
  return around(width / 2) < dots || (outline.box.height() <= max_thin_dots_height && 3 * thickness(width / 2) < dots);
}

bool has_double_bar(const CLUMP& clump) {
  const I2BOX& box = clump.box;
  if (!has_profile_height(box) || box.width() < box.height()) return true;
  const Bars bars = find_bars(clump, {box.width() / 8, box.height() / 4});
  return bars.spans(box) && bars.second_ink >= bars.ink / 2 && bars.separated;
}

std::optional<int> strongest_stroke_row(const CLUMP& clump) {
  const I2BOX& box = clump.box;
  if (!has_profile_height(box) || 3 * box.height() / 2 > box.width()) return std::nullopt;
  const Bars bars = find_bars(clump, {});
  // With 40 in the fullest row, a separated second row of 30 leaves no single main stroke, but one
  // of 29 does not count.
  if (!bars.spans(box) || (bars.second_ink >= 3 * bars.ink / 4 && bars.separated)) return std::nullopt;
  return bars.row;
}

}  // namespace zelk
