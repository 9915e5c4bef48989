// What the leader steps share.
#pragma once

#include <cstdlib>

#include "engine/geometry/region/rule_line.h"
#include "host/language/is_one_of.h"
#include "host/page/letter.h"

namespace zelk {

constexpr LeaderKind leader_kind_of(DashKind style) {
  if (style == DashKind::solid) return LeaderKind::solid;
  return style == DashKind::dotted ? LeaderKind::dotted : LeaderKind::dashed;
}

inline bool is_dash(const LETTER& letter) { return is_one_of(letter.code, u"-_\u00AD\u2013\u2014"); }

// Leaders of one kind that end at the same x, as in a table of contents.
class LeaderColumn {
 public:
  explicit LeaderColumn(const LETTER& first) : kind_(first.leader), right_(first.right()) {}

  LeaderKind kind() const { return kind_; }
  int right() const { return right_; }
  int size() const { return size_; }
  bool ends_at(int x) const { return std::abs(x - right_) <= tolerance; }

  // False, changing nothing, when the leader does not fit.
  bool join(const LETTER& leader) {
    if (leader.leader != kind_ || !ends_at(leader.right())) return false;
    right_ = (right_ * size_ + leader.right()) / (size_ + 1);
    ++size_;
    return true;
  }

 private:
  static constexpr int tolerance = 10;

  LeaderKind kind_;
  int right_;  // the mean
  int size_ = 1;
};

}  // namespace zelk
