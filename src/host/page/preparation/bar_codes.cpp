// Strokes are wiped only if they are half as long as the bars, which no letter beside them is. So text stays even where
// something else passes for a bar code.
#include "host/page/preparation/bar_codes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <numeric>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/morphology.h"
#include "host/page/preparation/sample.h"
#include "host/page/preparation/stripes.h"

namespace zelk {
namespace {

ZELK_VECTORISED void take_least(const std::uint8_t* other, int width, std::uint8_t* row) {
  for (int x = 0; x < width; ++x) row[x] = std::min(row[x], other[x]);
}

ZELK_VECTORISED void take_greatest(const std::uint8_t* other, int width, std::uint8_t* row) {
  for (int x = 0; x < width; ++x) row[x] = std::max(row[x], other[x]);
}

void widen(const CImage& image, int reach, CImage& result) {
  const int width = image.width();
  for (int y = 0; y < image.height(); ++y) {
    for (int i = 1; i <= std::min(reach, width); ++i) {
      take_greatest(image.row(y) + i, width - i, result.row(y));
      take_greatest(image.row(y), width - i, result.row(y) + i);
    }
  }
}

// Keeps what is as dark over `length` rows on end.
void keep_long_strokes(CImage& ink, int length) {
  const int height = ink.height();
  for (int reached = 1, step = 0; reached < length; reached += step) {
    step = std::min(reached, length - reached);
    for (int y = 0; y + step < height; ++y) take_least(ink.row(y + step), ink.width(), ink.row(y));
    for (int y = std::max(height - step, 0); y < height; ++y) std::fill_n(ink.row(y), ink.width(), 0);
  }
  for (int reached = 1, step = 0; reached < length; reached += step) {
    step = std::min(reached, length - reached);
    for (int y = height - 1; y >= step; --y) take_greatest(ink.row(y - step), ink.width(), ink.row(y));
  }
}

// A piece of the page, sheared so that the stripes stand upright. Each of its pixels is one of the page's.
class UprightStripes {
 public:
  UprightStripes(CImage& page, const Stripes& stripes)
      : page_(page),
        stripes_(stripes),
        lie_(std::abs(stripes.dy) > std::abs(stripes.dx)),
        margin_(static_cast<int>(stripes.length / 4 + stripes.doubtful_end) + 4) {
    cut_out();
    find_bars();
  }

  bool are_bar_code() const;
  void wipe();

 private:
  static constexpr int most_noise = 29;  // in levels

  bool is_bilevel() const { return page_.bits_per_pixel() == 1; }
  double across_per_column() const { return lie_ ? stripes_.dy : stripes_.dx; }

  int row_of(double across, double along) const {
    const double row = lie_ ? across * stripes_.dx - along * stripes_.dy : across * stripes_.dy + along * stripes_.dx;
    return static_cast<int>(std::floor(row)) - top_;
  }

  int side_margin() const { return 4 * margin_; }  // over a wide gap to the last bars

  // With a margin for the longest bars and for those at either end.
  void cut_out() {
    const auto [left, right] =
        std::minmax({stripes_.across.from / across_per_column(), stripes_.across.to / across_per_column()});
    const auto [from, to] =
        std::minmax({row_of(stripes_.across.from, stripes_.along.from), row_of(stripes_.across.from, stripes_.along.to),
                     row_of(stripes_.across.to, stripes_.along.from), row_of(stripes_.across.to, stripes_.along.to)});
    left_ = static_cast<int>(left) - side_margin();
    top_ = std::max(from - margin_, 0);
    const int bottom = std::min(to + margin_, lie_ ? page_.width() : page_.height());
    shades_.Create({static_cast<int>(right) + side_margin() - left_, std::max(bottom - top_, 0)}, {}, 8);
    measure_lean(shades_.width());
    for (int row = 0; row < shades_.height(); ++row) {
      for (int column = 0; column < shades_.width(); ++column)
        shades_.row(row)[column] = shade_at(across_at(column, row), row);
    }
  }

  // Slopes tell the direction of hard edges but roughly, and in a photograph taken at a slant each bar leans another
  // way. So the shades near both ends of the bars are matched, those of the left half and those of the right.
  void measure_lean(int width) {
    constexpr double matched_share = 0.35;  // of a bar, from its middle
    constexpr double max_lean = 0.1;
    lean_.assign(width + 1, 0);
    const int reach = static_cast<int>(matched_share * stripes_.length);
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
    for (int column = 0; column <= width; ++column)
      lean_[column] = (left + right) / 2 + (right - left) * (column - middle) / half;
  }

  int across_at(int column, int row) const {
    const double slope = (lie_ ? stripes_.dx : stripes_.dy) / across_per_column();
    return left_ + column +
           static_cast<int>(std::lround(lean_[column] * (row - middle_row(column)) - slope * (top_ + row)));
  }

  int shade_at(int across, int row) const {
    const int value = lie_ ? page_.GetPixel(top_ + row, across) : page_.GetPixel(across, top_ + row);
    return value < 0 ? 255 : is_bilevel() ? 255 * (1 - value) : value;
  }

  void find_bars() {
    const int radius = static_cast<int>(stripes_.length / 4) + 2;
    paper_ = local_minimum(local_maximum(shades_, radius), radius);
    ink_ = paper_;
    for (int row = 0; row < ink_.height(); ++row) {
      for (int column = 0; column < ink_.width(); ++column) ink_.row(row)[column] -= shades_.row(row)[column];
    }
    // In a photograph the bars are not quite parallel.
    const int length = static_cast<int>(stripes_.length / 2);
    bars_ = ink_;
    widen(ink_, 1 + length / 40, bars_);
    keep_long_strokes(bars_, length);
  }

  bool is_bar(int column, int row) const {
    constexpr double min_share = 0.4;
    const int bar = bars_.row(row)[column];
    return bar > most_noise && bar >= min_share * ink_.row(row)[column];
  }

  int middle_row(int column) const {
    const double middle = (stripes_.along.from + stripes_.along.to) / 2;
    return row_of((left_ + column) * across_per_column(), middle);
  }

  struct Rows {
    int top = 0;
    int bottom = 0;
    int length() const { return bottom - top; }
  };

  // That part of the column's bar which runs through the middle of the stripes.
  Rows bar_at(int column) const {
    int top = std::clamp(middle_row(column), 0, shades_.height() - 1);  // a code may run off the page
    int bottom = top;
    while (top > 0 && is_bar(column, top - 1)) --top;
    while (bottom < shades_.height() && is_bar(column, bottom)) ++bottom;
    return {top, bottom};
  }

  bool runs_on(const Rows& bar) const {
    const int page_end = lie_ ? page_.width() : page_.height();
    return (top_ > 0 && bar.top == 0) || (top_ + shades_.height() < page_end && bar.bottom == shades_.height());
  }

  // Only the middle of the stripes counts, for text may be close to their ends.
  bool is_dark(int column) const {
    constexpr double counted_share = 0.7;
    constexpr int min_contrast = 60;
    const int centre = middle_row(column);
    const int reach = static_cast<int>(counted_share / 2 * stripes_.length);
    int balance = 0;
    for (int row = std::max(centre - reach, 0); row < std::min(centre + reach + 1, shades_.height()); ++row)
      balance += ink_.row(row)[column] >= min_contrast ? 1 : -1;
    return balance > 0;
  }

  int usual_ink(int column, const Rows& rows) const {
    std::vector<int> inks;
    for (int row = rows.top; row < rows.bottom; ++row) inks.push_back(ink_.row(row)[column]);
    std::ranges::nth_element(inks, inks.begin() + std::ssize(inks) / 2);
    return inks[inks.size() / 2];
  }

  // Whether some of the column is much darker than the blur that may lie all along it.
  bool is_crossed(int column, const Rows& rows, int ink_of_bars) const {
    constexpr double min_share = 0.03;
    const int usual = usual_ink(column, rows);
    const int dark = usual + std::max(most_noise, (ink_of_bars - usual) / 2);
    int crossing = 0;
    for (int row = rows.top; row < rows.bottom; ++row) crossing += ink_.row(row)[column] > dark;
    return crossing > min_share * rows.length();
  }

  double share_of_crossed_gaps() const;

  CImage& page_;
  const Stripes stripes_;
  const bool lie_;
  const int margin_;
  int left_ = 0;
  int top_ = 0;
  std::vector<double> lean_;  // of each column, beside that of the stripes on average
  CImage shades_;
  CImage paper_;
  CImage ink_;   // how much darker than the paper
  CImage bars_;  // the ink that is part of a long upright stroke
};

// Nothing crosses the gaps of a code. The stems of tall letters are bars, too, but there are serifs and crossbars
// between them.
double UprightStripes::share_of_crossed_gaps() const {
  int crossed = 0;
  int columns = 0;
  int last = -1;
  Rows last_bar;
  for (int column = side_margin(); column < shades_.width() - side_margin(); ++column) {
    if (!is_dark(column)) continue;
    const Rows bar = bar_at(column);
    Rows rows{std::max(bar.top, last_bar.top), std::min(bar.bottom, last_bar.bottom)};
    const int blur = 2 + rows.length() / 16;
    rows = {rows.top + blur, rows.bottom - blur};
    if (last >= 0 && rows.length() > 0) {
      const int ink_of_bars = (usual_ink(last, rows) + usual_ink(column, rows)) / 2;
      const int edge = 1 + rows.length() / 40;  // the bars may lean
      for (int gap = last + 1 + edge; gap < column - edge; ++gap, ++columns)
        crossed += is_crossed(gap, rows, ink_of_bars);
    }
    last = column;
    last_bar = bar;
  }
  return columns == 0 ? 0 : static_cast<double>(crossed) / columns;
}

// The limits were found on 120 drawn and photographed labels. The most blurred code showed 16 of its 30 bars. The
// widths of bars and gaps vary by 0.46 or more, of hatching and staves by less, and 0.38 or more of the area is dark,
// but less of a ruled form. Of the bars, 0.82 or more are equally long, but 0.79 of a chart's at most. Of the gaps, ink
// crosses 0.2 at most in a blurred code, but 0.27 or more between tall letters.
bool UprightStripes::are_bar_code() const {
  constexpr int min_bars = 14;
  constexpr double min_variety = 0.35;
  constexpr double min_dark_share = 0.35;
  constexpr double min_alike = 0.8;
  constexpr double max_crossed_gaps = 0.15;
  std::vector<int> widths;  // of bars and gaps by turns
  std::vector<int> lengths;
  int start = -1;
  bool in_bar = false;
  for (int column = side_margin(); column < shades_.width() - side_margin(); ++column) {
    const bool is_in_bar = is_dark(column);
    if (is_in_bar) lengths.push_back(bar_at(column).length());
    if (is_in_bar == in_bar) continue;
    if (start >= 0) widths.push_back(column - start);
    start = column;
    in_bar = is_in_bar;
  }
  if (std::ssize(widths) < 2 * min_bars - 1) return false;
  std::ranges::nth_element(lengths, lengths.begin() + std::ssize(lengths) / 2);
  const int usual = lengths[lengths.size() / 2];
  const auto alike =
      std::ranges::count_if(lengths, [&](int length) { return std::abs(length - usual) <= 1 + usual / 8; });
  const double count = std::ssize(widths);
  const double mean = std::accumulate(widths.begin(), widths.end(), 0.0) / count;
  double squares = 0;
  for (const int width : widths) squares += (width - mean) * (width - mean);
  const double dark_share = static_cast<double>(lengths.size()) / (count * mean);
  return std::sqrt(squares / count) >= min_variety * mean && dark_share >= min_dark_share &&
         static_cast<double>(alike) >= min_alike * static_cast<double>(lengths.size()) &&
         share_of_crossed_gaps() <= max_crossed_gaps;
}

// Large letters may stand beside a low code, and the sides of a frame that runs on, so only strokes of its length go
// there. Above and below, letters may be as close as the strokes are long, so none goes beyond the bars about it.
void UprightStripes::wipe() {
  constexpr double full_length = 0.8;
  const int width = shades_.width();
  const int reach = static_cast<int>(stripes_.length / 8);  // to a whole bar from what blur has left of another
  std::vector<Rows> bars(width);
  for (int column = 0; column < width; ++column) bars[column] = bar_at(column);
  for (int column = 0; column < width; ++column) {
    Rows wiped = bars[column];
    if (column >= side_margin() && column < width - side_margin()) {
      for (int near = column - reach; near <= column + reach; ++near) {
        if (bars[near].length() > 0)
          wiped = {std::min(wiped.top, bars[near].top), std::max(wiped.bottom, bars[near].bottom)};
      }
    } else if (wiped.length() < full_length * stripes_.length || runs_on(wiped)) {
      continue;
    }
    for (int row = wiped.top; row < wiped.bottom; ++row) {
      if (!is_bar(column, row)) continue;
      const int colour = is_bilevel() ? 0 : paper_.row(row)[column];
      const int from = across_at(column, row);
      for (int across = from; across < std::max(across_at(column + 1, row), from + 1); ++across)
        lie_ ? page_.SetPixel(top_ + row, across, colour) : page_.SetPixel(across, top_ + row, colour);
    }
  }
}

}  // namespace

bool wipe_bar_codes(CImage& page) {
  const int step = sampling_step(page.size());
  bool found = false;
  // The second search is for bars that are too wide for the first.
  for (const int factor : {step, 2 * step}) {
    CImage sample = sampled(page, factor);
    for (const Stripes& stripes : find_stripes(sample)) {
      if (!UprightStripes(sample, stripes).are_bar_code()) continue;
      UprightStripes on_page(page, stripes.scaled(factor));
      if (!on_page.are_bar_code()) continue;
      on_page.wipe();
      found = true;
    }
  }
  return found;
}

}  // namespace zelk
