// Finds humps among the points of one lower segment, taken from left to right.

#include "engine/layout/rules/cutter/hump_cutting.h"

#include <algorithm>
#include <cstdlib>

namespace zelk {
namespace {

// Columns beside a gap in the line in which its thickness is looked at.
INT_THRESHOLD touchline_touchchar_DistanceFromGap{"touchline_touchchar_DistanceFromGap", 5};
// Columns over which that is averaged.
INT_THRESHOLD touchline_touchchar_MeanCalculatingLength{"touchline_touchchar_MeanCalculatingLength", 25};
// Pixels; a smaller bump is the line's own.
INT_THRESHOLD touchline_touchchar_MinHupSize{"touchline_touchchar_MinHupSize", 5};

constexpr int min_character_steps = 30;
constexpr int shoulder_steps = 10;
// In rows. More than this is deep enough at once, less never is, and exactly this sends the hump
// through the further tests in `is_deep_enough`.
constexpr int shallow_depth = 2;
constexpr int min_shallow_width = 5;

// Indexes of two points.
struct HumpStretch {
  // Both are included. They count places from the left of the segment and are not the step indexes
  // of the outline.
  int left;
  int right;
};

class HumpFinder {
 public:
  HumpFinder(const LevelEdge& edge, const LINE_SEGMENT& segment)
      : edge_(edge), segment_(segment), places_(edge.places_from_left(segment)) {}

  // `gap` holds the columns of the character.
  std::optional<HumpStretch> find(Extent gap) const {
    const std::optional<HumpStretch> range = search_range(gap);
    const std::optional<HumpStretch> hump = range ? max_hump(*range) : std::nullopt;
    if (!hump) return std::nullopt;
    // The hump starts at its first deep point, so its ends are moved out to the edge before the
    // depth is judged.
    const HumpStretch whole{shoulder(hump->left, -1), shoulder(hump->right, 1)};
    return is_deep_enough(whole, gap) ? std::optional(whole) : std::nullopt;
  }

  ChainPlace place(int index) const { return places_[index]; }

 private:
  int x(int index) const { return places_[index].point.x; }
  int y(int index) const { return places_[index].point.y; }
  int last() const { return static_cast<int>(places_.size()) - 1; }

  // The columns of the gap with a margin, which only the outermost segments may lack.
  std::optional<Extent> window(Extent gap) const {
    Extent columns{gap.low - touchline_touchchar_DistanceFromGap, gap.high + touchline_touchchar_DistanceFromGap};
    // With a gap from 100 to 120 the columns are 95 to 125. A segment that starts at 97 fails the
    // test below, unless it is the edge's first: then the left margin is dropped and 97 < 100
    // passes.
    if (columns.low <= x(0) && &segment_ == edge_.segments().front()) columns.low = gap.low;
    if (columns.high >= x(last()) && &segment_ == edge_.segments().back()) columns.high = gap.high;
    return x(0) < columns.low && columns.high < x(last()) ? std::optional(columns) : std::nullopt;
  }

  std::optional<HumpStretch> search_range(Extent gap) const {
    const std::optional<Extent> columns = window(gap);
    if (!columns) return std::nullopt;
    HumpStretch range{0, last()};
    while (range.left < last() && x(range.left) < columns->low) ++range.left;
    while (range.right > 0 && x(range.right) > columns->high) --range.right;
    if (range.left == last() || range.right == 0) return std::nullopt;

    const int reach = touchline_touchchar_MeanCalculatingLength;
    // Widens the range by half the reach, or half way to the segment's end if that lies within
    // reach: from x = 95 with a reach of 25 it goes back to (70 + 95) / 2 = 82, but to 90 if the
    // segment starts at 85.
    const int leftmost = (std::max(x(0), x(range.left) - reach) + x(range.left)) / 2;
    const int rightmost = (std::min(x(last()), x(range.right) + reach) + x(range.right)) / 2;
    while (range.left > 0 && x(range.left) > leftmost) --range.left;
    while (range.right < last() && x(range.right) < rightmost) ++range.right;
    return range;
  }

  // Sums the depths over each run of points more than one pixel below the fitted line and keeps
  // the largest sum. Depths of 0, 2, 3, 2, 0 give 7, which beats the minimum of 5, and a stretch
  // from the first 2 to the last 0. A run still open at the end of the range does not count.
  std::optional<HumpStretch> max_hump(HumpStretch range) const {
    std::optional<HumpStretch> best;
    double best_area = touchline_touchchar_MinHupSize;
    double area = 0;
    for (int first = range.left, i = range.left; i <= range.right; ++i) {
      const double depth = y(i) - double{edge_.y_at(x(i))};
      if (depth > 1) {
        area += depth;
        continue;
      }
      if (area > best_area) {
        best_area = area;
        best = HumpStretch{first, i};
      }
      area = 0;
      first = i + 1;
    }
    return best;
  }

  // The highest point at or a little beyond an end of the hump.
  int shoulder(int end, int outwards) const {
    const int limit = std::clamp(end + outwards * shoulder_steps, 0, last());
    int highest = end;
    for (int i = end; i != limit + outwards; i += outwards) {
      // Smaller y is higher. On a tie the point nearer the hump stays, so the cut takes no more of
      // the edge than it must.
      if (y(i) < y(highest)) highest = i;
    }
    return highest;
  }

  // A shallow hump must be steep-sided, and not just a long sag beside the character.
  bool is_deep_enough(HumpStretch hump, Extent gap) const {
    Extent rows;
    for (int i = hump.left; i <= hump.right; ++i) rows.include(y(i));
    if (rows.high - rows.low != shallow_depth) return rows.high - rows.low > shallow_depth;

    const int width = x(hump.right) - x(hump.left);
    const bool beside_gap = x(hump.right) < gap.low || x(hump.left) > gap.high;
    if (std::abs(width) < min_shallow_width || (beside_gap && width > gap.high - gap.low)) return false;
    // The first and the last step must not lead to the right, so both sides begin upright.
    if (x(hump.left + 1) > x(hump.left) || x(hump.right) > x(hump.right - 1)) return false;
    int vertical_steps = 0;
    for (int i = hump.left + 1; i < hump.right - 1; ++i) vertical_steps += x(i) == x(i + 1);
    return vertical_steps >= shallow_depth;
  }

  const LevelEdge& edge_;
  const LINE_SEGMENT& segment_;
  std::vector<ChainPlace> places_;
};

}  // namespace

void cut_humps(const LevelEdge& lower, const LevelEdge& upper) {
  LINE_SEGMENT* below = lower.segments().front();
  for (auto left = upper.segments().begin(); left && !left.at_last(); ++left) {
    const Extent gap{upper.right_end(*left).x, upper.left_end(*left[1]).x};
    // Neighbours on different outlines have no chain gap; they count as far enough apart for a
    // character.
    if (gap.low == gap.high || upper.chain_gap(*left, *left[1]).value_or(min_character_steps) < min_character_steps) {
      continue;
    }
    while (below && lower.right_end(*below).x < gap.low) below = next_in_list(below);
    // Later gaps lie further right still, so no lower segment can reach them either.
    if (!below) return;
    const HumpFinder finder(lower, *below);
    if (const std::optional<HumpStretch> hump = finder.find(gap)) {
      // Fetched before the cut, which may delete `below`.
      LINE_SEGMENT* following = next_in_list(below);
      LINE_SEGMENT* remaining = lower.cut_segment(*below, finder.place(hump->left), finder.place(hump->right));
      // The loop above steps past this part if the next gap lies beyond it.
      below = remaining ? remaining : following;
    }
  }
}

}  // namespace zelk
