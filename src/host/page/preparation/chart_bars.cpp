// Bars are solid, equally wide and stand on one axis, as the stems of "Illi" do on their line. But letters have three
// or four heights, while every bar has its own.
#include "host/page/preparation/chart_bars.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "host/image/image_ops.h"

namespace zelk {
namespace {

constexpr int narrowest_bar = 2;
constexpr double min_density = 0.8;   // lower than 1 where the page is askew
constexpr double max_roughness = 1.2;  // of its outline, which has no holes
constexpr double max_slope = 0.03;
constexpr int reach_in_widths = 8;  // over bars that are missing
constexpr int min_heights = 5;

bool is_solid_bar(const Component& shape) {
  const tagRECT& box = shape.box;
  return box.width() >= narrowest_bar && box.height() >= narrowest_bar && shape.density() >= min_density &&
         static_cast<double>(shape.perimeter) <= max_roughness * 2 * (box.width() + box.height());
}

bool stand_on_one_axis(const tagRECT& left, const tagRECT& right) {
  const int distance = right.left - left.left;
  return std::abs(left.width() - right.width()) <= 1 + left.width() / 10 &&
         std::abs(left.bottom - right.bottom) <= 1 + max_slope * distance;
}

// Low ones do not count, for they may be full stops.
bool is_chart(const std::vector<tagRECT>& bars) {
  std::vector<int> heights;
  for (const tagRECT& bar : bars) {
    if (2 * bar.height() >= 3 * bar.width()) heights.push_back(bar.height());
  }
  if (heights.empty()) return false;
  std::ranges::sort(heights);
  int count = 0;
  int last = 0;
  for (const int height : heights) {
    if (height <= last + std::max(2, last / 12)) continue;
    ++count;
    last = height;
  }
  return count >= min_heights && heights.back() >= 2 * heights.front();
}

}  // namespace

bool wipe_chart_bars(CImage& page, const Components& ink) {
  std::vector<tagRECT> bars;
  for (const Component& shape : ink) {
    if (is_solid_bar(shape)) bars.push_back(shape.box);
  }
  std::ranges::sort(bars, {}, &tagRECT::left);

  std::vector<std::vector<tagRECT>> open;
  std::vector<tagRECT> found;
  const auto close = [&](const std::vector<tagRECT>& row) {
    if (is_chart(row)) found.insert(found.end(), row.begin(), row.end());
  };
  for (const tagRECT& bar : bars) {
    std::erase_if(open, [&](const std::vector<tagRECT>& row) {
      const bool is_over = bar.left - row.back().right > reach_in_widths * row.back().width();
      if (is_over) close(row);
      return is_over;
    });
    const auto row = std::ranges::find_if(open, [&](const auto& row) { return stand_on_one_axis(row.back(), bar); });
    row != open.end() ? row->push_back(bar) : open.push_back({bar});
  }
  std::ranges::for_each(open, close);

  const int paper = page.bits_per_pixel() == 1 ? 0 : 255;
  for (const tagRECT& bar : found) {
    const tagRECT with_fringe = bar.grown(2 + bar.width() / 4, 2) & page.bounds();
    page.FillRect(&with_fringe, paper);
  }
  return !found.empty();
}

}  // namespace zelk
