// Means over some boxes, of which there must be at least one. A measure is anything that std::invoke applies to a box,
// such as &I2BOX::left or &I2BOX::width.
#pragma once

#include <cmath>
#include <functional>
#include <span>

#include "host/base/box.h"

namespace zelk {

template <class Measure>
double mean_of(std::span<const I2BOX> boxes, Measure measure) {
  double sum = 0;
  for (const I2BOX& box : boxes) sum += std::invoke(measure, box);
  return sum / static_cast<double>(boxes.size());
}

// The mean distance from the mean.
template <class Measure>
double mean_deviation(std::span<const I2BOX> boxes, Measure measure) {
  const double mean = mean_of(boxes, measure);
  return mean_of(boxes, [&](const I2BOX& box) { return std::abs(mean - std::invoke(measure, box)); });
}

}  // namespace zelk
