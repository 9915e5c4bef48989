// Bars are solid, equally wide and stand on one axis, as the stems of "Illi" do on their line. But letters have three
// or four heights, while every bar has its own.
#include "host/page/preparation/chart_bars.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

constexpr int thickest_line = 2;  // of the axis and the grid, which may join the bars
constexpr int fringe = 2;
constexpr double max_ink_between = 0.08;
constexpr double min_density = 0.8;  // of the bar, less the corners that its lean leaves empty
constexpr double max_slope = 0.08;   // of a photograph
constexpr int reach_in_widths = 8;   // over bars that are missing
constexpr int min_heights = 5;
constexpr int least_height_in_letters = 2;  // of the highest bar

bool is_solid_bar(const Component& shape) {
  const tagRECT& box = shape.box;
  const double lean = std::min(max_slope * box.height(), box.width() / 2.0);
  return static_cast<double>(shape.area) >= min_density * (box.width() - lean) * box.height();
}

struct Bar {
  tagRECT box;
  int width = 0;  // less than the box's where the page is askew
};

// A black axis makes the feet of grey bars so pale that they are no ink yet.
tagRECT down_to_axis(tagRECT bar, const CImage& page) {
  constexpr int palest_foot = 230;
  if (page.bits_per_pixel() == 1) return bar;
  while (bar.bottom < page.height() && page.row(bar.bottom)[bar.centre_x()] < palest_foot) ++bar.bottom;
  return bar;
}

bool stand_on_one_axis(const Bar& left, const Bar& right) {
  const int distance = right.box.left - left.box.left;
  return std::abs(left.width - right.width) <= 1 + left.width / 10 &&
         std::abs(left.box.bottom - right.box.bottom) <= 1 + max_slope * distance;
}

// Low ones do not count, for they may be full stops. Of letters that lost their hairlines, half are as high as an "n".
bool is_chart(const std::vector<tagRECT>& bars, int text_height) {
  std::vector<int> heights;
  for (const tagRECT& bar : bars) {
    if (2 * bar.height() >= 3 * bar.width()) heights.push_back(bar.height());
  }
  std::ranges::sort(heights);
  if (heights.empty() || heights.back() < least_height_in_letters * text_height) return false;
  int different = 0;
  std::ptrdiff_t most_alike = 0;
  for (auto first = heights.begin(); first != heights.end(); ++different) {
    const auto next = std::upper_bound(first, heights.end(), *first + std::max(2, *first / 12));
    most_alike = std::max(most_alike, next - first);
    first = next;
  }
  return different >= min_heights && 5 * most_alike <= 2 * std::ssize(heights);
}

// Up to the lower one of two bars nothing stands between them but lines that cross the chart. Where the stems of worn
// letters pass for bars, other letters do.
bool are_alone(const std::vector<tagRECT>& bars, const CImage& ink) {
  int other_ink = 0;
  std::int64_t area = 0;
  for (std::size_t i = 0; i + 1 < bars.size(); ++i) {
    const int height = std::min(bars[i].height(), bars[i + 1].height());
    const int foot = std::min(bars[i].bottom, bars[i + 1].bottom);
    const tagRECT gap{bars[i].right + 1, foot - height, bars[i + 1].left - 1, foot - thickest_line};
    if (gap.width() <= 0 || gap.height() <= 0) continue;
    other_ink += ImageHistogram(ink, &gap)[1];
    area += gap.area();
  }
  return other_ink <= max_ink_between * static_cast<double>(area);
}

// With the pieces of the axis and of the grid that lay between the bars, which would pass for dashes. A pale grid is
// darker beside the bars, and its traces there go too, unless a word stands among them.
void wipe(const std::vector<tagRECT>& bars, const CImage& ink, EditedPage page) {
  tagRECT chart;
  for (const tagRECT& bar : bars) chart |= bar;
  chart = chart.grown(2 * bars.front().width(), 2 * thickest_line) & ink.bounds();
  CImage rest;
  rest.GetImageArea(ink, &chart);
  for (const tagRECT& bar : bars) {
    page.wipe(bar.grown(fringe, fringe));
    const tagRECT in_chart = bar.grown(fringe, fringe).moved(-chart.left, -chart.top);
    rest.FillRect(&in_chart, 0);
  }

  const int highest_piece = std::max(thickest_line + 2, std::min(bars.front().width(), 6));
  std::vector<tagRECT> letters;  // with room for the minus before a figure
  for (const Component& shape : Components(rest)) {
    const tagRECT piece = shape.box.moved(chart.left, chart.top);
    const auto touches_piece = [&](const tagRECT& bar) { return bar.grown(fringe + 1, 0).overlaps(piece); };
    if (piece.height() > highest_piece) {
      letters.push_back(piece.grown(piece.height() / 2, 0));
    } else if (std::ranges::any_of(bars, touches_piece)) {
      page.wipe(piece.grown(1, 1));
    }
  }
  const int beside = fringe + bars.front().width() / 4;
  for (const tagRECT& bar : bars) {
    for (const tagRECT& strip : {tagRECT{bar.left - beside, bar.top, bar.left, bar.bottom + fringe},
                                 tagRECT{bar.right, bar.top, bar.right + beside, bar.bottom + fringe}}) {
      if (std::ranges::none_of(letters, [&](const tagRECT& letter) { return letter.overlaps(strip); }))
        page.wipe(strip);
    }
  }
}

}  // namespace

bool wipe_chart_bars(EditedPage page, const CImage& ink, const Components& shapes, int text_height) {
  const auto is_high = [&](const Component& shape) {
    return shape.box.height() >= least_height_in_letters * text_height && shape.box.width() > thickest_line;
  };
  if (std::ranges::none_of(shapes, is_high)) return false;
  CImage solid = ink;
  open_by_square(solid, thickest_line + 1);
  std::vector<Bar> bars;
  for (const Component& shape : Components(solid)) {
    const double width = static_cast<double>(shape.area) / shape.box.height();
    if (is_solid_bar(shape)) bars.push_back({down_to_axis(shape.box, page), static_cast<int>(std::lround(width))});
  }
  std::ranges::sort(bars, {}, [](const Bar& bar) { return bar.box.left; });

  std::vector<std::vector<Bar>> open;
  bool found = false;
  const auto close = [&](const std::vector<Bar>& bars_on_axis) {
    std::vector<tagRECT> row;
    for (const Bar& bar : bars_on_axis) row.push_back(bar.box);
    if (!is_chart(row, text_height) || !are_alone(row, ink)) return;
    wipe(row, ink, page);
    found = true;
  };
  for (const Bar& bar : bars) {
    std::erase_if(open, [&](const std::vector<Bar>& row) {
      const bool is_over = bar.box.left - row.back().box.right > reach_in_widths * row.back().width;
      if (is_over) close(row);
      return is_over;
    });
    const auto row = std::ranges::find_if(open, [&](const auto& row) { return stand_on_one_axis(row.back(), bar); });
    if (row == open.end()) {
      open.push_back({bar});
    } else if (bar.box.left + bar.width / 2 >= row->back().box.right) {
      row->push_back(bar);
    } else {
      row->back().box |= bar.box;  // a piece of the same bar
    }
  }
  std::ranges::for_each(open, close);
  return found;
}

}  // namespace zelk
