// The cuts leave a column in pieces wherever the white runs deep into it: beside a heading, at the end of a paragraph,
// down a river between the words.
//
// The surest pieces are merged first. Each merge may show that two others belong together, so the steps for
// neighbours repeat until nothing changes; pieces above each other come last, when their widths are known. A gap counts
// as a gutter unless something else spans it. Columns that stay small, sparse or alone are dropped in the end.

#include "engine/layout/regions/columns/column_merge.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <utility>
#include <vector>

#include "engine/layout/regions/columns/column_pairs.h"
#include "engine/layout/regions/columns/column_stacks.h"
#include "host/base/arithmetic.h"
#include "host/base/band_index.h"

namespace zelk {
namespace {

constexpr int max_line_height_difference = 20;
constexpr double row_overlap_share = 0.6;
// Of the narrower of two pieces, how much the other must cover to be in one column with it.
constexpr double overlapping_width_share = 0.9;
// How far a bridging column may stop short of the piece on either side.
constexpr int bridge_slack = 3;
constexpr int wide_bridge_slack = 40;
constexpr int max_continuation_gap = 30;
constexpr int max_continuation_height_difference = 5;
constexpr double min_continuation_width_share = 0.8;

// Ratios within which two widths or line heights count as equal.
constexpr double like_width_ratio = 1.2;
constexpr double beside_height_ratio = 1.8;

// The share of its box that a column's text must fill.
constexpr double min_density = 0.2;
constexpr double min_short_column_density = 0.3;
constexpr int short_column_lines = 7;

int larger_line_height(const COLUMN& a, const COLUMN& b) { return std::max(a.line_height, b.line_height); }

bool share_rows(const COLUMN& a, const COLUMN& b) {
  return a.box.v_overlap(b.box) >= row_overlap_share * std::max(a.box.height(), b.box.height());
}

// Pieces of many lines are taken for columns of their own unless one is short, and they are close and unlike in width.
bool look_like_true_columns(const COLUMN& a, const COLUMN& b) {
  constexpr int many_lines_together = 8;
  constexpr int many_lines_each = 6;
  constexpr double gutter_line_heights = 0.7;
  if (a.line_num + b.line_num < many_lines_together) return false;
  return std::min(a.line_num, b.line_num) >= many_lines_each ||
         -a.box.h_overlap(b.box) >= gutter_line_heights * smaller_line_height(a, b) ||
         approximately_equal(a.box.width(), b.box.width(), like_width_ratio);
}

bool sticks_out_sideways(const I2BOX& box, const I2BOX& of) {
  constexpr double max_widening = 0.2;
  return (of | box).width() - of.width() > max_widening * of.width();
}

void take_in_same_line(COLUMN& column, const COLUMN& piece) {
  take_in(column, piece);
  column.line_gap = column.box.height();
}

void take_in_same_rows(COLUMN& column, const COLUMN& piece) {
  take_in(column, piece);
  column.line_num = std::max(column.line_num, piece.line_num);
}

// A list's columns, each with the others that it may belong together with. Most pairs lie far apart, yet all would be
// asked again after every merge. Places are those in the list, and a column that has been merged leaves its own empty.
class Neighbourhood {
 public:
  Neighbourhood(COLUMN_LIST& columns, int dpi) : columns_(columns), dpi_(dpi), members_(columns.pointers()) {
    BandIndex rows;
    for (const COLUMN* column : members_) {
      vicinities_.push_back(vicinity_of(*column));
      rows.add(column->box.top, column->box.bottom);
    }
    for (int place = 0; place < size(); ++place) {
      const I2BOX& box = vicinities_[place].box;
      near_.push_back(is_tall(box) ? places_near(place)
                                   : places_near(place, rows.near(box.top - dpi_ / 2, box.bottom + dpi_ / 2)));
    }
  }

  int size() const { return static_cast<int>(members_.size()); }
  int next(int place) const {
    do ++place;
    while (place < size() && !members_[place]);
    return place;
  }
  COLUMN& operator[](int place) const { return *members_[place]; }

  // The place of the first neighbour that passes the test, or -1.
  template <class Test>
  int find(int place, Test test) const {
    const auto found =
        std::ranges::find_if(near_[place], [&](int other) { return members_[other] && test(*members_[other]); });
    return found == near_[place].end() ? -1 : *found;
  }

  // Due when the column at `place` has taken in the other, which is deleted.
  void note_merge(int place, int merged) {
    columns_.erase(std::exchange(members_[merged], nullptr));
    vicinities_[place] = vicinity_of(*members_[place]);
    near_[place] = places_near(place);
    for (const int other : near_[place]) {
      const auto at = std::ranges::lower_bound(near_[other], place);
      if (at == near_[other].end() || *at != place) near_[other].insert(at, place);
    }
  }

 private:
  struct Vicinity {
    I2BOX box;
    int reach;  // To the side. No test accepts a wider gap.
  };

  Vicinity vicinity_of(const COLUMN& column) const {
    return {column.box, std::max({dpi_ / 10, 2 * column.box.height(), column.line_height})};
  }
  bool is_tall(const I2BOX& box) const { return box.height() > 2 * dpi_; }
  bool are_near(const Vicinity& a, const Vicinity& b) const {
    return -a.box.h_overlap(b.box) <= std::max(a.reach, b.reach) &&
           (a.box.v_overlap(b.box) > -dpi_ / 2 || (is_tall(a.box) && is_tall(b.box)));
  }

  std::vector<int> places_near(int place) const { return places_near(place, std::views::iota(0, size())); }
  std::vector<int> places_near(int place, std::ranges::range auto candidates) const {
    std::vector<int> found;
    for (const int other : candidates) {
      if (other != place && members_[other] && are_near(vicinities_[place], vicinities_[other])) found.push_back(other);
    }
    return found;
  }

  COLUMN_LIST& columns_;
  int dpi_;
  std::vector<COLUMN*> members_;
  std::vector<Vicinity> vicinities_;
  std::vector<std::vector<int>> near_;
};

class ColumnMerger {
 public:
  ColumnMerger(COLUMN_LIST& columns, std::span<const I2BOX> rules, int dpi)
      : columns_(columns), rules_(rules), dpi_(dpi) {}

  void merge_pieces() {
    merge_pairs<&ColumnMerger::are_one_line>(take_in_same_line, Partners::all);
    for (bool merged = true; merged;) {
      merge_pairs<&ColumnMerger::overlap_or_continue>(take_in_lines, Partners::first);
      merged = merge_pairs<&ColumnMerger::are_short_neighbours>(take_in_same_rows, Partners::first);
      merged |= merge_pairs<&ColumnMerger::are_halves>(take_in, Partners::all);
    }
    merge_pairs<&ColumnMerger::are_narrow_and_tall>(take_in, Partners::first);
    merge_stacked_columns(columns_, rules_, dpi_);
  }

 private:
  using PairTest = bool (ColumnMerger::*)(const COLUMN&, const COLUMN&) const;
  enum class Partners { first, all };

  // A merge may suit columns that were passed already, so the walk then goes on from the top: behind the first.
  template <PairTest belong_together>
  bool merge_pairs(void (*merge)(COLUMN&, const COLUMN&), Partners partners) {
    bool merged_any = false;
    Neighbourhood columns(columns_, dpi_);
    for (int place = columns.next(-1); place < columns.size(); place = columns.next(place)) {
      const int growing = place;
      COLUMN& column = columns[growing];
      const auto is_partner = [&](const COLUMN& b) { return (this->*belong_together)(column, b); };
      for (int partner; (partner = columns.find(growing, is_partner)) >= 0;) {
        merge(column, columns[partner]);
        columns.note_merge(growing, partner);
        merged_any = true;
        place = columns.next(-1);
        if (partners == Partners::first) break;
      }
    }
    return merged_any;
  }

  template <class Test>
  bool any_third(const COLUMN& a, const COLUMN& b, Test test) const {
    return std::ranges::any_of(columns_, [&](const COLUMN& c) { return &c != &a && &c != &b && test(c); });
  }

  // A column nearby spans the gap between the two, which is therefore no gutter.
  bool gap_is_bridged(const COLUMN& left, const COLUMN& right, int reach, int right_slack) const {
    return any_third(left, right, [&](const COLUMN& bridge) {
      return bridge.box.v_overlap(left.box) > -reach && bridge.box.left - bridge_slack < left.box.right &&
             right.box.left < bridge.box.right + right_slack;
    });
  }

  bool are_one_line(const COLUMN& a, const COLUMN& b) const {
    constexpr int max_gap_heights = 2;
    constexpr int bridge_reach_gaps = 3;
    if (a.line_num != 1 || b.line_num != 1 || b.box.left < a.box.left) return false;
    const bool close = -a.box.h_overlap(b.box) < max_gap_heights * std::max(a.box.height(), b.box.height());
    return close && share_rows(a, b) && gap_is_bridged(a, b, bridge_reach_gaps * a.line_gap, bridge_slack);
  }

  bool overlap_or_continue(const COLUMN& a, const COLUMN& b) const {
    return a.box.h_overlap(b.box) >= -dpi_ / 10 && a.box.v_overlap(b.box) > -dpi_ / 2 && are_one_column(a, b);
  }

  bool are_one_column(const COLUMN& a, const COLUMN& b) const {
    const int shared_rows = a.box.v_overlap(b.box);
    const bool overlap = a.box.contains(b.box) || b.box.contains(a.box) ||
                         (shared_rows >= 0 && a.box.h_overlap(b.box) > overlapping_width_share * narrower_width(a, b));
    if (!overlap && std::max(left_offset(a, b), right_offset(a, b)) >= dpi_ / 10) return false;
    if (std::abs(a.line_height - b.line_height) >= max_line_height_difference || rule_between_columns(rules_, a, b)) {
      return false;
    }
    const I2BOX both = a.box | b.box;
    return !any_third(a, b, [&](const COLUMN& other) {
      if (!other.box.overlaps(both) || both.contains(other.box)) return false;
      return columns_are_table_twins(a, other) || columns_are_table_twins(b, other) ||
             sticks_out_sideways(other.box, both);
    });
  }

  bool are_short_neighbours(const COLUMN& a, const COLUMN& b) const {
    constexpr double min_shared_height = 0.9;
    if (std::max(a.line_num, b.line_num) > few_lines) return false;
    const bool level = a.box.v_overlap(b.box) > min_shared_height * b.box.height();
    const bool close = -2 * a.box.h_overlap(b.box) < smaller_line_height(a, b);
    return level && close && !rule_between_columns(rules_, a, b) &&
           !any_third(a, b, [&](const COLUMN& other) { return other.box.overlaps(a.box | b.box); });
  }

  // The two sides of a river of white.
  bool are_halves(const COLUMN& a, const COLUMN& b) const {
    const int gap = -a.box.h_overlap(b.box);
    if (b.box.left < a.box.left || gap >= larger_line_height(a, b) || !share_rows(a, b)) return false;
    if (look_like_true_columns(a, b)) return false;
    return approximately_equal(a.line_height, b.line_height, beside_height_ratio) &&
           gap_is_bridged(a, b, a.box.height(), wide_bridge_slack);
  }

  bool are_narrow_and_tall(const COLUMN& a, const COLUMN& b) const {
    return b.box.left >= a.box.left && a.box.h_overlap(b.box) > -larger_line_height(a, b) &&
           std::max(a.box.width(), b.box.width()) < dpi_ / 2 && std::min(a.box.height(), b.box.height()) > 2 * dpi_;
  }

  COLUMN_LIST& columns_;
  std::span<const I2BOX> rules_;
  int dpi_;
};

// Those that float over a wide column stay behind.
void admit_free_floaters(COLUMN_LIST& floating, COLUMN_LIST& main, int dpi) {
  constexpr double wide_column_inches = 1.5;
  for (COLUMN* floater : floating.pointers()) {
    const auto lies_under = [&](const COLUMN& c) {
      return c.box.overlaps(floater->box) && c.box.width() > wide_column_inches * dpi;
    };
    if (std::ranges::none_of(main, lies_under)) main.push_back(take_from_list(floater));
  }
}

// A column that was merged from pieces side by side is judged by the mean width of those.
bool is_made_of_narrow_strips(const COLUMN& column, int dpi) {
  constexpr double text_share = 0.9;  // The rest lies between the strips.
  const int height = column.box.height();
  if (height <= dpi / 2) return false;
  const double strip_width = text_share * height / std::max(column.summed_height, height) * column.box.width();
  return strip_width < min_column_inches * dpi;
}

void drop_small_columns(COLUMN_LIST& columns, int dpi) {
  for (COLUMN& column : columns) column.part_of_table |= is_made_of_narrow_strips(column, dpi);
  columns.erase_if([&](const COLUMN& column) {
    const bool is_small = column.box.height() < dpi / 2 || column.box.width() < min_column_inches * dpi;
    return (is_small && !column.part_of_table) || column.line_num < min_column_lines;
  });
}

bool continues_column(const COLUMN& a, const COLUMN& b, int dpi) {
  const int gap = -a.box.v_overlap(b.box);
  return gap > 0 && gap < max_continuation_gap &&
         a.box.h_overlap(b.box) > min_continuation_width_share * std::max(a.box.width(), b.box.width()) &&
         (a.box | b.box).width() - narrower_width(a, b) < dpi / 4 &&
         std::abs(a.line_height - b.line_height) < max_continuation_height_difference;
}

void join_long_columns(COLUMN_LIST& columns, int dpi) {
  for (COLUMN& a : columns) {
    for (COLUMN& b : columns) {
      if (&a == &b || std::min(a.line_num, b.line_num) <= min_column_lines || !continues_column(a, b, dpi)) continue;
      take_in(a, b);
      a.line_num += std::exchange(b.line_num, 0);
    }
  }
  columns.erase_if([](const COLUMN& column) { return column.line_num == 0; });
}

bool is_sparse(const COLUMN& column) {
  const double density = static_cast<double>(column.area) / std::max(column.box.area(), 1);
  return !column.part_of_table &&
         density < (column.line_num <= short_column_lines ? min_short_column_density : min_density);
}

bool stand_side_by_side(const COLUMN& a, const COLUMN& b) { return &a != &b && a.box.v_overlap(b.box) > 0; }

void mark_isolated_narrow_columns(COLUMN_LIST& columns, int dpi) {
  for (COLUMN& column : columns) {
    const auto is_neighbour = [&](const COLUMN& other) {
      return stand_side_by_side(column, other) && std::min(std::abs(column.box.left - other.box.right),
                                                           std::abs(column.box.right - other.box.left)) < dpi / 3;
    };
    if (column.box.width() <= 2 * min_column_inches * dpi && std::ranges::none_of(columns, is_neighbour)) {
      column.part_of_table = true;
    }
  }
}

bool has_several_text_columns(const COLUMN_LIST& columns) {
  return std::ranges::any_of(columns, [&](const COLUMN& a) {
    return !a.part_of_table &&
           std::ranges::any_of(columns, [&](const COLUMN& b) { return !b.part_of_table && stand_side_by_side(a, b); });
  });
}

}  // namespace

void merge_columns(COLUMN_LIST& aligned, COLUMN_LIST& floating, COLUMN_LIST& main, std::span<const I2BOX> rules,
                   int dpi) {
  main.splice_back(aligned);
  admit_free_floaters(floating, main, dpi);
  ColumnMerger(main, rules, dpi).merge_pieces();
  main.splice_back(floating);

  drop_small_columns(main, dpi);
  join_long_columns(main, dpi);
  main.erase_if(is_sparse);
  mark_isolated_narrow_columns(main, dpi);
  if (!has_several_text_columns(main)) main.erase_if([](const COLUMN& column) { return !column.part_of_table; });
}

}  // namespace zelk
