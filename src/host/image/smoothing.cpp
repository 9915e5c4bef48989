// The filter runs along the rows and then along the columns, which is close enough to the full square.
#include "host/image/smoothing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <vector>

namespace zelk {
namespace {

// Weights by distance, from 0.
std::vector<float> bell_curve(int length, double sigma) {
  std::vector<float> weights;
  for (int i = 0; i < length; ++i) weights.push_back(static_cast<float>(std::exp(-i * i / (2 * sigma * sigma))));
  return weights;
}

struct BilateralWeights {
  std::vector<float> by_distance;
  std::vector<float> by_difference;
};

void smooth_along(CImage& image, tagPOINT direction, const BilateralWeights& weights) {
  const CImage source = image;
  const int channels = image.bits_per_pixel() / 8;
  // A window of 5 gives three weights and a reach of 2; so does a window of 4, as the span is
  // always odd.
  const int reach = static_cast<int>(weights.by_distance.size()) - 1;
  for (int y = 0; y < image.height(); ++y) {
    for (int x = 0; x < image.width(); ++x) {
      // Later pixels need their neighbours' old values, so the pass reads from `source` and writes
      // to `image`.
      const std::uint8_t* centre = source.row(y) + channels * x;
      std::array<float, 3> sums{};
      float total = 0;
      for (int step = -reach; step <= reach; ++step) {
        const tagPOINT at{x + step * direction.x, y + step * direction.y};
        if (!source.contains(at.x, at.y)) continue;
        const std::uint8_t* neighbour = source.row(at.y) + channels * at.x;
        int difference = 0;
        // The channel that differs most sets one weight for the whole pixel, so an edge in a
        // single channel is enough to spare it. The result is at most 255, the last index of the
        // table.
        for (int c = 0; c < channels; ++c) difference = std::max(difference, std::abs(neighbour[c] - centre[c]));
        const float weight = weights.by_distance[std::abs(step)] * weights.by_difference[difference];
        for (int c = 0; c < channels; ++c) sums[c] += weight * neighbour[c];
        total += weight;
      }
      // Neighbours beyond the border were left out of `total` too, so edges do not darken. With
      // nonzero sigmas the centre alone adds 1, which rules out a division by zero.
      for (int c = 0; c < channels; ++c)
        image.row(y)[channels * x + c] = static_cast<std::uint8_t>(sums[c] / total + .5f);
    }
  }
}

}  // namespace

void Bilateral(CImage& image, int window, double space_sigma, double level_sigma) {
  const BilateralWeights weights{bell_curve(window / 2 + 1, space_sigma), bell_curve(256, level_sigma)};
  smooth_along(image, {1, 0}, weights);
  smooth_along(image, {0, 1}, weights);
}

}  // namespace zelk
