// All over stripes the slopes of the shades point the same way, but the strokes of letters run every way.
#include "host/page/preparation/stripes.h"

#include <cmath>
#include <cstdint>
#include <numeric>
#include <utility>

#include "host/base/vectorised.h"

namespace zelk {
namespace {

constexpr int patch_side = 8;

// Sums of the products of the shades' slopes.
struct Slopes {
  float xx = 0;
  float yy = 0;
  float xy = 0;

  Slopes& operator+=(const Slopes& other) {
    xx += other.xx;
    yy += other.yy;
    xy += other.xy;
    return *this;
  }
  float sum() const { return xx + yy; }
  // 1 where all slopes point the same way or the opposite, 0 where there are as many either way.
  float accord() const { return std::hypot(xx - yy, 2 * xy) / std::max(sum(), 1.0F); }
  double direction() const { return std::atan2(2 * xy, xx - yy) / 2; }
};

ZELK_VECTORISED void add_slopes(const std::uint8_t* row, const std::uint8_t* next, int width, std::int32_t* xx,
                                std::int32_t* yy, std::int32_t* xy) {
  for (int x = 0; x < width; ++x) {
    const int down = next[x + 1] - row[x];
    const int up = row[x + 1] - next[x];
    const int along = down + up;
    const int across = down - up;
    xx[x] += along * along;
    yy[x] += across * across;
    xy[x] += along * across;
  }
}

class StripeSearch {
 public:
  explicit StripeSearch(const CImage& grey)
      : columns_((grey.width() - 1) / patch_side), rows_((grey.height() - 1) / patch_side) {
    if (columns_ <= 0 || rows_ <= 0) return;
    measure_cells(grey);
    mark_striped_cells();
    unmark_lone_lines();
  }

  std::vector<Stripes> run() {
    constexpr int min_cells = 12;
    std::vector<Stripes> found;
    for (int cell = 0; cell < std::ssize(striped_); ++cell) {
      if (!striped_[cell]) continue;
      const std::vector<int> patch = take_patch(cell);
      if (std::ssize(patch) < min_cells) continue;
      const Stripes stripes = stripes_of(patch);
      if (stripes.length >= 2 * patch_side && stripes.length <= 2 * stripes.across.length()) found.push_back(stripes);
    }
    return found;
  }

 private:
  void measure_cells(const CImage& grey) {
    const int width = columns_ * patch_side;
    cells_.resize(static_cast<std::size_t>(columns_) * rows_);
    std::vector<std::int32_t> xx(width);
    std::vector<std::int32_t> yy(width);
    std::vector<std::int32_t> xy(width);
    const auto sum_of = [](const std::vector<std::int32_t>& sums, int column) {
      return static_cast<float>(
          std::accumulate(sums.begin() + column * patch_side, sums.begin() + (column + 1) * patch_side, 0));
    };
    for (int row = 0; row < rows_; ++row) {
      for (auto* sums : {&xx, &yy, &xy}) std::ranges::fill(*sums, 0);
      for (int y = row * patch_side; y < (row + 1) * patch_side; ++y)
        add_slopes(grey.row(y), grey.row(y + 1), width, xx.data(), yy.data(), xy.data());
      for (int column = 0; column < columns_; ++column)
        cells_[row * columns_ + column] = {sum_of(xx, column), sum_of(yy, column), sum_of(xy, column)};
    }
  }

  // By the cell's own slopes and those of the cells round it, which bridge the gaps between wide bars.
  void mark_striped_cells() {
    constexpr float least_slope = 20;  // levels per pixel, on average
    constexpr float least_sum = least_slope * least_slope * patch_side * patch_side;
    constexpr float min_accord = 0.7F;  // of a low code, the ends of the bars take up to 0.25 away
    around_.resize(cells_.size());
    striped_.resize(cells_.size());
    for (int row = 1; row + 1 < rows_; ++row) {
      for (int column = 1; column + 1 < columns_; ++column) {
        const int cell = row * columns_ + column;
        Slopes& sum = around_[cell];
        for (const int line : {cell - columns_, cell, cell + columns_}) {
          for (int i = line - 1; i <= line + 1; ++i) sum += cells_[i];
        }
        striped_[cell] = sum.sum() >= 9 * least_sum && sum.accord() >= min_accord;
      }
    }
  }

  // The edge of a label would join two bar codes.
  void unmark_lone_lines() {
    constexpr int widest_line = 4;
    std::vector<bool> kept(striped_.size());
    const auto is_across = [&](int cell, int step) {
      return striped_[cell] && (around_[cell].xx >= around_[cell].yy) == (step == 1);
    };
    for (const int step : {1, columns_}) {
      for (int cell = 0; cell < std::ssize(striped_); ++cell) {
        if (!is_across(cell, step) || is_across(cell - step, step)) continue;
        int end = cell;
        while (is_across(end, step)) end += step;
        if (end - cell <= widest_line * step) continue;
        for (int i = cell; i < end; i += step) kept[i] = true;
      }
    }
    striped_ = std::move(kept);
  }

  bool run_alike(int cell, int other) const {
    constexpr double max_bend = 0.2;
    const double bend = std::abs(around_[cell].direction() - around_[other].direction());
    return std::min(bend, M_PI - bend) <= max_bend;
  }

  // The cells that hang together with the first. They are not looked at again.
  std::vector<int> take_patch(int first) {
    std::vector<int> patch{first};
    striped_[first] = false;
    for (std::size_t i = 0; i < patch.size(); ++i) {
      const int cell = patch[i];
      for (const int next : {cell - columns_, cell - 1, cell + 1, cell + columns_}) {
        if (!striped_[next] || !run_alike(cell, next)) continue;
        striped_[next] = false;
        patch.push_back(next);
      }
    }
    return patch;
  }

  Stripes stripes_of(const std::vector<int>& patch) const {
    Slopes sum;
    for (const int cell : patch) sum += cells_[cell];
    Stripes stripes;
    stripes.doubtful_end = 2 * patch_side;
    stripes.dx = std::cos(sum.direction());
    stripes.dy = std::sin(sum.direction());
    double moment = 0;
    double square_moment = 0;
    for (const int cell : patch) {
      const double x = (cell % columns_ + 0.5) * patch_side;
      const double y = (cell / columns_ + 0.5) * patch_side;
      const double along = y * stripes.dx - x * stripes.dy;
      stripes.across.take_in(x * stripes.dx + y * stripes.dy, patch_side / 2.0);
      stripes.along.take_in(along, patch_side / 2.0);
      moment += cells_[cell].sum() * along;
      square_moment += cells_[cell].sum() * along * along;
    }
    // The outer cells may hold but the tips of the stripes, so all count by their slopes. What is spread evenly over a
    // length has a twelfth of its square for a variance.
    stripes.middle = moment / sum.sum();
    const double variance = square_moment / sum.sum() - stripes.middle * stripes.middle;
    stripes.length = std::sqrt(12 * variance + patch_side * patch_side);
    return stripes;
  }

  int columns_;
  int rows_;
  std::vector<Slopes> cells_;
  std::vector<Slopes> around_;
  std::vector<bool> striped_;
};

}  // namespace

Stripes Stripes::scaled(int factor) const {
  Stripes result = *this;
  for (double* length : {&result.across.from, &result.across.to, &result.along.from, &result.along.to, &result.middle,
                         &result.length, &result.doubtful_end})
    *length *= factor;
  return result;
}

std::vector<Stripes> find_stripes(const CImage& grey) { return StripeSearch(grey).run(); }

}  // namespace zelk
