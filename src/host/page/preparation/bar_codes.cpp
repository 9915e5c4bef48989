// Black strokes are wiped only if they are half as long as the bars, which no letter beside them is, and white ones
// only if there is nothing in them. So text stays even where something else passes for a bar code.
#include "host/page/preparation/bar_codes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <optional>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/base/vectorised.h"
#include "host/image/components.h"
#include "host/image/image_ops.h"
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

constexpr int fewest_bars = 14;

// Whether the widths vary as those of a code. Hatching, staves and the keys of a piano are more even.
bool are_varied(const std::vector<int>& widths) {
  constexpr double min_variety = 0.35;
  const double count = static_cast<double>(widths.size());
  const double mean = std::accumulate(widths.begin(), widths.end(), 0.0) / count;
  double squares = 0;
  for (const int width : widths) squares += (width - mean) * (width - mean);
  return std::sqrt(squares / count) >= min_variety * mean;
}

struct Rows {
  int top = 0;
  int bottom = 0;
  int length() const { return bottom - top; }
  bool contains(int row) const { return row >= top && row < bottom; }
};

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
    return median_of(std::move(inks));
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
  std::pair<int, int> ends_of_code(const std::vector<Rows>& bars) const;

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
// widths of bars and gaps vary by 0.46 or more, of hatching and staves by less, and 0.38 to 0.6 of the area is dark,
// but less of a ruled form and nearly all of one with white rules on black. Of the bars, 0.82 or more are equally long,
// but 0.79 of a chart's at most. Of the gaps, ink crosses 0.2 at most in a blurred code, but 0.27 or more between tall
// letters.
bool DarkBars::are_bar_code() const {
  constexpr double min_dark_share = 0.35;
  constexpr double max_dark_share = 0.7;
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
  if (std::ssize(widths) < 2 * fewest_bars - 1) return false;
  const int usual = median_of(lengths);
  const auto alike =
      std::ranges::count_if(lengths, [&](int length) { return std::abs(length - usual) <= 1 + usual / 8; });
  const int whole_width = std::accumulate(widths.begin(), widths.end(), 0);
  const double dark_share = static_cast<double>(lengths.size()) / whole_width;
  return are_varied(widths) && dark_share >= min_dark_share && dark_share <= max_dark_share &&
         static_cast<double>(alike) >= min_alike * static_cast<double>(lengths.size()) &&
         share_of_crossed_gaps() <= max_crossed_gaps;
}

// Beside a code, the edges of a price or a dark badge may count as stripes, too, and its last bars may not. But a gap
// twice as wide as any in its middle ends it.
std::pair<int, int> DarkBars::ends_of_code(const std::vector<Rows>& bars) const {
  const int middle = (stripes_.first_column() + stripes_.end_column()) / 2;
  const int quarter = (stripes_.end_column() - stripes_.first_column()) / 4;
  const auto is_bar = [&](int column) { return bars[column].length() > 0; };
  int widest_gap = 1;
  for (int column = middle - quarter, gap = 0; column < middle + quarter; ++column) {
    gap = is_bar(column) ? 0 : gap + 1;
    widest_gap = std::max(widest_gap, gap);
  }
  const auto last_bar = [&](int step) {
    int last = middle;
    for (int column = middle; column >= 0 && column < std::ssize(bars); column += step) {
      if (std::abs(column - last) > 2 * widest_gap + 1) break;
      if (is_bar(column)) last = column;
    }
    return last;
  };
  return {last_bar(-1), last_bar(1) + 1};
}

// Large letters may stand beside a low code, and the sides of a frame that runs on, so only strokes of its length go
// there. Above and below, letters may be as close as the strokes are long, so none goes beyond the bars about it.
void DarkBars::wipe() {
  constexpr double full_length = 0.8;
  const int width = shades_.width();
  const int reach = static_cast<int>(stripes_.length() / 8);  // to a whole bar from what blur has left of another
  std::vector<Rows> bars(width);
  for (int column = 0; column < width; ++column) bars[column] = bar_at(column);
  const auto [start, end] = ends_of_code(bars);
  for (int column = start; column < end; ++column) {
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

// White bars on a dark label. The ground closes each of them in, and nothing else is in or between them. The white rows
// of a form or a table hold dark text, though perhaps far from where the stripes were found.
class WhiteBars {
 public:
  explicit WhiteBars(UprightStripes& stripes) : stripes_(stripes), shades_(stripes.shades()) {}

  bool lie_on_dark_ground() const;  // quick
  bool are_bar_code();
  void wipe();

 private:
  int row_by_middle(int column, int rows_below) const {
    return std::clamp(stripes_.middle_row(column) + rows_below, 0, shades_.height() - 1);
  }

  // So far from the ground's shade to that of the bars, or 0 if they hardly differ.
  int shade_between(double way) const;
  bool find_longest_row();
  // So many that there is a bar among them.
  std::pair<int, int> columns_near(int column) const {
    return {std::max(column - length_ / 2, from_), std::min(column + length_ / 2, to_)};
  }
  void find_ends();
  bool are_crossed() const;
  bool hold_text() const;
  std::vector<int> shades_beyond_ends() const;

  bool is_whole(const Component& mark) const { return 8 * mark.box.height() >= 7 * length_ - 8; }

  // Some bars may reach down between the figures. A stripe that runs on may hold text further on.
  bool may_be_bar(const Component& mark) const {
    return mark.box.top > 0 && mark.box.bottom < shades_.height() && 3 * mark.box.height() <= 4 * length_ + 3 &&
           mark.box.width() <= length_;
  }

  bool is_in_code(const Component& mark) const {
    const int column = mark.box.centre_x();
    return column >= from_ && column < to_ && ends_[column - from_].contains(mark.box.centre_y());
  }

  // Blur breaks and joins bars, but what is left of them and of the gaps still runs along them.
  bool is_text(const Component& mark) const {
    constexpr int largest_speck = 5;
    return mark.area > largest_speck && mark.box.height() < 3 * mark.box.width() && !is_whole(mark) && is_in_code(mark);
  }

  // Blur may join them to the bars above. Bars that reach down between the figures are thin.
  bool is_joined_figure(const Component& mark, int row) const {
    const int slack = 1 + length_ / 40;
    const Rows& ends = ends_[mark.box.centre_x() - from_];
    return 10 * mark.box.width() > length_ && !Rows{ends.top - slack, ends.bottom + slack}.contains(row);
  }

  static constexpr double bar_limit = 0.4;  // thin bars are blurred to half the shade of wide ones

  UprightStripes& stripes_;
  const CImage& shades_;
  std::optional<Components> light_;
  std::vector<const Component*> in_middle_;  // the light one halfway along the stripes, by column
  int length_ = 0;                           // of most bars
  int from_ = 0;                             // the columns from the first bar to the last
  int to_ = 0;
  std::vector<Rows> ends_;  // of most bars near each of these columns
};

int WhiteBars::shade_between(double way) const {
  constexpr int min_contrast = 60;
  PixelCounts counts{};
  for (int column = stripes_.first_column(); column < stripes_.end_column(); ++column)
    ++counts[shades_.row(row_by_middle(column, 0))[column]];
  const int ground = level_fractile(counts, 0.1);
  const int bars = level_fractile(counts, 0.9);
  return bars - ground < min_contrast ? 0 : static_cast<int>(std::lround(ground + way * (bars - ground)));
}

bool WhiteBars::lie_on_dark_ground() const {
  const int limit = shade_between(0.5);
  const int beyond = static_cast<int>(5 * stripes_.length() / 8) + 4;
  int balance = 0;
  for (int column = stripes_.first_column(); column < stripes_.end_column(); ++column) {
    for (const int rows : {-beyond, beyond})
      balance += shades_.row(row_by_middle(column, rows))[column] < limit ? 1 : -1;
  }
  return balance > 0;
}

// Letters or the side of the label may stand beside the code.
bool WhiteBars::find_longest_row() {
  light_.emplace(ImageCutThreshold(shades_, shade_between(bar_limit)), false);
  std::vector<int> lengths;
  for (int column = 0; column < shades_.width(); ++column) {
    const int number = light_->at(column, row_by_middle(column, 0));
    in_middle_.push_back(number < 0 ? nullptr : &(*light_)[number]);
    if (number >= 0 && column >= stripes_.first_column() && column < stripes_.end_column())
      lengths.push_back((*light_)[number].box.height());
  }
  if (lengths.empty()) return false;
  length_ = median_of(std::move(lengths));

  int from = -1;
  int to = 0;
  for (int column = 0; column < shades_.width(); ++column) {
    const Component* mark = in_middle_[column];
    if (mark && !may_be_bar(*mark)) from = -1;
    if (!mark || !may_be_bar(*mark) || !is_whole(*mark)) continue;
    if (from < 0 || 3 * (column - to) > length_) from = column;
    to = column + 1;
    if (to - from > to_ - from_) {
      from_ = from;
      to_ = to;
    }
  }
  return to_ > from_;
}

void WhiteBars::find_ends() {
  std::vector<int> tops;
  std::vector<int> bottoms;
  for (int column = from_; column < to_; ++column) {
    tops.clear();
    bottoms.clear();
    const auto [from, to] = columns_near(column);
    for (int near = from; near < to; ++near) {
      const Component* mark = in_middle_[near];
      if (!mark || !is_whole(*mark)) continue;
      tops.push_back(mark->box.top);
      bottoms.push_back(mark->box.bottom);
    }
    ends_.push_back({median_of(tops), median_of(bottoms)});
  }
}

// Tall narrow capitals stand as close as bars, but their feet, slants and crossbars run into the gaps. The columns at
// the edges of bars don't count, for bars may lean. Of the others, 0.03 at most were crossed in all but 7 of 330 codes,
// 0.06 or more in capitals.
bool WhiteBars::are_crossed() const {
  constexpr double max_crossed = 0.05;
  constexpr double max_speckled = 0.05;  // of a column
  const int limit = shade_between(bar_limit);
  std::vector<double> light;  // the share of each column
  for (int column = from_; column < to_; ++column) {
    const Rows& ends = ends_[column - from_];
    const int blur = 2 + ends.length() / 16;
    int count = 0;
    for (int row = ends.top + blur; row < ends.bottom - blur; ++row) count += shades_.row(row)[column] >= limit;
    light.push_back(static_cast<double>(count) / std::max(ends.length() - 2 * blur, 1));
  }
  const auto is_bar = [&](std::size_t column) { return light[column] > 0.5; };
  int inner = 0;
  int crossed = 0;
  for (std::size_t i = 1; i + 1 < light.size(); ++i) {
    if (is_bar(i - 1) != is_bar(i) || is_bar(i + 1) != is_bar(i)) continue;
    ++inner;
    crossed += std::min(light[i], 1 - light[i]) > max_speckled;
  }
  return crossed >= max_crossed * inner;
}

// Letters may be pale, dim or blurred. Noise in photographs made up 0.15 of the contrast at most.
bool WhiteBars::hold_text() const {
  const auto shows_text = [&](double way, bool is_dark) {
    return std::ranges::any_of(Components(ImageCutThreshold(shades_, shade_between(way)), is_dark),
                               [&](const Component& mark) { return is_text(mark); });
  };
  return std::ranges::any_of(std::array{0.2, 0.35, 0.5},
                             [&](double way) { return shows_text(way, false) || shows_text(1 - way, true); });
}

bool WhiteBars::are_bar_code() {
  constexpr double min_whole = 0.8;
  if (!find_longest_row()) return false;
  std::vector<int> bars;  // their widths
  std::vector<int> gaps;
  int whole = 0;
  for (int column = from_; column < to_; ++column) {
    const Component* mark = in_middle_[column];
    std::vector<int>& widths = mark ? bars : gaps;
    if (column == from_ || !mark != !in_middle_[column - 1]) widths.push_back(0);
    ++widths.back();
    whole += mark && is_whole(*mark);
  }
  if (std::ssize(bars) < fewest_bars || !are_varied(bars) || !are_varied(gaps)) return false;
  if (whole < min_whole * std::accumulate(bars.begin(), bars.end(), 0)) return false;
  find_ends();
  return !are_crossed() && !hold_text();
}

// Most of what lies there is ground, even if there is text.
std::vector<int> WhiteBars::shades_beyond_ends() const {
  const int distance = 5 + length_ / 40;
  std::vector<int> result;
  std::vector<int> shades;
  for (int column = from_; column < to_; ++column) {
    shades.clear();
    const auto [from, to] = columns_near(column);
    for (int near = from; near < to; ++near) {
      const Rows& ends = ends_[near - from_];
      for (const int row : {ends.top - distance, ends.bottom + distance})
        shades.push_back(shades_.row(std::clamp(row, 0, shades_.height() - 1))[near]);
    }
    result.push_back(median_of(shades));
  }
  return result;
}

void WhiteBars::wipe() {
  constexpr int soft_edge = 2;
  CImage wiped(shades_.size(), {}, 1);
  light_->for_each_run([&](int number, int row, const PixelRun& run) {
    const Component& mark = (*light_)[number];
    if (is_in_code(mark) && may_be_bar(mark) && !is_joined_figure(mark, row))
      fill_bits(wiped.row(row), run.start, run.end, true);
  });
  for (int i = 0; i < soft_edge; ++i) ImgDilatation8(wiped);
  const std::vector<int> ground = shades_beyond_ends();
  for (int row = 0; row < wiped.height(); ++row) {
    for (int column = 0; column < wiped.width(); ++column) {
      if (bit_at(wiped.row(row), column))
        stripes_.paint(column, row, ground[std::clamp(column, from_, to_ - 1) - from_]);
    }
  }
}

template <typename Bars>
bool wipe_if_code(EditedPage page, const Stripes& stripes) {
  UprightStripes on_page(page, stripes);
  Bars bars(on_page);
  if (!bars.are_bar_code()) return false;
  bars.wipe();
  return true;
}

}  // namespace

bool wipe_bar_codes(EditedPage page) {
  const int step = sampling_step(page->size());
  bool found = false;
  // The second search is for bars that are too wide for the first.
  for (const int factor : {step, 2 * step}) {
    CImage sample = sampled(page, factor);
    for (const Stripes& stripes : find_stripes(sample)) {
      UprightStripes on_sample(sample, stripes);
      const Stripes on_page = stripes.scaled(factor);
      if (WhiteBars(on_sample).lie_on_dark_ground() && wipe_if_code<WhiteBars>(page, on_page)) {
        found = true;
      } else if (DarkBars(on_sample).are_bar_code() && wipe_if_code<DarkBars>(page, on_page)) {
        found = true;
      }
    }
  }
  return found;
}

}  // namespace zelk
