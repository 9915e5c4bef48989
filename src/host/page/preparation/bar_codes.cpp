// Strokes are wiped only if they are half as long as the bars, which no letter beside them is. So text stays even where
// something else passes for a bar code.
#include "host/page/preparation/bar_codes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/morphology.h"
#include "host/page/preparation/sample.h"
#include "host/page/preparation/stripes.h"
#include "host/page/preparation/upright_stripes.h"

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

// Black bars on light paper.
class DarkBars {
 public:
  explicit DarkBars(UprightStripes& stripes) : stripes_(stripes), shades_(stripes.shades()) { find_bars(); }

  bool are_bar_code() const;
  void wipe();

 private:
  static constexpr int most_noise = 29;  // in levels

  void find_bars() {
    const int radius = static_cast<int>(stripes_.length() / 4) + 2;
    paper_ = local_minimum(local_maximum(shades_, radius), radius);
    ink_ = paper_;
    for (int row = 0; row < ink_.height(); ++row) {
      for (int column = 0; column < ink_.width(); ++column) ink_.row(row)[column] -= shades_.row(row)[column];
    }
    // In a photograph the bars are not quite parallel.
    const int length = static_cast<int>(stripes_.length() / 2);
    bars_ = ink_;
    widen(ink_, 1 + length / 40, bars_);
    keep_long_strokes(bars_, length);
  }

  bool is_bar(int column, int row) const {
    constexpr double min_share = 0.4;
    const int bar = bars_.row(row)[column];
    return bar > most_noise && bar >= min_share * ink_.row(row)[column];
  }

  struct Rows {
    int top = 0;
    int bottom = 0;
    int length() const { return bottom - top; }
  };

  // That part of the column's bar which runs through the middle of the stripes.
  Rows bar_at(int column) const {
    int top = std::clamp(stripes_.middle_row(column), 0, shades_.height() - 1);  // a code may run off the page
    int bottom = top;
    while (top > 0 && is_bar(column, top - 1)) --top;
    while (bottom < shades_.height() && is_bar(column, bottom)) ++bottom;
    return {top, bottom};
  }

  // Only the middle of the stripes counts, for text may be close to their ends.
  bool is_dark(int column) const {
    constexpr double counted_share = 0.7;
    constexpr int min_contrast = 60;
    const int centre = stripes_.middle_row(column);
    const int reach = static_cast<int>(counted_share / 2 * stripes_.length());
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

  UprightStripes& stripes_;
  const CImage& shades_;
  CImage paper_;
  CImage ink_;   // how much darker than the paper
  CImage bars_;  // the ink that is part of a long upright stroke
};

// Nothing crosses the gaps of a code. The stems of tall letters are bars, too, but there are serifs and crossbars
// between them.
double DarkBars::share_of_crossed_gaps() const {
  int crossed = 0;
  int columns = 0;
  int last = -1;
  Rows last_bar;
  for (int column = stripes_.first_column(); column < stripes_.end_column(); ++column) {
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
bool DarkBars::are_bar_code() const {
  constexpr int min_bars = 14;
  constexpr double min_variety = 0.35;
  constexpr double min_dark_share = 0.35;
  constexpr double min_alike = 0.8;
  constexpr double max_crossed_gaps = 0.15;
  std::vector<int> widths;  // of bars and gaps by turns
  std::vector<int> lengths;
  int start = -1;
  bool in_bar = false;
  for (int column = stripes_.first_column(); column < stripes_.end_column(); ++column) {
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
void DarkBars::wipe() {
  constexpr double full_length = 0.8;
  const int width = shades_.width();
  const int reach = static_cast<int>(stripes_.length() / 8);  // to a whole bar from what blur has left of another
  std::vector<Rows> bars(width);
  for (int column = 0; column < width; ++column) bars[column] = bar_at(column);
  for (int column = 0; column < width; ++column) {
    Rows wiped = bars[column];
    if (column >= stripes_.first_column() && column < stripes_.end_column()) {
      for (int near = column - reach; near <= column + reach; ++near) {
        if (bars[near].length() > 0)
          wiped = {std::min(wiped.top, bars[near].top), std::max(wiped.bottom, bars[near].bottom)};
      }
    } else if (wiped.length() < full_length * stripes_.length() || stripes_.runs_on(wiped.top, wiped.bottom)) {
      continue;
    }
    for (int row = wiped.top; row < wiped.bottom; ++row) {
      if (is_bar(column, row)) stripes_.paint(column, row, paper_.row(row)[column]);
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
      UprightStripes on_sample(sample, stripes);
      if (!DarkBars(on_sample).are_bar_code()) continue;
      UprightStripes on_page(page, stripes.scaled(factor));
      DarkBars bars(on_page);
      if (!bars.are_bar_code()) continue;
      bars.wipe();
      found = true;
    }
  }
  return found;
}

}  // namespace zelk
