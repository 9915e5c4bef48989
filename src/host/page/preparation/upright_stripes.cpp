/*
 * Copies a striped piece of the page into an upright 8-bit image, and paints strokes back through
 * the same mapping. The constructor places the piece, finds how far each column leans, and only
 * then copies the shades. Reading and painting both go through across_at(), so a column and row
 * mean the same spot in each. Painting leaves the copied shades as they were.
 */
#include "host/page/preparation/upright_stripes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace zelk {

UprightStripes::UprightStripes(EditedPage page, const Stripes& stripes)
    : page_(page),
      stripes_(stripes),
      lie_(std::abs(stripes.dy) > std::abs(stripes.dx)),
      margin_(static_cast<int>(stripes.length / 4 + stripes.doubtful_end) + 4) {
  cut_out();
}

int UprightStripes::row_of(double across, double along) const {
  const double row = lie_ ? across * stripes_.dx - along * stripes_.dy : across * stripes_.dy + along * stripes_.dx;
  return static_cast<int>(std::floor(row)) - top_;
}

void UprightStripes::cut_out() {
  const auto [left, right] =
      std::minmax({stripes_.across.from / across_per_column(), stripes_.across.to / across_per_column()});
  // top_ is still 0 here, so row_of() gives rows of the page. The slant decides which of the four
  // corners lies outermost.
  const auto [from, to] =
      std::minmax({row_of(stripes_.across.from, stripes_.along.from), row_of(stripes_.across.from, stripes_.along.to),
                   row_of(stripes_.across.to, stripes_.along.from), row_of(stripes_.across.to, stripes_.along.to)});
  left_ = static_cast<int>(left) - side_margin();
  top_ = std::max(from - margin_, 0);
  const int bottom = std::min(to + margin_, lie_ ? page_->width() : page_->height());
  shades_.Create({static_cast<int>(right) + side_margin() - left_, std::max(bottom - top_, 0)}, {}, 8);
  measure_lean(shades_.width());
  for (int row = 0; row < shades_.height(); ++row) {
    for (int column = 0; column < shades_.width(); ++column)
      shades_.row(row)[column] = shade_at(across_at(column, row), row);
  }
}

// Slopes tell the direction of hard edges but roughly, and in a photograph taken at a slant each bar leans another
// way. So the shades near both ends of the bars are matched, those of the left half and those of the right.
void UprightStripes::measure_lean(int width) {
  constexpr double matched_share = 0.35;  // of a bar, from its middle
  constexpr double max_lean = 0.1;
  // Zeros first, for across_at() reads lean_ during the matching. The extra entry serves paint(),
  // which asks for the column after the last.
  lean_.assign(width + 1, 0);
  const int reach = static_cast<int>(matched_share * stripes_.length);
  // For bars 100 long, reach is 35 and the furthest shift 7, a lean of 7 / 70 = 0.1.
  const int furthest = static_cast<int>(std::ceil(2 * reach * max_lean));
  const auto shades_at = [&](int rows_from_middle) {
    std::vector<int> shades(width);
    for (int column = 0; column < width; ++column) {
      const int row = middle_row(column) + rows_from_middle;
      shades[column] = shade_at(across_at(column, row), row);
    }
    return shades;
  };
  const std::vector<int> upper = shades_at(-reach);
  const std::vector<int> lower = shades_at(reach);
  const auto lean_between = [&](int from, int to) {
    std::int64_t least = std::numeric_limits<std::int64_t>::max();
    int best = 0;
    for (int i = 0; i <= 2 * furthest; ++i) {
      // Goes 0, -1, 1, -2, 2 and so on. Only a smaller difference replaces the best, so even paper
      // gives no lean.
      const int shift = i % 2 == 0 ? i / 2 : -(i + 1) / 2;
      std::int64_t difference = 0;
      for (int column = from; column < to; ++column) difference += std::abs(upper[column] - lower[column + shift]);
      if (difference < least) {
        least = difference;
        best = shift;
      }
    }
    return best / (2.0 * reach);
  };
  const int middle = width / 2;
  const double left = lean_between(side_margin(), middle);
  const double right = lean_between(middle, width - side_margin());
  const double half = middle - side_margin();
  // Each half's lean holds at the centre of that half, and the line through both runs on to the
  // edges: -0.02 and 0.04 give 0.01 in the middle and -0.05 at the first striped column.
  for (int column = 0; column <= width; ++column)
    lean_[column] = (left + right) / 2 + (right - left) * (column - middle) / half;
}

// The slope follows the stripes' common direction; the lean turns the column about its middle row,
// where it adds nothing.
int UprightStripes::across_at(int column, int row) const {
  const double slope = (lie_ ? stripes_.dx : stripes_.dy) / across_per_column();
  return left_ + column +
         static_cast<int>(std::lround(lean_[column] * (row - middle_row(column)) - slope * (top_ + row)));
}

int UprightStripes::shade_at(int across, int row) const {
  const int value = lie_ ? page_->GetPixel(top_ + row, across) : page_->GetPixel(across, top_ + row);
  return value < 0 ? 255 : is_bilevel() ? 255 * (1 - value) : value;
}

int UprightStripes::middle_row(int column) const {
  return row_of((left_ + column) * across_per_column(), stripes_.middle);
}

// bottom is one past the stroke's last row.
bool UprightStripes::runs_on(int top, int bottom) const {
  const int page_end = lie_ ? page_->width() : page_->height();
  return (top_ > 0 && top == 0) || (top_ + height() < page_end && bottom == height());
}

void UprightStripes::paint(int column, int row, int shade) {
  const int value = is_bilevel() ? shade < 128 : shade;
  const int from = across_at(column, row);
  // If this column falls on 50 and the next on 52, both 50 and 51 are filled; if both fall on 50,
  // that pixel is still painted.
  for (int across = from; across < std::max(across_at(column + 1, row), from + 1); ++across)
    lie_ ? page_.change().SetPixel(top_ + row, across, value) : page_.change().SetPixel(across, top_ + row, value);
}

}  // namespace zelk
