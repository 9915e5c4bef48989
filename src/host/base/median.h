#pragma once

#include <algorithm>
#include <iterator>
#include <vector>

namespace zelk {

// Of an even number the upper of the two middle values; a plain T without any.
template <class T>
T median_of(std::vector<T> values) {
  if (values.empty()) return {};
  const auto middle = values.begin() + std::ssize(values) / 2;
  std::ranges::nth_element(values, middle);
  return *middle;
}

}  // namespace zelk
