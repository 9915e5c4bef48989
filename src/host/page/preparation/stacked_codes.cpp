// The rows lie between two groups of bars that run through them all: a wide bar and the thin ones on its right. Their
// widths are the same in every code, so that no text passes for them, however heavy and regular it is.
#include "host/page/preparation/stacked_codes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <optional>
#include <span>

#include "host/image/components.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

// In modules: the width of the thinnest bar.
struct EndPattern {
  int wide_bar;
  std::span<const int> thin_bars;  // how far the right edge of each is from that of the wide one
};

constexpr int after_first_bar[] = {2, 4, 6};
constexpr int after_last_bar[] = {2, 6, 8, 11};
constexpr EndPattern first_end{8, after_first_bar};
constexpr EndPattern last_end{7, after_last_bar};

struct End {
  tagRECT box;  // of all its bars
  double module = 0;
};

// The bars from a wide one, which may lean, to the right, or to the left if `step` is -1.
class Bars {
 public:
  Bars(const CImage& ink, const tagRECT& wide, int step)
      : ink_(ink), wide_(wide), step_(step), reach_(3 * wide.width()), dark_(2 * reach_ + 2) {
    measure_columns();
    find_edges();
  }

  // With the thin bars beside it.
  std::optional<End> end_with(const EndPattern& pattern) const {
    constexpr double tolerance = 0.6;
    const std::size_t edges = 2 * (pattern.thin_bars.size() + 1);
    if (edges_.size() < edges) return {};
    const double module = (edges_[2] - edges_[0]) / (pattern.wide_bar + 1.0);
    for (int bar = 0; bar < std::ssize(pattern.thin_bars); ++bar) {
      const int distance = edges_[2 * bar + 3] - edges_[1];
      if (std::abs(distance - pattern.thin_bars[bar] * module) > tolerance * module + 0.5) return {};
    }
    const int outer_edge = wide_.centre_x() + step_ * edges_[edges - 1];
    return End{{std::min(wide_.left, outer_edge), wide_.top, std::max(wide_.right, outer_edge), wide_.bottom}, module};
  }

 private:
  // Of the wide bar in that row.
  int middle_at(int y) const {
    const std::vector<PixelRun> runs = GetRuns(ink_, y, wide_.left, wide_.right);
    const auto longest = std::ranges::max_element(runs, {}, &PixelRun::length);
    return longest == runs.end() ? wide_.centre_x() : (longest->start + longest->end) / 2;
  }

  // They lean as the wide bar does.
  void measure_columns() {
    const int rim = wide_.height() / 10;
    const int top = wide_.top + rim;
    const int bottom = wide_.bottom - rim;
    const double lean =
        top < bottom - 1 ? static_cast<double>(middle_at(bottom - 1) - middle_at(top)) / (bottom - 1 - top) : 0;
    for (int y = top; y < bottom; ++y) {
      const int first = wide_.centre_x() + static_cast<int>(std::lround(lean * (y - wide_.centre_y()))) - reach_;
      for (const PixelRun& run : GetRuns(ink_, y, first, first + 2 * reach_ + 1)) {
        ++dark_[run.start - first];
        --dark_[run.end - first];
      }
    }
    std::partial_sum(dark_.begin(), dark_.end(), dark_.begin());
    height_ = bottom - top;
  }

  double dark_share(int column) const { return static_cast<double>(dark_[reach_ + column * step_]) / height_; }

  // As far as nothing crosses the gaps between the bars, and each is as long as the wide one.
  void find_edges() {
    constexpr std::size_t most_edges = 2 * (std::size(after_last_bar) + 1);
    constexpr double max_flaws = 0.12;
    int column = 0;
    while (column > -wide_.width() && dark_share(column - 1) >= 0.5) --column;
    edges_.push_back(column);
    double flaws = 1;  // in the clearest column since the last edge
    for (; column < reach_ && edges_.size() < most_edges; ++column) {
      const double share = dark_share(column);
      const bool in_bar = edges_.size() % 2 == 1;
      if ((share >= 0.5) != in_bar) {
        if (flaws > max_flaws) return;
        edges_.push_back(column);
        flaws = 1;
      }
      flaws = std::min(flaws, share >= 0.5 ? 1 - share : share);
    }
  }

  const CImage& ink_;
  const tagRECT& wide_;
  const int step_;
  const int reach_;
  int height_ = 0;
  std::vector<int> dark_;   // of that height, in the columns as far as that from the middle of the wide bar
  std::vector<int> edges_;  // where the bars begin and end by turns, from the middle of the wide one
};

bool are_of_one_code(const End& left, const End& right) {
  constexpr double max_slope = 0.1;
  constexpr int least_length = 20;  // in modules
  constexpr double max_difference = 1.2;
  const auto are_alike = [](double one, double other) {
    return std::max(one, other) <= max_difference * std::min(one, other);
  };
  const int length = right.box.left - left.box.right;
  return length >= least_length * left.module && are_alike(left.module, right.module) &&
         are_alike(left.box.height(), right.box.height()) &&
         std::abs(right.box.centre_y() - left.box.centre_y()) <= max_slope * length;
}

StackedCode between(const tagRECT& left, const tagRECT& right) {
  const tagRECT box = left | right;
  CImage area({box.width(), box.height()}, {}, 1);
  for (int x = 0; x < box.width(); ++x) {
    const auto at = [&](int from, int to) { return from - box.top + (to - from) * x / box.width(); };
    for (int y = at(left.top, right.top); y < at(left.bottom, right.bottom); ++y) area.SetPixel(x, y, 1);
  }
  return {box, std::move(area)};
}

// A code that the picture's edge cuts off has one end only.
bool runs_on_through(const CImage& ink, const tagRECT& area, double module) {
  constexpr int widest_gap = 4;  // in all rows at once
  int gap = 0;
  for (int x = area.left; x < area.right && gap <= widest_gap * module; ++x)
    gap = GetVertRuns(ink, x, area.top, area.bottom).empty() ? gap + 1 : 0;
  return gap <= widest_gap * module;
}

bool may_be_wide_bar(const tagRECT& box) {
  constexpr int min_width = 12;
  return box.width() >= min_width && box.height() >= box.width();
}

std::vector<StackedCode> codes_with(const std::vector<tagRECT>& wide_bars, const CImage& ink) {
  std::vector<StackedCode> codes;
  for (const int step : {1, -1}) {
    std::vector<End> left_ends;
    std::vector<End> right_ends;
    for (const tagRECT& wide : wide_bars) {
      const Bars bars(ink, wide, step);
      if (const auto end = bars.end_with(first_end)) (step > 0 ? left_ends : right_ends).push_back(*end);
      if (const auto end = bars.end_with(last_end)) (step > 0 ? right_ends : left_ends).push_back(*end);
    }
    for (const End& left : left_ends) {
      for (const End& right : right_ends) {
        if (are_of_one_code(left, right)) codes.push_back(between(left.box, right.box));
      }
    }
    if (!codes.empty()) continue;
    for (const auto& [box, module] : left_ends) {
      const tagRECT rest{box.right, box.top, ink.width(), box.bottom};
      if (runs_on_through(ink, rest, module)) codes.push_back(between(box, rest));
    }
    for (const auto& [box, module] : right_ends) {
      const tagRECT rest{0, box.top, box.left, box.bottom};
      if (runs_on_through(ink, rest, module)) codes.push_back(between(rest, box));
    }
  }
  return codes;
}

}  // namespace

std::vector<StackedCode> find_stacked_codes(const CImage& ink) {
  constexpr double min_density = 0.6;  // when it leans
  std::vector<tagRECT> wide_bars;
  std::vector<tagRECT> turned_wide_bars;
  for (const Component& piece : Components(ink)) {
    if (piece.density() < min_density) continue;
    if (may_be_wide_bar(piece.box)) wide_bars.push_back(piece.box);
    if (may_be_wide_bar(piece.box.transposed())) turned_wide_bars.push_back(piece.box.transposed());
  }
  std::vector<StackedCode> codes = codes_with(wide_bars, ink);
  if (turned_wide_bars.empty()) return codes;
  for (const auto& [box, area] : codes_with(turned_wide_bars, transposed(ink)))
    codes.push_back({box.transposed(), transposed(area)});
  return codes;
}

}  // namespace zelk
