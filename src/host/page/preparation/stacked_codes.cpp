// The rows lie between two groups of bars that run through them all: a wide bar and the thin ones on its right. Their
// widths are the same in every code, so that no text passes for them, however heavy and regular it is.
#include "host/page/preparation/stacked_codes.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <span>

#include "host/image/components.h"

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

// The bars about a wide one, which may lean.
class Bars {
 public:
  Bars(const CImage& ink, const tagRECT& wide) : ink_(ink), wide_(wide), rim_(wide.height() / 10) {
    const int top = wide.top + rim_;
    const int bottom = wide.bottom - 1 - rim_;
    if (top < bottom) lean_ = static_cast<double>(middle_at(bottom) - middle_at(top)) / (bottom - top);
  }

  // With the thin bars on the right, or on the left if `step` is -1.
  std::optional<End> end_with(const EndPattern& pattern, int step) const {
    constexpr double tolerance = 0.6;
    const std::vector<int> edges = edges_of(std::size(pattern.thin_bars) + 1, step);
    if (edges.empty()) return {};
    const double module = (edges[2] - edges[0]) / (pattern.wide_bar + 1.0);
    for (int bar = 0; bar < std::ssize(pattern.thin_bars); ++bar) {
      const int distance = edges[2 * bar + 3] - edges[1];
      if (std::abs(distance - pattern.thin_bars[bar] * module) > tolerance * module + 0.5) return {};
    }
    const int outer_edge = wide_.centre_x() + step * edges.back();
    return End{{std::min(wide_.left, outer_edge), wide_.top, std::max(wide_.right, outer_edge), wide_.bottom}, module};
  }

 private:
  // Of the wide bar in that row.
  int middle_at(int y) const {
    const std::vector<PixelRun> runs = GetRuns(ink_, y, wide_.left, wide_.right);
    const auto longest = std::ranges::max_element(runs, {}, &PixelRun::length);
    return longest == runs.end() ? wide_.centre_x() : (longest->start + longest->end) / 2;
  }

  double dark_share(int x) const {
    int dark = 0;
    for (int y = wide_.top + rim_; y < wide_.bottom - rim_; ++y)
      dark += ink_.GetPixel(x + static_cast<int>(std::lround(lean_ * (y - wide_.centre_y()))), y) == 1;
    return static_cast<double>(dark) / (wide_.height() - 2 * rim_);
  }

  // Where so many bars begin and end, from the left edge of the wide one. Empty if something crosses the gaps between
  // them, or if a bar is not as long as the wide one.
  std::vector<int> edges_of(std::size_t bars, int step) const {
    constexpr double max_flaws = 0.12;
    int column = 0;
    while (column > -wide_.width() && dark_share(wide_.centre_x() + (column - 1) * step) >= 0.5) --column;
    std::vector<int> edges{column};
    double flaws = 1;  // in the clearest column since the last edge
    for (; column < 3 * wide_.width(); ++column) {
      const double share = dark_share(wide_.centre_x() + column * step);
      const bool in_bar = edges.size() % 2 == 1;
      if ((share >= 0.5) != in_bar) {
        if (flaws > max_flaws) return {};
        edges.push_back(column);
        if (edges.size() == 2 * bars) return edges;
        flaws = 1;
      }
      flaws = std::min(flaws, share >= 0.5 ? 1 - share : share);
    }
    return {};
  }

  const CImage& ink_;
  const tagRECT& wide_;
  const int rim_;
  double lean_ = 0;  // to the right, from row to row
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

}  // namespace

std::vector<StackedCode> find_stacked_codes(const CImage& ink) {
  constexpr int min_width = 12;
  constexpr double min_density = 0.6;  // when it leans
  std::vector<tagRECT> wide_bars;
  for (const Component& piece : Components(ink)) {
    if (piece.box.width() >= min_width && piece.box.height() >= piece.box.width() && piece.density() >= min_density)
      wide_bars.push_back(piece.box);
  }
  std::vector<StackedCode> codes;
  for (const int step : {1, -1}) {
    std::vector<End> left_ends;
    std::vector<End> right_ends;
    for (const tagRECT& wide : wide_bars) {
      const Bars bars(ink, wide);
      if (const auto end = bars.end_with(first_end, step)) (step > 0 ? left_ends : right_ends).push_back(*end);
      if (const auto end = bars.end_with(last_end, step)) (step > 0 ? right_ends : left_ends).push_back(*end);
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

}  // namespace zelk
