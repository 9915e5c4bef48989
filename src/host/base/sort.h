// Stable sorts that stay within bounds and terminate whatever the comparison answers. Several page orders
// (reading order of regions, for one) are not transitive, which std::sort does not survive.

#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <type_traits>
#include <utility>
#include <vector>

namespace zelk {

// A comparison is either a "less" (bool) or three-way (negative, zero, positive).
template <class Compare, class T>
bool out_of_order(Compare& compare, T& first, T& second) {
  if constexpr (std::is_same_v<decltype(compare(first, second)), bool>) {
    return compare(second, first);
  } else {
    return compare(first, second) > 0;
  }
}

// Sorts a vector, array or span in ascending order.
template <class Range, class Compare>
void merge_sort(Range&& range, Compare compare) {
  auto* const items = std::data(range);
  const std::size_t count = std::size(range);
  // Runs of one item are merged in place.
  for (std::size_t first = 0; first + 1 < count; first += 2) {
    if (out_of_order(compare, items[first], items[first + 1])) std::swap(items[first], items[first + 1]);
  }
  std::vector<std::remove_reference_t<decltype(*items)>> first_run;
  if (count > 2) first_run.reserve(count);
  for (std::size_t run = 2; run < count; run *= 2) {
    for (std::size_t start = 0; start + run < count; start += 2 * run) {
      auto* out = items + start;
      auto* second = out + run;
      auto* const end = items + std::min(start + 2 * run, count);
      first_run.assign(std::make_move_iterator(out), std::make_move_iterator(second));
      for (auto& first : first_run) {
        while (second != end && out_of_order(compare, first, *second)) *out++ = std::move(*second++);
        *out++ = std::move(first);
      }
    }
  }
}

// Sorts `count` things known only by index, such as a page's zones: compare(i, j) and swap(i, j).
template <class Compare, class Swap>
void QSort(int count, Compare compare, Swap swap) {
  std::vector<int> source(static_cast<std::size_t>(std::max(count, 0)));
  for (int i = 0; i < count; ++i) source[i] = i;
  merge_sort(source, compare);
  for (int start = 0; start < count; ++start) {
    int place = start;
    while (source[place] != start) {
      swap(place, source[place]);
      place = std::exchange(source[place], place);
    }
    source[place] = place;
  }
}

}  // namespace zelk
