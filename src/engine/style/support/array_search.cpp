// Searches over the byte and word arrays that hold profiles and histograms.

#include "engine/style/support/array_search.h"

#include <algorithm>
#include <functional>

namespace zelk::style {
namespace {

enum class Which { first, last };

template <class Compare>
std::optional<int> find_level(SignedBytes values, int from, int to, int level, Which which, Compare reaches) {
  from = std::max(from, 0);
  to = std::min(to, static_cast<int>(values.size()) - 1);
  for (int step = 0; step <= to - from; ++step) {
    const int index = which == Which::first ? from + step : to - step;
    if (reaches(values[index], level)) return index;
  }
  return std::nullopt;
}

template <class Compare>
int find_extreme(SignedBytes values, int from, int to, Compare replaces) {
  int best = -1;
  for (int index = std::max(from, 0); index <= to && index < std::ssize(values); ++index)
    if (best < 0 || replaces(values[index], values[best])) best = index;
  return best;
}

}  // namespace

std::optional<int> sb_first_ge(SignedBytes values, int from, int to, int level) {
  return find_level(values, from, to, level, Which::first, std::greater_equal<int>());
}

std::optional<int> sb_last_ge(SignedBytes values, int from, int to, int level) {
  return find_level(values, from, to, level, Which::last, std::greater_equal<int>());
}

std::optional<int> sb_first_le(SignedBytes values, int from, int to, int level) {
  return find_level(values, from, to, level, Which::first, std::less_equal<int>());
}

std::optional<int> sb_last_le(SignedBytes values, int from, int to, int level) {
  return find_level(values, from, to, level, Which::last, std::less_equal<int>());
}

int sb_argmax_first(SignedBytes values, int from, int to) { return find_extreme(values, from, to, std::greater()); }
int sb_argmax_last(SignedBytes values, int from, int to) {
  return find_extreme(values, from, to, std::greater_equal());
}
int sb_argmin_first(SignedBytes values, int from, int to) { return find_extreme(values, from, to, std::less()); }
int sb_argmin_last(SignedBytes values, int from, int to) { return find_extreme(values, from, to, std::less_equal()); }

int sb_max(SignedBytes values, int from, int to) {
  const int index = sb_argmax_first(values, from, to);
  return index < 0 ? -1 : values[index];
}

int sb_min(SignedBytes values, int from, int to) {
  const int index = sb_argmin_first(values, from, to);
  return index < 0 ? -1 : values[index];
}

void sb_fill_singletons(std::span<std::int8_t> values) {
  std::int8_t previous = 0;
  for (std::size_t i = 0; i < values.size(); ++i) {
    std::int8_t& value = values[i];
    const std::int8_t next = i + 1 < values.size() ? values[i + 1] : 0;
    if (value != previous && value != next) {
      if (previous == 0) {
        value = std::min(next, value);
      } else {
        value = std::min(previous, next != 0 ? next : value);
      }
    }
    previous = value;
  }
}

const std::int16_t* sw_max_ptr(SignedWords values) {
  return std::max_element(values.data(), values.data() + values.size());
}

const std::int16_t* sw_min_ptr(SignedWords values) {
  return std::min_element(values.data(), values.data() + values.size());
}

const std::int16_t* sw_max_below_ptr(SignedWords values, int limit) {
  const std::int16_t* best = nullptr;
  for (const std::int16_t& value : values)
    if (value < limit && (!best || value > *best)) best = &value;
  return best;
}

int sw_median_index(SignedWords counts, int total) {
  if (total < 1) return -1;
  int sum = 0;
  for (int index = 0; index < std::ssize(counts); ++index) {
    sum += counts[index];
    if (sum >= (total + 1) / 2) return index;
  }
  return -1;
}

}  // namespace zelk::style
