#include "engine/layout/textlines/making/clump_line_search.h"

#include <algorithm>
#include <limits>

#include "engine/layout/textlines/making/column_edges.h"
#include "engine/layout/textlines/making/line_merging.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// A speck that barely touches a line goes to the nearer one.
BOOL_THRESHOLD linesearch_break_weak_ties{"linesearch_break_weak_ties", true};
BOOL_THRESHOLD linesearch_accept_gaps{"linesearch_accept_gaps", false};  // lines that miss the clump's rows may win too
DOUBLE_THRESHOLD linesearch_tiny_overlap{"linesearch_tiny_overlap", 0.125};  // in heights of the clump
// The line must cover the clump's box, not only its band.
BOOL_THRESHOLD linesearch_cover_box{"linesearch_cover_box", true};
DOUBLE_THRESHOLD linesearch_uncovered_share{"linesearch_uncovered_share", 0.5};  // in band heights
// A tall clump counts down to the line's height only.
BOOL_THRESHOLD linesearch_cap_bottom{"linesearch_cap_bottom", false};
// Keeps a tall clump out of lines that it spans or that are far away.
BOOL_THRESHOLD linesearch_sane_heights{"linesearch_sane_heights", false};
BOOL_THRESHOLD linesearch_strict_heights{"linesearch_strict_heights", false};  // takes no tall clumps at all
DOUBLE_THRESHOLD linesearch_tall_span{"linesearch_tall_span", 3.0};  // in mean heights; a higher clump is tall
// In mean heights; a higher clump spans several lines.
DOUBLE_THRESHOLD linesearch_max_span{"linesearch_max_span", 4.0};
// The share of the usual gap that it may stand off a line.
DOUBLE_THRESHOLD linesearch_tall_reach{"linesearch_tall_reach", 0.35};
// Also measures from the middle of the clump.
BOOL_THRESHOLD linesearch_centre_distance{"linesearch_centre_distance", false};
// Prefers the line whose letters are as high.
BOOL_THRESHOLD linesearch_match_heights{"linesearch_match_heights", false};
DOUBLE_THRESHOLD linesearch_height_tolerance{"linesearch_height_tolerance", 1.5};  // for that
BOOL_THRESHOLD linesearch_ties_by_overlap{"linesearch_ties_by_overlap", false};    // or else the one that overlaps more

enum JoinBlockers { any_clump = 0, full_height_clumps = 1, no_clump = 2 };
// Which clumps between two lines keep them apart.
INT_THRESHOLD linesearch_join_blockers{"linesearch_join_blockers", any_clump};

constexpr double far_away = std::numeric_limits<int>::max();
constexpr double speck_share_of_band = 0.25;

class LineSearch {
 public:
  LineSearch(const I2BOX& box, RowRange rows, const LineReach& reach) : box_(box), rows_(rows), reach_(reach) {}

  FoundLine run(TEXT_LINE_LIST& lines) {
    TEXT_LINE_IT place = lines.begin();
    while (place && bk_line(*place)->band_bottom <= rows_.top) ++place;
    for (; place && !lies_below(*bk_line(*place)); ++place) consider(*bk_line(*place));

    if (match_ == LineMatch::several && like_height_count_ == 1) return {LineMatch::one, like_height_};
    if (same_row_ && match_ <= LineMatch::weak) return {LineMatch::none, best_};
    return {match_, best_ ? best_ : place.get()};
  }

 private:
  bool lies_below(const BK_LINE& line) const {
    return rows_.bottom <= line.band_top && rows_.bottom <= line.band_bottom - reach_.expansion;
  }
  bool reaches(const BK_LINE& line, double gap) const {
    return line.left - gap < box_.right && line.right + gap > box_.left;
  }

  void consider(BK_LINE& line) {
    const RowRange band = band_of(line);
    RowRange rows = rows_;
    if (linesearch_cap_bottom) rows.bottom = std::min(rows.bottom, rows.top + band.height());
    const double overlap = rows.overlap(band);

    if (2 * overlap <= rows_.height() && 2 * overlap <= band.height()) {
      consider_weak(line, overlap);
    } else if (can_take_clump(line)) {
      consider_clear(line, distance_to(band, rows), overlap);
      merge_neighbours(line, next_in_list<TEXT_LINE>);
      merge_neighbours(line, previous_in_list<TEXT_LINE>);
    } else {
      note_place_in_row(line);
    }
  }

  bool can_take_clump(const BK_LINE& line) const {
    return reaches(line, reach_.gap) && !behind_column_edge(line) && height_suits(line);
  }

  bool behind_column_edge(const BK_LINE& line) const {
    if (reaches(line, 0)) return false;
    return line.left >= box_.right ? column_edge_between(box_.centre_x(), line.left, rows_.top, rows_.bottom)
                                   : column_edge_between(line.right, box_.centre_x(), rows_.top, rows_.bottom);
  }

  bool height_suits(const BK_LINE& line) const {
    const bool tall = linesearch_tall_span * line.mean_height < rows_.height();
    if (linesearch_sane_heights && tall) {
      if (linesearch_max_span * line.mean_height < rows_.height()) return false;
      if (!reaches(line, linesearch_tall_reach * reach_.gap)) return false;
    }
    return !linesearch_strict_heights || (!tall && band_of(line).height() > 2 * (line.band_top - rows_.top));
  }

  double distance_to(RowRange band, RowRange rows) const {
    double distance = std::max({0.0, rows.top - band.centre(), band.centre() - rows.bottom});
    if (linesearch_centre_distance) {
      distance = std::min(distance, std::max({0.0, band.top - rows_.centre(), rows_.centre() - band.bottom}));
    }
    return distance;
  }

  void consider_clear(BK_LINE& line, double distance, double overlap) {
    if (linesearch_match_heights &&
        approximately_equal(rows_.height(), line.mean_height, linesearch_height_tolerance)) {
      if (++like_height_count_ == 1) like_height_ = line.line;
    }
    const bool first = match_ < LineMatch::one;
    match_ = first ? LineMatch::one : LineMatch::several;
    if (first || distance < best_distance_ || (distance == best_distance_ && wins_tie(line, overlap))) {
      best_ = line.line;
      best_distance_ = distance;
      best_overlap_ = overlap;
    }
  }

  bool wins_tie(const BK_LINE& line, double overlap) const {
    const bool spans_clump = reaches(line, 0);
    if (spans_clump != reaches(*bk_line(*best_), 0)) return spans_clump;
    return linesearch_ties_by_overlap && overlap > best_overlap_;
  }

  void merge_neighbours(BK_LINE& line, TEXT_LINE* (*step)(TEXT_LINE*)) {
    for (TEXT_LINE* other = step(line.line); other && band_of(line).overlap(band_of(*bk_line(*other))) > 0;) {
      TEXT_LINE* const neighbour = std::exchange(other, step(other));
      if (!lines_should_merge(line, *bk_line(*neighbour), box_.left, box_.right, reach_.gap, reach_.expansion)) {
        continue;
      }
      line.merge(*bk_line(*neighbour), reach_.expansion);
      if (best_ == neighbour) best_ = line.line;
      if (like_height_ == neighbour) like_height_ = line.line;
      take_from_list(neighbour);
    }
  }

  // An accent that barely touches two bands goes with the letter below it if that is nearer than the one above.
  bool nearer_than_best(const BK_LINE& line, double overlap) const {
    const double height = band_of(line).height();
    return best_ && std::min(overlap, best_overlap_) > 0 &&
           linesearch_tiny_overlap * height > std::max(overlap, best_overlap_) &&
           speck_share_of_band * height > rows_.height() && linesearch_break_weak_ties && !page_is_english_only() &&
           line.nearest_y_dist(box_.left, box_.right, box_.bottom) <
               bk_line(*best_)->nearest_y_dist(box_.left, box_.right, box_.top);
  }

  void consider_weak(const BK_LINE& line, double overlap) {
    const bool by_nearness = overlap <= best_overlap_;
    if (by_nearness && !nearer_than_best(line, overlap)) return;

    const RowRange band = band_of(line);
    const double uncovered = (linesearch_cover_box ? box_.height() : rows_.height()) - overlap;
    if (match_ == LineMatch::none && reaches(line, reach_.gap) &&
        linesearch_uncovered_share * band.height() >= uncovered) {
      match_ = LineMatch::weak;
    } else if (band.centre() <= rows_.centre()) {
      return;
    }
    if (!same_row_ && (match_ < LineMatch::one || by_nearness)) best_ = line.line;
    best_overlap_ = overlap;
  }

  // A new line for the clump would stand in this line's row, on the clump's side of it.
  void note_place_in_row(const BK_LINE& line) {
    if (match_ >= LineMatch::one || (same_row_ && best_ && bk_line(*best_)->right > box_.left)) return;
    same_row_ = true;
    best_ = line.right > box_.left ? line.line : next_in_list(line.line);
  }

  const I2BOX box_;
  const RowRange rows_;
  const LineReach reach_;

  LineMatch match_ = LineMatch::none;
  TEXT_LINE* best_ = nullptr;
  double best_distance_ = far_away;
  double best_overlap_ = linesearch_accept_gaps ? -far_away : 0;
  bool same_row_ = false;  // A line is level with the clump, but out of its reach.
  TEXT_LINE* like_height_ = nullptr;
  int like_height_count_ = 0;
};

bool can_block(const CLUMP& clump) {
  return linesearch_join_blockers != full_height_clumps ||
         (clump.box.top == clump.band_top && clump.box.bottom == clump.band_bottom);
}

bool lies_in_the_way(const I2BOX& obstacle, const I2BOX& box, const BK_LINE& line) {
  const bool between = (obstacle.left > box.left && obstacle.right < line.left) ||
                       (obstacle.left > line.right && obstacle.right < box.right);
  if (!between) return false;
  const RowRange band = band_of(line);
  const double overlap = band.overlap({static_cast<double>(obstacle.top), static_cast<double>(obstacle.bottom)});
  return 2 * overlap > std::min<double>(std::min(obstacle.height(), box.height()), band.height());
}

}  // namespace

FoundLine find_line_for_clump(const I2BOX& box, RowRange rows, const LineReach& reach, TEXT_LINE_LIST& lines) {
  return LineSearch(box, rows, reach).run(lines);
}

bool join_is_blocked(const CLUMP& clump, const BK_LINE& line) {
  if (linesearch_join_blockers == no_clump) return false;
  const CLUMP* other = &clump;
  if (clump.box.right > line.right) {
    while (other->previous() && other->previous()->box.bottom < clump.box.top) other = other->previous();
  }
  for (; other; other = other->next()) {
    if (other == &clump || !can_block(*other)) continue;
    if (other->box.top > clump.box.bottom) break;
    if (lies_in_the_way(other->box, clump.box, line)) return true;
  }
  return false;
}

}  // namespace zelk
