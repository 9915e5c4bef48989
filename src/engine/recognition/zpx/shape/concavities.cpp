// Walks round a character's convex hull and sounds how far inside the ink begins.

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/recognition/zpx/shape/feature_vector.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

constexpr int bins_per_chain = 9;

struct Vector {
  float x = 0;
  float y = 0;
};

int floor_to_int(float value) {
  const int truncated = static_cast<int>(value);
  return truncated - (value < static_cast<float>(truncated));
}

// One side of the hull. The right side is walked downwards (+1) and the left upwards (-1), so `way` also points out of
// the character.
struct HullSide {
  int way;
  std::vector<int> x;
  std::vector<float> slope;  // columns per row walked

  HullSide(int way, int height) : way(way), x(height), slope(height) {}

  // Turns the row ends into the hull. `edge` is the column of the box on this side.
  void make_convex(int edge, int width) {
    const int last_row = static_cast<int>(x.size()) - 1;
    int top = last_row;
    int bottom = 0;
    for (int y = 0; y <= last_row; ++y) {
      if (x[y] != edge) continue;
      top = std::min(top, y);
      bottom = y;
    }
    for (int y = top; y <= bottom; ++y) x[y] = edge;
    stretch(way > 0 ? 0 : last_row, way > 0 ? top : bottom, width);
    stretch(way > 0 ? bottom : top, way > 0 ? last_row : 0, width);
  }

  // Draws a string tight over the rows from `from` to `to`.
  void stretch(int from, int to, int width) {
    for (int anchor = from; (to - anchor) * way > 0;) {
      float steepest = static_cast<float>(-width);
      int next = anchor + way;
      for (int y = anchor + way; (to - y) * way >= 0; y += way) {
        const float rise = static_cast<float>(x[y] - x[anchor]) / static_cast<float>(y - anchor);
        if (rise <= steepest) continue;
        steepest = rise;
        next = y;
      }
      const float step = static_cast<float>(way) * steepest;
      float position = static_cast<float>(x[anchor]);
      for (; anchor != next; anchor += way, position += step) {
        x[anchor] = round_to_int(position);
        slope[anchor] = step;
      }
    }
  }
};

class Hull {
 public:
  explicit Hull(const ZPX_BITMAP& bitmap)
      : bitmap_(bitmap), last_row_(bitmap.height - 1), left_(-1, bitmap.height), right_(1, bitmap.height) {
    for (int y = 0; y <= last_row_; ++y) {
      const ZpxRowEnds ends = zpx_row_ends(bitmap, y).value_or(ZpxRowEnds{bitmap.width - 1, 0});
      left_.x[y] = ends.first;
      right_.x[y] = ends.last;
    }
    left_.make_convex(0, bitmap.width);
    right_.make_convex(bitmap.width - 1, bitmap.width);
  }

  // The depths from the upper right corner clockwise to the lower left one, and from there on round.
  std::array<std::vector<int>, 2> chains() const {
    const int upper_right = upper_right_row();
    const int lower_left = lower_left_row();
    std::array<std::vector<int>, 2> depths;
    for (std::vector<int>& chain : depths) chain.reserve(2 * (bitmap_.width + bitmap_.height));
    sound_side(right_, upper_right, last_row_, depths[0]);
    sound_row(last_row_, right_, depths[0]);
    sound_side(left_, last_row_, lower_left, depths[0]);
    sound_side(left_, lower_left, 0, depths[1]);
    sound_row(0, left_, depths[1]);
    sound_side(right_, 0, upper_right, depths[1]);
    return depths;
  }

 private:
  // Of the first `count` rows from a corner, the one whose end is nearest to it.
  int nearest_to_corner(int count, auto distance_across) const {
    double least = bitmap_.height * bitmap_.height;
    int nearest = 0;
    for (int along = 0; along < count && along * along < least; ++along) {
      const double across = distance_across(along);
      const double squared = across * across + along * along;
      if (squared >= least) continue;
      least = squared;
      nearest = along;
    }
    return nearest;
  }
  int upper_right_row() const {
    return nearest_to_corner(bitmap_.height / 3, [&](int y) { return 0.75 * (bitmap_.width - 1 - right_.x[y]); });
  }
  int lower_left_row() const {
    return last_row_ - nearest_to_corner(bitmap_.height, [&](int up) { return 0.5 * left_.x[last_row_ - up]; });
  }

  // The steps from a point of the hull to the ink; half of them when the way leads right through.
  int depth(Vector at, Vector step) const {
    int x = floor_to_int(at.x);
    int y = floor_to_int(at.y);
    if (bitmap_.is_black(x, y)) return 0;
    for (int steps = 0;; ++steps) {
      at = {at.x + step.x, at.y + step.y};
      const int next_x = floor_to_int(at.x);
      const int next_y = floor_to_int(at.y);
      if (next_x == x && next_y == y) continue;
      x = next_x;
      y = next_y;
      if (y < 0 || y > last_row_ || left_.x[y] >= x || right_.x[y] <= x) return steps / 2;
      if (bitmap_.row(y)[x] != 0) return steps;
    }
  }

  void sound_side(const HullSide& side, int from, int to, std::vector<int>& depths) const {
    for (int y = from; y != to; y += side.way) {
      const int samples = std::max(std::abs(side.x[y] - side.x[y + side.way]), 1);
      const Vector along{side.slope[y] / static_cast<float>(samples),
                         static_cast<float>(side.way) / static_cast<float>(samples)};
      Vector at{static_cast<float>(side.x[y]), static_cast<float>(y)};
      for (int sample = 0; sample < samples; ++sample) {
        depths.push_back(depth(at, {-along.y, along.x}));
        at = {at.x + along.x, at.y + along.y};
      }
    }
  }

  // The top or bottom row, from where `side` arrives at it.
  void sound_row(int y, const HullSide& side, std::vector<int>& depths) const {
    const int samples = right_.x[y] - left_.x[y];
    if (samples == 1 && bitmap_.is_black(right_.x[y], y)) return;
    for (int sample = 0; sample < samples; ++sample) {
      const Vector at{static_cast<float>(side.x[y] - side.way * sample), static_cast<float>(y)};
      depths.push_back(depth(at, {0, static_cast<float>(-side.way)}));
    }
  }

  const ZPX_BITMAP& bitmap_;
  int last_row_;
  HullSide left_;
  HullSide right_;
};

std::array<float, bins_per_chain> binned(const std::vector<int>& depths) {
  std::array<float, bins_per_chain> bins{};
  const float step = bins_per_chain / static_cast<float>(std::max<std::size_t>(depths.size(), 1));
  float position = 0;
  for (const int depth : depths) {
    bins[std::min(static_cast<int>(position), bins_per_chain - 1)] += static_cast<float>(depth);
    position += step;
  }
  return bins;
}

}  // namespace

void zpx_concavity_features(const ZPX_BITMAP& bitmap, ZPX_FEATURES& features) {
  const std::array<std::vector<int>, 2> chains = Hull(bitmap).chains();
  const auto samples = static_cast<double>(chains[0].size() + chains[1].size());
  if (samples == 0) return;
  const double half_diagonal = std::sqrt(bitmap.width * bitmap.width + bitmap.height * bitmap.height + 0.00001) / 2;
  const auto scale = static_cast<float>(2 * bins_per_chain / (samples * half_diagonal));
  auto feature = features.begin() + zpx_first_concavity_feature;
  for (const std::vector<int>& chain : chains) {
    for (const float bin : binned(chain)) *feature++ = round_to_int(std::min(bin * scale, 1.f) * 255);
  }
}

}  // namespace zelk
