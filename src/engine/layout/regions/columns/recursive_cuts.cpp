/*
 * Divides a set of segments into columns by cutting it in turn at vertical gutters and at
 * horizontal breaks, each cut handing its parts to the other direction. Strips between gutters are
 * first searched for a gutter that a stray segment hides, then sorted by their tops and cut into
 * sections or, failing that, paragraphs. A part that neither direction divides becomes one column,
 * measured by its rows. All steps work on the caller's span in place: they reorder it and may
 * overwrite a segment, so its order means nothing afterwards.
 */
#include "engine/layout/regions/columns/recursive_cuts.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

#include "engine/layout/regions/tunables.h"
#include "host/base/arithmetic.h"
#include "host/base/band_index.h"

namespace zelk {
namespace {

using Segments = std::span<COLUMN>;

constexpr int min_gap = 5;
// A group of very few segments is cut off only by a gap wider than this.
constexpr int sure_gutter = 30;
constexpr int few_segments = 5;
constexpr int min_parted_rows = 2;
constexpr int max_parted_rows = 5;
constexpr int min_width_times_rows = 100;
// The spaces of fixed-pitch text are wide, so a gutter must be wider still. In line heights.
constexpr double fixed_pitch_gutter = 1.0;
constexpr double chinese_fixed_pitch_gutter = 0.85;
constexpr int overlap_reach_inches = 3;

// In typical row gaps.
constexpr int section_break = 10;
constexpr int paragraph_break = 3;

constexpr int hidden_gutter_min_rows = 21;
constexpr int hidden_gutter_min_edges = 11;
constexpr int hidden_gutter_min_side = 10;
constexpr int hidden_gutter_steps_per_inch = 15;
constexpr int hidden_gutter_first_step = 5;
constexpr std::array hidden_gutter_places{0.5, 0.33, 0.66, 0.25, 0.75};
constexpr double hidden_gutter_place_ratio = 1.1;

int middle_row(const COLUMN& segment) { return segment.box.top + segment.box.height() / 2; }

// The rows of segments that are sorted by their tops. A row is measured by its first segment.
struct Rows {
  // Needs at least one segment. A new row opens when a segment starts below the middle of the
  // row's first one: after a first segment from 100 to 120, a top of 112 opens a row and a top of
  // 108 does not. The gap to the row above is then -8, so gaps can be negative.
  explicit Rows(Segments segments) : line_heights(segments.front().line_height) {
    int middle = middle_row(segments.front());
    int bottom = middle;
    for (const COLUMN& segment : segments) {
      if (segment.box.top < middle) bottom = std::max<int>(bottom, segment.box.bottom);
    }
    for (const COLUMN& segment : segments) {
      if (segment.box.top > middle) {
        middle = middle_row(segment);
        open_row(segment, segment.box.top - bottom);
      }
      bottom = std::max<int>(bottom, segment.box.bottom);
      area += segment.area;
      if (segment.fixed_pitch) fixed_pitch_area += segment.area;
      bounds |= segment.box;
    }
  }

  void open_row(const COLUMN& first, int gap) {
    ++count;
    gaps += gap;
    max_gap = std::max(max_gap, gap);
    line_heights += first.line_height;
    later_heights += first.box.height();
  }

  // Leaves out the largest gap, which may be the very break that is looked for. Four rows with
  // gaps of 10, 12 and 60 give (82 - 60) / 3 = 7. The cap by the row heights keeps widely spaced
  // rows from raising the limits derived from this.
  int typical_gap() const {
    if (count == 1) return min_gap;
    return std::min(std::max((gaps - max_gap) / (count - 1), min_gap), later_heights / count);
  }

  bool has_fixed_pitch() const { return 2 * fixed_pitch_area > area; }

  std::unique_ptr<COLUMN> as_column() const {
    auto column = std::make_unique<COLUMN>(bounds);
    column->line_num = count;
    // Here the largest gap counts too. A single row has no gap, so its height stands in, which
    // gives the later merging of stacked columns a distance to measure by.
    column->line_gap = count > 1 ? gaps / (count - 1) : bounds.height();
    column->line_height = line_heights / count;
    column->area = area;
    return column;
  }

  I2BOX bounds;
  int count = 1;
  int gaps = 0;
  int max_gap = 0;
  int line_heights;
  int later_heights = 0;  // Of all rows but the first.
  int area = 0;
  int fixed_pitch_area = 0;
};

// In its first pass, a set that one direction does not divide is still offered to the other.
enum class Pass { first, later };

// The recursion ends because a set goes back to the first pass only after it was really divided.
// An undivided set moves from the first pass to the later one, where it becomes a column.
class Cutter {
 public:
  Cutter(COLUMN_LIST& columns, const ColumnCutting& page) : columns_(columns), page_(page) {}

  void cut_at_gutters(Segments segments, Pass pass) {
    if (segments.empty()) return;
    // Rows are measured before the sort by left edges, as they depend on the order of the tops.
    const Rows rows(segments);
    merge_sort(segments, compare_record_left);

    int start = 0;
    int right = segments.front().box.left;
    for (int i = 0; i < std::ssize(segments); ++i) {
      if (i > start && is_gutter(segments, start, i, right, rows)) {
        hand_on_strip(segments.subspan(start, i - start), rows, pass);
        start = i;
      }
      // The farthest right edge so far, not that of the previous segment, since a long line may
      // reach over several short ones that start after it.
      right = std::max<int>(right, segments[i].box.right);
    }
    if (start > 0 || pass == Pass::first) {
      hand_on_strip(segments.subspan(start), rows, pass);
    } else {
      columns_.push_back(rows.as_column());
    }
  }

 private:
  // A listing may stand on a page of proportional type.
  bool has_fixed_pitch(const Rows& rows) const { return page_.fixed_pitch || rows.has_fixed_pitch(); }

  double gap_factor(const Rows& rows) const {
    if (!has_fixed_pitch(rows)) return 0;
    return page_.flags.has_any(chinese_parse) ? chinese_fixed_pitch_gutter : fixed_pitch_gutter;
  }

  // The more rows there are, the narrower a gap that is no accident.
  bool is_gutter(Segments segments, int start, int i, int right, const Rows& rows) const {
    const COLUMN& next = segments[i];
    const int gap = next.box.left - right;
    const int line_height = std::max(next.line_height, segments[i - 1].line_height);
    const bool parts_few = i - start == 1 || std::ssize(segments) - i <= few_segments;
    const bool is_wide = gap > std::max({2 * next.box.height() / rows.count, 2 * line_height / rows.count, min_gap}) &&
                         gap > line_height * gap_factor(rows);
    const bool strip_is_wide = next.box.right - segments[start].box.left > min_width_times_rows / rows.count;
    if (!is_wide || !strip_is_wide) return false;
    return gap > sure_gutter || (!parts_few && parts_many_rows(segments.subspan(start), i - start, right, rows));
  }

  // Where text flows round a picture, only the lines above and below it reach across, and one of their spaces may lie
  // in line with its edge.
  static bool parts_many_rows(Segments segments, int left_count, int right, const Rows& rows) {
    if (rows.count < 2 * min_parted_rows) return true;
    const int line_height = segments[left_count].line_height;
    const int left = segments[left_count].box.left;
    std::vector<const I2BOX*> ends;
    BandIndex end_rows;
    for (const COLUMN& segment : segments.first(left_count)) {
      if (segment.box.right < right - 3 * line_height) continue;
      ends.push_back(&segment.box);
      end_rows.add(segment.box.top, segment.box.bottom);
    }
    int parted = 0;
    for (const COLUMN& segment : segments.subspan(left_count)) {
      const I2BOX& box = segment.box;
      // The segments are sorted by their left edges, so the rest start even farther from the gap.
      if (box.left > left + line_height) break;
      parted += end_rows.any_near(box.top, box.bottom, [&](int place) { return box.v_overlap(*ends[place]) > 0; });
      if (parted == max_parted_rows) return true;
    }
    return 2 * parted >= rows.count;
  }

  void hand_on_strip(Segments strip, const Rows& rows, Pass pass) {
    // A count of 0 leaves the first part empty, which is skipped, and the whole strip goes on as
    // the second.
    const int left_count =
        page_.textual_pdf || has_fixed_pitch(rows) ? 0 : find_hidden_gutter(strip, rows.count, page_.dpi);
    cut_at_breaks(strip.first(left_count), pass);
    cut_at_breaks(strip.subspan(left_count), pass);
  }

  void cut_at_breaks(Segments segments, Pass pass) {
    if (segments.empty()) return;
    // Has to be read while the strip is still in order of left edges; the sort by tops below loses
    // it.
    const Sides sides{segments.front().box.left, segments.back().box.right};
    merge_sort(segments, compare_box_top);
    const Rows rows(segments);
    if (!cut_into_sections(segments, rows.typical_gap())) cut_into_paragraphs(segments, rows, sides, pass);
  }

  // Compares each line height with the mean of the section so far, so a slow drift is tolerated
  // but a jump is not. With a typical gap of 7, white of more than 70 also starts a section.
  // Returns false, with nothing handed on, when there is no break.
  bool cut_into_sections(Segments segments, int typical_gap) {
    int start = 0;
    int bottom = segments.front().box.bottom;
    int line_heights = segments.front().line_height;
    for (int i = 1; i < std::ssize(segments); ++i) {
      const COLUMN& next = segments[i];
      if (next.box.top - bottom > section_break * typical_gap ||
          std::abs(next.line_height - line_heights / (i - start)) > regntidy_column_heightdiff) {
        cut_at_gutters(segments.subspan(start, i - start), Pass::first);
        start = i;
        line_heights = 0;
      }
      bottom = std::max<int>(bottom, next.box.bottom);
      line_heights += next.line_height;
    }
    if (start > 0) cut_at_gutters(segments.subspan(start), Pass::first);
    return start > 0;
  }

  struct Sides {
    int left;
    int right;
  };

  // The search is binary, so the overlap boxes must be sorted by their bottoms. Null when none
  // ends at `y` or below.
  const I2BOX* overlap_ending_below(int y) const {
    const auto found = std::ranges::lower_bound(page_.overlap_boxes, y, {}, &I2BOX::bottom);
    return found == page_.overlap_boxes.end() ? nullptr : &*found;
  }

  // One side near the overlap's is enough: at 300 dpi, within 900 pixels. Overlaps elsewhere on
  // the page do not cut this text.
  bool has_ended_above(const I2BOX* overlap, int y, Sides sides) const {
    return overlap && y > overlap->bottom &&
           std::min(std::abs(sides.left - overlap->left), std::abs(sides.right - overlap->right)) <
               overlap_reach_inches * page_.dpi;
  }

  // Neighbouring lines are compared here, not means, and a typical gap of 7 makes any white over
  // 21 a break. In the first pass the end of an overlap box cuts as well, because the layout may
  // change below it.
  void cut_into_paragraphs(Segments segments, const Rows& rows, Sides sides, Pass pass) {
    const I2BOX* overlap = overlap_ending_below(segments.front().box.top);
    int start = 0;
    int bottom = segments.front().box.bottom;
    for (int i = 1; i < std::ssize(segments); ++i) {
      const COLUMN& next = segments[i];
      if (next.box.top - bottom > paragraph_break * rows.typical_gap() ||
          !approximately_equal(segments[i - 1].line_height, next.line_height, regntidy_column_heightratio) ||
          (rows.count > 1 && pass == Pass::first && has_ended_above(overlap, next.box.top, sides))) {
        // The next paragraph is measured against the first overlap that ends at its top or below.
        overlap = overlap_ending_below(next.box.top);
        cut_at_gutters(segments.subspan(start, i - start), Pass::later);
        start = i;
      }
      bottom = std::max<int>(bottom, next.box.bottom);
    }
    if (start > 0 || pass == Pass::first) {
      cut_at_gutters(segments.subspan(start), Pass::later);
    } else {
      // Nothing was cut off, so `rows` still describes exactly these segments.
      columns_.push_back(rows.as_column());
    }
  }

  COLUMN_LIST& columns_;
  const ColumnCutting& page_;
};

// A segment that starts at `x` does not cross it, while one that ends there does.
bool crosses(const COLUMN& segment, int x) { return segment.box.left < x && x <= segment.box.right; }

// Many segments end in the window, and at most one runs through it.
bool looks_like_gutter(Segments segments, int from, int to) {
  int covering = 0;
  int edges = 0;
  for (const COLUMN& segment : segments) {
    const I2BOX& box = segment.box;
    if (box.left > to) break;
    if (box.right < from) continue;
    const bool runs_through = box.left < from && box.right > to;
    const bool lies_within = box.left > from && box.right < to;
    // A segment wholly inside the window counts against a gutter just like one that runs through,
    // since both put text where white is expected.
    ++(runs_through || lies_within ? covering : edges);
  }
  return edges >= hidden_gutter_min_edges && covering <= 1;
}

struct Crossing {
  int x;
  int count;
};

Crossing min_crossed(Segments segments, int from, int to) {
  // The starting count is higher than any real one, so the first place tried replaces it. Ties
  // keep the leftmost place.
  Crossing best{from, static_cast<int>(segments.size()) + 1};
  for (int x = from; x < to; x += 2) {
    const auto count = std::ranges::count_if(segments, [&](const COLUMN& segment) { return crosses(segment, x); });
    if (count < best.count) best = {x, static_cast<int>(count)};
  }
  return best;
}

// With equal margins the sum of the sides is the page width, so the places are shares of it. For
// bounds from 200 to 2200 the sum is 2400, and a gutter near 1200 or 792 is accepted.
bool is_usual_gutter_place(int x, int sum_of_sides) {
  return std::ranges::any_of(hidden_gutter_places, [&](double place) {
    return approximately_equal(x, static_cast<int>(place * sum_of_sides), hidden_gutter_place_ratio);
  });
}

}  // namespace

// Appends to `columns`; an empty span adds nothing.
void cut_segments_into_columns(COLUMN_LIST& columns, std::span<COLUMN> segments, const ColumnCutting& page) {
  Cutter(columns, page).cut_at_gutters(segments, Pass::first);
}

// Expects the segments sorted by their left edges and returns how many lie left of the gutter, or
// 0 if there is none. At 300 dpi the window is 40 pixels wide and moves by 20, beginning 100 from
// the left edge. Both sides need at least ten segments, so a margin note is not split off.
int find_hidden_gutter(std::span<COLUMN> segments, int rows, int dpi) {
  if (rows < hidden_gutter_min_rows || segments.empty()) return 0;
  I2BOX bounds;
  for (const COLUMN& segment : segments) bounds |= segment.box;

  const int step = std::max(dpi / hidden_gutter_steps_per_inch, 1);
  for (int from = bounds.left + hidden_gutter_first_step * step; from < segments.back().box.left; from += step) {
    const int to = from + 2 * step;
    if (!looks_like_gutter(segments, from, to)) continue;
    const Crossing gutter = min_crossed(segments, from, to);
    if (gutter.count > 1 || !is_usual_gutter_place(gutter.x, bounds.left + bounds.right)) continue;
    const auto left_count = std::ranges::count_if(segments, [&](const COLUMN& s) { return s.box.left <= gutter.x; });
    if (std::min(left_count, std::ssize(segments) - left_count) < hidden_gutter_min_side) continue;

    for (int i = 1; i < left_count; ++i) {
      // A segment that reaches across the gutter would stretch the left column over the right one.
      // It is replaced by a copy of its predecessor, which keeps the count and the order by left
      // edges intact. The first segment has no predecessor and stays as it is.
      if (crosses(segments[i], gutter.x) && segments[i].box.right >= to) segments[i] = segments[i - 1];
    }
    return static_cast<int>(left_count);
  }
  return 0;
}

}  // namespace zelk
