// The merging begins with the columns of the fewest lines. After each merge the walk goes on from the top, as columns
// that it passed may now have a partner. A drawing has thousands of labels, each a column to begin with, so a column is
// asked again only after a change to one that its answer rests on.
#include "engine/layout/regions/columns/column_stacks.h"

#include <algorithm>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/layout/regions/columns/column_pairs.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

class StackMerger {
 public:
  StackMerger(COLUMN_LIST& columns, std::span<const I2BOX> rules, int dpi)
      : columns_(columns), rules_(rules), dpi_(dpi) {
    columns_.sort([](const COLUMN& a, const COLUMN& b) { return a.line_num < b.line_num; });
    for (COLUMN& column : columns_) members_.push_back({&column});
    for (int index = 0; index < std::ssize(members_); ++index) {
      order_.push_back(index);
      find_partners(index, index);
    }
  }

  void merge() {
    for (int place = 0; place < std::ssize(order_); ++place) {
      Member& member = members_[order_[place]];
      if (member.settled) continue;
      member.settled = !stack_onto(place);
      if (!member.settled) place = 0;
    }
    for (const int index : order_) columns_.push_back(take_from_list(members_[index].column));
  }

 private:
  struct Member {
    COLUMN* column;  // Null once it is merged.
    int merges = 0;  // Of all columns, when this one last grew.
    bool settled = false;
    std::vector<int> partners{};    // Those it could be merged with, were nothing between them.
    std::vector<int> kept_apart{};  // Those that it keeps from merging.
  };

  const COLUMN& column(int index) const { return *members_[index].column; }

  // Those of fewer lines come first, and among equals the one that grew last.
  auto precedes() const {
    return [this](int a, int b) {
      const auto key = [&](int index) { return std::tuple(column(index).line_num, -members_[index].merges, index); };
      return key(a) < key(b);
    };
  }

  static bool are_stacked(const COLUMN& a, const COLUMN& b) {
    constexpr double min_shared_width = 0.95;
    constexpr double max_height_ratio = 1.6;
    const int gap = -a.box.v_overlap(b.box);
    const int line_height = smaller_line_height(a, b);
    const bool near = gap < std::max(4 * std::min(a.line_gap, b.line_gap), 2 * line_height);
    const bool aligned = left_offset(a, b) < 2 * line_height || right_offset(a, b) < 3 * line_height;
    const bool one_over_other = gap < line_height && a.box.h_overlap(b.box) > min_shared_width * narrower_width(a, b);
    return ((near && aligned) || one_over_other) && approximately_equal(a.line_height, b.line_height, max_height_ratio);
  }

  // Among the first `count` members.
  void find_partners(int index, int count) {
    const COLUMN& a = column(index);
    for (int other = 0; other < count; ++other) {
      if (other == index || !members_[other].column) continue;
      const COLUMN& b = column(other);
      if (!are_stacked(a, b) && !a.box.contains(b.box) && !b.box.contains(a.box)) continue;
      members_[index].partners.push_back(other);
      members_[other].partners.push_back(index);
      members_[other].settled = false;
    }
  }

  // Due when a column changes or goes.
  void forget_answers(int index) {
    for (const int other : std::exchange(members_[index].partners, {})) std::erase(members_[other].partners, index);
    for (const int other : std::exchange(members_[index].kept_apart, {})) members_[other].settled = false;
  }

  void remove(int index) {
    forget_answers(index);
    columns_.erase(std::exchange(members_[index].column, nullptr));
    std::erase(order_, index);
  }

  bool are_kept_apart(int first, int second) {
    const COLUMN& a = column(first);
    const COLUMN& b = column(second);
    const bool both_narrow = std::max(a.box.width(), b.box.width()) < min_column_inches * dpi_;
    if (!both_narrow && rule_between_columns(rules_, a, b)) return true;
    const auto separator = std::ranges::find_if(members_, [&](const Member& member) {
      if (!member.column || member.column == &a || member.column == &b) return false;
      const COLUMN& other = *member.column;
      const bool negligible = other.box.width() <= dpi_ / 5 || other.box.height() <= dpi_ / 10;
      if (negligible) return false;
      return columns_are_table_twins(other, a) || columns_are_table_twins(other, b) ||
             (lies_between(other.box, a, b) && (other.line_num > few_lines || !(a.box | b.box).contains(other.box)));
    });
    if (separator == members_.end()) return false;
    separator->kept_apart.push_back(first);
    return true;
  }

  // Deletes the first column that lies inside this one, and merges the nearest partner found up to there.
  bool stack_onto(int place) {
    const int index = order_[place];
    COLUMN& growing = *members_[index].column;
    int inside = -1;
    int nearest = -1;
    std::ranges::sort(members_[index].partners, precedes());
    for (const int other : members_[index].partners) {
      const I2BOX& box = column(other).box;
      if (growing.box.contains(box)) {
        inside = other;
        break;
      }
      const bool nearer = nearest < 0 || growing.box.v_overlap(box) > growing.box.v_overlap(column(nearest).box);
      if (nearer && are_stacked(growing, column(other)) && !are_kept_apart(index, other)) nearest = other;
    }
    if (inside >= 0) remove(inside);
    if (nearest < 0) return inside >= 0;
    take_in_lines(growing, column(nearest));
    remove(nearest);
    forget_answers(index);
    find_partners(index, static_cast<int>(members_.size()));
    std::erase(order_, index);
    members_[index].merges = ++merges_;
    order_.insert(std::ranges::lower_bound(order_, index, precedes()), index);
    return true;
  }

  COLUMN_LIST& columns_;
  std::span<const I2BOX> rules_;
  int dpi_;
  std::vector<Member> members_;
  std::vector<int> order_;  // Of the members that are left.
  int merges_ = 0;
};

}  // namespace

void merge_stacked_columns(COLUMN_LIST& columns, std::span<const I2BOX> rules, int dpi) {
  StackMerger(columns, rules, dpi).merge();
}

}  // namespace zelk
