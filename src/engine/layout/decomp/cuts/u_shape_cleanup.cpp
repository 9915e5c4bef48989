// Reads the map row by row into trees of runs, and acts wherever two branches meet or one ends.

#include "engine/layout/decomp/cuts/u_shape_cleanup.h"

#include <algorithm>
#include <ranges>
#include <span>
#include <utility>

#include "engine/layout/decomp/cuts/run_tree.h"
#include "engine/layout/decomp/cuts/turned_maps.h"
#include "host/base/arithmetic.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// In text sizes; an arm of a U below this is cut off...
DOUBLE_THRESHOLD short_arm_factor{"ushape_short_arm_factor", 3.0, {0.1, 100}};
DOUBLE_THRESHOLD long_arm_factor{"ushape_long_arm_factor", 8.0};       // ...and one beyond this stays
INT_THRESHOLD default_short_arm{"ushape_default_short_arm", 15};       // in cells, for a block of unknown text size
DOUBLE_THRESHOLD max_blocked_share{"ushape_max_blocked_share", 0.25};  // of the way round a U that may be closed

constexpr int cut_search_rows = 5;

// In rows.
struct ArmLimits {
  float longest_filled;
  float longest_uncut;
};

ArmLimits arm_limits(const RunValues& values) {
  if (values.count < 1) {
    return {static_cast<float>(long_arm_factor * default_short_arm / short_arm_factor),
            static_cast<float>(default_short_arm)};
  }
  return {dblmuldbl(long_arm_factor, values.sum) / values.count,
          dblmuldbl(short_arm_factor, values.sum) / values.count};
}

// Two runs of one row, and so the gap between them.
struct Level {
  MAP_RUN* left;
  MAP_RUN* right;

  tagRECT gap() const { return {left->x1, left->row, right->x0, left->row + 1}; }
};

// Two branches that meet in the row below them.
struct Arms {
  std::vector<Level> levels;  // From the bottom up, as far as both reach.
  Level tops;
  MAP_RUN* fork = nullptr;  // Where they part, if they form a loop.
  RunValues values;

  Arms(MAP_RUN& left, MAP_RUN& right) : tops{&left, &right} {
    for (;; tops = {tops.left->parent, tops.right->parent}) {
      levels.push_back(tops);
      values += tops.left->values;
      values += tops.right->values;
      if (!tops.left->parent || !tops.right->parent) break;
      if (tops.left->parent == tops.right->parent) {
        fork = tops.left->parent;
        return;
      }
    }
    tops = {&tops.left->ancestor(), &tops.right->ancestor()};
    values = tops.left->values;
    values += tops.right->values;
  }

  MAP_RUN& left() const { return *levels.front().left; }
  MAP_RUN& right() const { return *levels.front().right; }
};

// Turns a filled loop into a single chain of runs. What hangs outside it stays.
void close_u_shape(const Arms& arms) {
  for (const auto [left, right] : arms.levels | std::views::reverse) {
    left->x1 = right->x1;
    left->values += right->values;
    for (MAP_RUN& child : right->children) child.parent = left;
    left->children.splice_back(right->children);
    take_from_list(right);
  }
}

// The outermost runs of each row below a fork, down to `last_row`; at least one row.
std::vector<Level> levels_below(MAP_RUN& fork, int last_row) {
  std::vector<Level> levels;
  Level level{&fork, &fork};
  do {
    level = {level.left->children.front(), level.right->children.back()};
    levels.push_back(level);
  } while (level.left->row < last_row);
  return levels;
}

// Follows the areas of a map downwards. Only branches that are still open are kept, so every leaf of a tree lies in
// the current row or in the one above.
class UShapeCleaner {
 public:
  UShapeCleaner(CellMap& map, const ValueMap& values, const RULE_LINE_LIST& column_cuts, Cell mask)
      : map_(map), values_(values), column_cuts_(column_cuts), mask_(mask) {}

  CUT_RUN_LIST run() && {
    std::vector<MAP_RUN*> above;
    for (int y = 0; y <= map_.height(); ++y) {
      read_row(y);
      for (MAP_RUN* run : above) continue_branch(*run);
      above.swap(row_);
    }
    return std::move(cuts_);
  }

 private:
  void read_row(int y) {
    row_.clear();
    next_ = 0;
    const std::span<const Cell> cells = map_.row(y);
    for (int x = 0; x < std::ssize(cells); ++x) {
      if (!cells[x].has_any(mask_)) continue;
      if (row_.empty() || row_.back()->x1 < x) row_.push_back(trees_.emplace_back(x, x, y));
      const int value = values_.at(x, y);
      row_.back()->x1 = x + 1;
      row_.back()->values += {value, value != 0};
    }
  }

  // Runs that meet only in a corner touch.
  void continue_branch(MAP_RUN& upper) {
    while (next_ < row_.size() && row_[next_]->x1 < upper.x0) ++next_;
    if (next_ == row_.size() || row_[next_]->x0 > upper.x1) return end_run_branch(upper);
    if (row_[next_]->parent) return resolve_junction(*row_[next_], upper);
    link_touching_runs(upper);
  }

  void link_touching_runs(MAP_RUN& upper) {
    for (; next_ < row_.size() && row_[next_]->x0 <= upper.x1; ++next_) {
      upper.add_child(*row_[next_]);
      if (row_[next_]->x1 > upper.x1) break;
    }
  }

  // `joint` hangs from one run and touches `right` as well.
  void resolve_junction(MAP_RUN& joint, MAP_RUN& right) {
    const Arms arms(*joint.parent, right);
    const ArmLimits limits = arm_limits(arms.values);
    const int shorter_arm = joint.row - std::max(arms.tops.left->row, arms.tops.right->row);
    if (shorter_arm <= limits.longest_filled && u_gap_is_clean(arms)) {
      fill_gaps(arms.levels);
      if (arms.fork) return close_u_shape(arms);
    } else if (shorter_arm > limits.longest_uncut) {
      return cut_arms(arms, joint);
    }
    keep_one_arm(arms, joint);
  }

  // The gap may hold one island of text in each row, and nothing else.
  bool u_gap_is_clean(const Arms& arms) const {
    return std::ranges::all_of(arms.levels, [&](const Level& level) {
      int islands = 0;
      bool in_text = true;
      map_.for_each(level.gap(), [&](Cell cell) {
        islands += cell.any() && !in_text;
        in_text = cell.any();
      });
      return islands < 2 && !holds_foreign_cell(level);
    });
  }

  bool holds_foreign_cell(const Level& level) const {
    return map_.count_if(level.gap(), [&](Cell cell) { return cell.without(mask_).any(); }) > 0;
  }

  bool holds_column_cut(const Level& level) const {
    const tagRECT gap = level.gap();
    return std::ranges::any_of(column_cuts_, [&](const RULE_LINE& cut) {
      return cut.shape == POLY_SHAPE::vertical_line && cut.start.y < gap.top && gap.top < cut.end.y &&
             gap.left < cut.start.x && cut.start.x < gap.right;
    });
  }

  void fill_gaps(std::span<const Level> levels) {
    for (const Level& level : levels) map_.set(level.gap(), mask_ & Cell{CellBit::text_area, CellBit::vertical});
  }

  void cut_arms(const Arms& arms, MAP_RUN& joint) {
    cut_above(arms.left(), joint);
    cut_above(arms.right(), joint);
    if (arms.fork) {
      for (MAP_RUN* top : {arms.tops.right, arms.tops.left}) {
        cut_below(*arms.fork, *top);
        top->disconnect_parent(trees_);
      }
      if (arms.fork->children.empty()) end_run_branch(*arms.fork);
    }
    arms.right().discard_branch();
    release(joint);
  }

  // The longer arm is followed further, or the wider of equals.
  void keep_one_arm(const Arms& arms, MAP_RUN& joint) {
    MAP_RUN& right = arms.right();
    const int left_lead = arms.tops.right->row - arms.tops.left->row;
    if (left_lead > 0 || (left_lead == 0 && right.width() <= arms.left().width())) return right.discard_branch();
    release(joint);
    link_touching_runs(right);
  }

  void release(MAP_RUN& joint) {
    MAP_RUN& former_parent = *joint.parent;
    joint.disconnect_parent(trees_);
    if (former_parent.children.empty()) former_parent.discard_branch();
  }

  void end_run_branch(MAP_RUN& end) {
    MAP_RUN* leg = &end;
    RunValues values = end.values;
    while (leg->parent && leg->parent->children.has_one_member()) {
      leg = leg->parent;
      values += leg->values;
    }
    if (leg->parent) resolve_fork(*leg, end.row, values);
    end.discard_branch();
  }

  // One of the legs below a fork has ended in `end_row`.
  void resolve_fork(MAP_RUN& leg, int end_row, const RunValues& values) {
    MAP_RUN& fork = *leg.parent;
    const ArmLimits limits = arm_limits(values);
    const int depth = end_row - fork.row;
    if (depth < limits.longest_filled) {
      const std::vector<Level> inside = levels_below(fork, end_row - 1);
      if (is_fork_inside_clean(inside)) {
        fill_gaps(inside);
        return fork.merge_children(end_row - 1);
      }
    }
    if (depth <= limits.longest_uncut) return;
    if (values.count < 1) {
      cut_below(fork, leg);
      return leg.disconnect_parent(trees_);
    }
    while (MAP_RUN* child = fork.children.front()) {
      cut_below(fork, *child);
      child->values = fork.values;
      child->disconnect_parent(trees_);
    }
    fork.discard_branch();
  }

  bool is_fork_inside_clean(std::span<const Level> levels) const {
    int obstacles = 0;
    for (const Level& level : levels) obstacles += holds_foreign_cell(level) + holds_column_cut(level);
    return obstacles <= max_blocked_share * std::ssize(levels);
  }

  int text_width(const MAP_RUN& run) const {
    return count_cells(map_, {run.x0, run.row, run.x1 + 1, run.row + 1}, CellBit::text);
  }

  // A run and the one that it goes on in.
  struct Neck {
    const MAP_RUN* upper;
    const MAP_RUN* lower;
  };

  void cut_above(const MAP_RUN& arm, const MAP_RUN& joint) {
    cut_run_chain({&arm, &joint}, [](Neck neck) { return Neck{neck.upper->parent, neck.upper}; });
  }
  void cut_below(const MAP_RUN& fork, const MAP_RUN& leg) {
    cut_run_chain({&fork, &leg}, [](Neck neck) { return Neck{neck.lower, neck.lower->children.front()}; });
  }

  // Cuts at the neck with the least text among the given one and the next few.
  void cut_run_chain(Neck neck, Neck (*next)(Neck)) {
    Neck best = neck;
    for (int i = 0; i < cut_search_rows; ++i) {
      neck = next(neck);
      if (!neck.upper || !neck.lower) break;
      if (text_width(*neck.upper) < text_width(*best.upper)) best = neck;
    }
    const CUT_RUN cut{std::max(std::max(best.upper->x0, best.lower->x0) - 1, 0),
                      std::min(std::min(best.upper->x1, best.lower->x1) + 1, map_.width()), best.upper->row};
    map_.set({cut.x0, cut.row, cut.x1, cut.row + 1}, mask_, false);
    cuts_.push_back(cut);
  }

  CellMap& map_;
  const ValueMap& values_;
  const RULE_LINE_LIST& column_cuts_;
  Cell mask_;
  MAP_RUN_LIST trees_;
  std::vector<MAP_RUN*> row_;  // The current row, from left to right.
  std::size_t next_ = 0;       // The first of its runs that may touch another run above.
  CUT_RUN_LIST cuts_;
};

}  // namespace

CUT_RUN_LIST cleanup_u_shaped_regions(TTBK_INFO& maps, RULE_LINE_LIST& column_cuts, Cell mask, bool turned) {
  if (!turned) return UShapeCleaner(maps.kinds, maps.values, column_cuts, mask).run();

  CellMap vertical_text = extract_vertical_marks(maps.kinds, mask);
  CUT_RUN_LIST cuts = UShapeCleaner(maps.kinds, maps.values, column_cuts, mask).run();
  for (RULE_LINE& cut : column_cuts) cut.rotate_left(maps.size());
  UShapeCleaner(vertical_text, rotate_cell_map_left(maps.values), column_cuts, mask).run();
  for (RULE_LINE& cut : column_cuts) cut.rotate_right(vertical_text.size());
  merge_vertical_marks(maps.kinds, vertical_text, mask);
  return cuts;
}

}  // namespace zelk
