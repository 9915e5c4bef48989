// Follows the white above and below the ink, and finds the places where the two come nearest.

#include "engine/recognition/chop/projection/slanted_cuts.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>
#include <utility>
#include <vector>

namespace zelk {
namespace {

constexpr int edge_columns = 2;  // at either side, where no cut may end
constexpr int min_width = 2 * edge_columns + 1;
constexpr int drift_per_search = 2;

// For each column, the lowest white row that is reached from above and the highest that is reached from below.
struct Contours {
  std::vector<int> upper;
  std::vector<int> lower;
};

// Walks on white with the ink on its right until it leaves the columns, and answers where. `note` is told of each
// position at which it is heading as it set out.
template <class Note>
I2COORD follow_ink(const segment_struct& segment, I2COORD at, I2COORD first_heading, const Note& note) {
  const auto is_ink = [&](I2COORD pixel) { return segment.is_ink(pixel.x, pixel.y); };
  for (I2COORD heading = first_heading; at.x >= 0 && at.x < segment.width;) {
    if (heading == first_heading) note(at);
    const I2COORD right(-heading.y, heading.x);
    if (is_ink(at + heading)) {
      heading = -right;
    } else if (!is_ink(at + heading + right)) {
      at += heading + right;
      heading = right;
    } else {
      at += heading;
    }
  }
  return at;
}

// Along the top from the left when `way` is 1, along the bottom from the right when it is -1. False if no ink spans the
// whole width.
template <class Note>
bool trace_contour(const segment_struct& segment, int way, const Note& note) {
  const int x = way > 0 ? 0 : segment.width - 1;
  for (int y = way > 0 ? 0 : segment.height - 1; y >= 0 && y < segment.height; y += way) {
    if (!segment.is_ink(x, y)) continue;
    const I2COORD exit = follow_ink(segment, {x, y - way}, {way, 0}, note);
    if (exit.x != x - way) return true;
    y = way > 0 ? std::max<int>(y, exit.y) : std::min<int>(y, exit.y);
  }
  return false;
}

std::optional<Contours> trace_contours(const segment_struct& segment) {
  const int margin = std::min({segment.left_margin, segment.top_margin, segment.right_margin, segment.bottom_margin});
  if (segment.width < min_width || margin == 0) return std::nullopt;
  Contours contours{std::vector(segment.width, 0), std::vector(segment.width, segment.height + 1)};
  const auto note_upper = [&](I2COORD at) { contours.upper[at.x] = std::max<int>(contours.upper[at.x], at.y); };
  const auto note_lower = [&](I2COORD at) { contours.lower[at.x] = std::min<int>(contours.lower[at.x], at.y); };
  if (!trace_contour(segment, 1, note_upper) || !trace_contour(segment, -1, note_lower)) return std::nullopt;
  return contours;
}

enum class End { upper, lower };

// The shortest cut so far; of equals, the one that lies nearest to the target.
struct ShortestCut {
  const Contours& contours;
  int doubled_target;
  int upper_x;
  int lower_x;
  int squared_length;
  int miss;

  int& column(End end) { return end == End::upper ? upper_x : lower_x; }

  void offer(int top_x, int bottom_x) {
    const int height = contours.lower[bottom_x] - contours.upper[top_x];
    if (top_x != bottom_x && height <= 0) return;
    const std::pair offered(I2COORD(top_x - bottom_x, height).squared_length(),
                            std::abs(top_x + bottom_x - doubled_target));
    if (offered >= std::pair(squared_length, miss)) return;
    std::tie(squared_length, miss) = offered;
    upper_x = top_x;
    lower_x = bottom_x;
  }

  // Keeps one end at column x and lets the other range from `first` to `last`, nearest first.
  void search(End moving, int x, int first, int last, bool with_vertical) {
    first = std::max(first, 0);
    last = std::min(last, static_cast<int>(contours.upper.size()) - 1);
    const auto offer_column = [&](int other) {
      if (other >= first && other <= last) moving == End::lower ? offer(x, other) : offer(other, x);
    };
    if (with_vertical) offer_column(x);
    for (int offset = 1; offset * offset <= squared_length; ++offset) {
      offer_column(x - offset);
      offer_column(x + offset);
    }
  }

  std::optional<ProjectionCut> checked(const segment_struct& segment) const {
    const I2COORD start(lower_x, contours.lower[lower_x]);
    const ProjectionCut cut{start, I2COORD(upper_x, contours.upper[upper_x]) - start};
    return splits_in_two(segment, cut) ? std::optional(cut) : std::nullopt;
  }
};

}  // namespace

// The two ends take turns to move, until neither wants to.
std::optional<ProjectionCut> nearest_slanted_cut(const segment_struct& segment, int count) {
  const std::optional<Contours> contours = trace_contours(segment);
  if (!contours) return std::nullopt;
  const int width = segment.width;
  const int rounding = count / 2 - 1;
  const int x = std::clamp((width + rounding) / count, 0, width - 1);
  ShortestCut cut{*contours, (2 * width + rounding) / count, x, x, (segment.height + 1) * (segment.height + 1), width};

  End moving = End::lower;
  End fixed = End::upper;
  for (int at_rest = 0; at_rest < 2; std::swap(moving, fixed)) {
    const int before = cut.column(moving);
    cut.search(moving, cut.column(fixed), before - drift_per_search, before + drift_per_search, true);
    const int after = cut.column(moving);
    if (after < edge_columns || after >= width - edge_columns) return std::nullopt;
    at_rest = after == before ? at_rest + 1 : 0;
  }
  return cut.checked(segment);
}

std::optional<ProjectionCut> narrowest_gap_cut(const segment_struct& segment, int count) {
  const int width = segment.width;
  const int character = width / count;
  const int first = std::max(character / 2, edge_columns);
  const int last = std::min(width - edge_columns, character / 2 + character) - 1;
  const std::optional<Contours> contours = trace_contours(segment);
  if (!contours || first > last) return std::nullopt;

  ShortestCut cut{*contours, width - 1, first, first, 0, width};
  int thinnest = segment.height + 1;
  for (int x = first; x <= last; ++x) {
    const int thickness = contours->lower[x] - contours->upper[x];
    if (std::pair(thickness, std::abs(2 * x + 1 - width)) >= std::pair(thinnest, cut.miss)) continue;
    thinnest = thickness;
    cut.upper_x = cut.lower_x = x;
    cut.miss = std::abs(2 * x - width);
  }
  cut.squared_length = thinnest * thinnest;
  for (int x = first; x <= last; ++x) cut.search(End::lower, x, first, last, false);

  // At the end of the range, the ink may only be tapering off.
  if (cut.upper_x == cut.lower_x && (cut.upper_x == first || cut.upper_x == last)) return std::nullopt;
  return cut.checked(segment);
}

}  // namespace zelk
