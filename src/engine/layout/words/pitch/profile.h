// Reading one of a text line's column profiles.
#pragma once

#include <algorithm>
#include <vector>

namespace zelk {

class Profile {
 public:
  Profile(const std::vector<int>& values) : values_(values.data()), size_(static_cast<int>(values.size())) {}

  int size() const { return size_; }
  // 0 outside the line.
  int operator[](int column) const { return column >= 0 && column < size_ ? values_[column] : 0; }

  // The first such column from `column` on, or the size. In an edge profile, ink is zero and white is negative.
  int find_zero(int column) const {
    return find(column, [](int value) { return value == 0; });
  }
  int find_non_zero(int column) const {
    return find(column, [](int value) { return value != 0; });
  }
  int find_negative(int column) const {
    return find(column, [](int value) { return value < 0; });
  }
  int find_non_negative(int column) const {
    return find(column, [](int value) { return value >= 0; });
  }
  // The start of the next white gap of at least that length.
  int find_wide_gap(int column, int length) const {
    for (int gap = find_negative(column); gap < size_;) {
      const int end = find_non_negative(gap);
      if (end - gap >= length) return gap;
      gap = find_negative(end);
    }
    return size_;
  }

 private:
  template <class Wanted>
  int find(int column, Wanted wanted) const {
    while (column < size_ && !wanted(values_[column])) ++column;
    return std::min(column, size_);
  }

  const int* values_;
  int size_;
};

}  // namespace zelk
