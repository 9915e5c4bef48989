// What looks like a code is wiped only if its bars stand the tests that letters, scales, charts and tables fail. Even
// then, only strokes go that are half as long as the bars, which no letter beside them is.
#include "host/page/preparation/bar_codes.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

#include "host/base/median.h"
#include "host/base/vectorised.h"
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

// The standard deviation, as a share of the mean.
double variety(const std::vector<double>& values) {
  const double count = static_cast<double>(values.size());
  const double mean = std::accumulate(values.begin(), values.end(), 0.0) / count;
  double squares = 0;
  for (const double value : values) squares += (value - mean) * (value - mean);
  return std::sqrt(squares / count) / mean;
}

struct Rows {
  int top = 0;
  int bottom = 0;
  int length() const { return bottom - top; }
  Rows without(int margin) const { return {top + margin, bottom - margin}; }
};

struct CodeBar {
  int start = 0;  // of its columns
  int end = 0;
  double width = 0;  // in columns, before anything was blurred
  Rows rows;
};

// The bars at the ends and in the middle of a code on goods reach down between the figures, all to one line. In a
// chart, every bar has a length of its own.
bool have_one_length_or_two(std::span<const CodeBar> bars) {
  constexpr double min_usual = 0.6;   // of all bars
  constexpr double min_alike = 0.82;  // 0.84 in worn codes, 0.79 at most in charts
  std::vector<int> lengths;
  for (const CodeBar& bar : bars) lengths.push_back(bar.rows.length());
  std::ranges::sort(lengths);
  const int usual = lengths[lengths.size() / 2];
  const int longer = std::min(lengths[lengths.size() * 9 / 10], 3 * usual / 2);  // a rule of a table is longer still
  const auto are_alike = [](int length, int other) { return std::abs(length - other) <= 1 + other / 8; };
  const auto share = [&](auto test) {
    return static_cast<double>(std::ranges::count_if(lengths, test)) / static_cast<double>(lengths.size());
  };
  return share([&](int length) { return are_alike(length, usual); }) >= min_usual &&
         share([&](int length) { return are_alike(length, usual) || are_alike(length, longer); }) >= min_alike;
}

// The stems of letters are equally wide, and the lines of a hatching, however worn, stand equally far apart.
bool vary_as_in_code(std::span<const CodeBar> bars) {
  constexpr double min_variety_of_widths = 0.27;    // of codes 0.28 or more, of "I|I|" 0.26
  constexpr double min_variety_of_distances = 0.1;  // of codes 0.13 or more
  std::vector<double> widths;
  std::vector<double> distances;
  for (std::size_t i = 0; i < bars.size(); ++i) {
    widths.push_back(bars[i].width);
    if (i > 0) distances.push_back((bars[i].start + bars[i].end - bars[i - 1].start - bars[i - 1].end) / 2.0);
  }
  return variety(widths) >= min_variety_of_widths && variety(distances) >= min_variety_of_distances;
}

// Less of a ruled form is dark, and nearly all of one with white rules on black.
bool are_half_dark(std::span<const CodeBar> bars) {
  constexpr double min_share = 0.35;
  constexpr double max_share = 0.7;
  double dark = 0;
  for (const CodeBar& bar : bars) dark += bar.width;
  const int width = bars.back().end - bars.front().start;
  return dark >= min_share * width && dark <= max_share * width;
}

bool look_like_code(std::span<const CodeBar> bars) {
  return vary_as_in_code(bars) && are_half_dark(bars) && have_one_length_or_two(bars);
}

// Where the ink begins to grow and to fade, by turns.
std::vector<int> turns_of(const std::vector<int>& inks, int least_swing) {
  std::vector<int> turns{0};
  bool grows = true;
  int furthest = 0;
  for (int column = 1; column < std::ssize(inks); ++column) {
    const int further = grows ? inks[column] - inks[furthest] : inks[furthest] - inks[column];
    if (further > 0) {
      furthest = column;
    } else if (further <= -least_swing) {
      turns.push_back(furthest);
      furthest = column;
      grows = !grows;
    }
  }
  turns.push_back(furthest);
  return turns;
}

// What may be one. White bars on a dark label are looked at in negative.
class BarCode {
 public:
  explicit BarCode(UprightStripes& stripes)
      : stripes_(stripes), shades_(stripes.shades()), dark_ground_(share_of_dark_ground()) {
    if (is_white()) shades_.InvertRect();
    find_ink();
    find_bars();
  }

  // For a small copy of the page, where the gaps of a low code seem to be crossed.
  bool is_likely() const { return passes(look_like_code); }
  bool is_certain() const {
    return passes(
        [&](std::span<const CodeBar> bars) { return look_like_code(bars) && are_solid(bars) && are_apart(bars); });
  }
  void wipe();

 private:
  static constexpr int most_noise = 29;  // in levels
  static constexpr int min_contrast = 60;

  double share_of_dark_ground() const;
  bool is_white() const { return dark_ground_ > 0.5; }
  void find_ink();
  void find_bars();

  bool is_stroke(int column, int row) const {
    constexpr double min_share = 0.4;
    const int stroke = strokes_.row(row)[column];
    return stroke > most_noise && stroke >= min_share * ink_.row(row)[column];
  }

  // That part of the column's stroke which runs through the middle of the stripes. Grain may lead on to letters.
  Rows stroke_at(int column) const {
    const auto is_dark = [&](int row) { return is_stroke(column, row) && 3 * strokes_.row(row)[column] >= darkest_; };
    int top = std::clamp(stripes_.middle_row(column), 0, shades_.height() - 1);  // a code may run off the page
    int bottom = top;
    while (top > 0 && is_dark(top - 1)) --top;
    while (bottom < shades_.height() && is_dark(bottom)) ++bottom;
    return {top, bottom};
  }

  // Text may be close to the ends of the stripes.
  Rows clear_of_text(int column) const {
    constexpr double share = 0.7;
    const int centre = stripes_.middle_row(column);
    const int reach = static_cast<int>(share / 2 * stripes_.length());
    return {std::max(centre - reach, 0), std::min(centre + reach + 1, shades_.height())};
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

  bool is_among_stripes(const CodeBar& bar) const {
    return bar.start >= stripes_.first_column() && bar.end <= stripes_.end_column();
  }

  template <typename Test>
  bool passes(Test are_code) const;
  std::span<const CodeBar> bars_among_stripes() const;
  double light_share(const CodeBar& bar, const Rows& rows) const;
  bool are_solid(std::span<const CodeBar> bars) const;
  bool are_apart(std::span<const CodeBar> bars) const;
  std::span<const CodeBar> bars_of_code() const;

  UprightStripes& stripes_;
  CImage shades_;
  const double dark_ground_;
  CImage paper_;
  CImage ink_;                 // how much darker than the paper
  CImage strokes_;             // the ink that is part of a long upright stroke
  int darkest_ = 0;            // the usual ink of the darkest column
  std::vector<CodeBar> bars_;  // also those beside the stripes
};

// Above and below the stripes.
double BarCode::share_of_dark_ground() const {
  const auto shade_at = [&](int column, int rows_below) {
    return shades_.row(std::clamp(stripes_.middle_row(column) + rows_below, 0, shades_.height() - 1))[column];
  };
  PixelCounts counts{};
  for (int column = stripes_.first_column(); column < stripes_.end_column(); ++column) ++counts[shade_at(column, 0)];
  const int darkest = level_fractile(counts, 0.1);
  const int lightest = level_fractile(counts, 0.9);
  if (lightest - darkest < min_contrast) return 0.5;
  const int beyond = stripes_.rows_to_ground();
  const int thickest_rule = 2 + beyond / 8;  // of a table, which may run close to the code
  const auto is_ground_dark = [&](int column, int side) {
    int dark = 0;
    for (const int rows : {beyond - thickest_rule, beyond, beyond + thickest_rule})
      dark += 2 * shade_at(column, side * rows) < darkest + lightest;
    return dark >= 2;
  };
  int dark = 0;
  for (int column = stripes_.first_column(); column < stripes_.end_column(); ++column)
    dark += is_ground_dark(column, -1) + is_ground_dark(column, 1);
  return dark / (2.0 * (stripes_.end_column() - stripes_.first_column()));
}

void BarCode::find_ink() {
  const int radius = stripes_.rows_to_ground();
  paper_ = local_minimum(local_maximum(shades_, radius), radius);
  ink_ = paper_;
  for (int row = 0; row < ink_.height(); ++row) {
    for (int column = 0; column < ink_.width(); ++column) ink_.row(row)[column] -= shades_.row(row)[column];
  }
  // In a photograph the bars are not quite parallel.
  const int length = static_cast<int>(stripes_.length() / 2);
  strokes_ = ink_;
  widen(ink_, 1 + length / 40, strokes_);
  keep_long_strokes(strokes_, length);
}

// Blur makes narrow gaps as dark as narrow bars, so that no one shade tells them apart. But each bar is still darker
// than the gaps beside it, and has as much ink as before.
void BarCode::find_bars() {
  constexpr double least_swing = 0.12;  // of the darkest bar
  std::vector<int> inks;
  for (int column = 0; column < shades_.width(); ++column) inks.push_back(usual_ink(column, clear_of_text(column)));
  darkest_ = *std::max_element(inks.begin() + stripes_.first_column(), inks.begin() + stripes_.end_column());
  if (darkest_ < min_contrast) return;
  const int swing = static_cast<int>(least_swing * darkest_);
  const std::vector<int> turns = turns_of(inks, swing);
  for (std::size_t i = 1; i + 1 < turns.size(); i += 2) {
    const int peak = turns[i];
    const auto start_above = [&](int ink) {
      int start = peak;
      while (start > turns[i - 1] && inks[start - 1] > ink) --start;
      return start;
    };
    const auto end_above = [&](int ink) {
      int end = peak + 1;
      while (end < turns[i + 1] && inks[end] > ink) ++end;
      return end;
    };
    const int start = start_above((inks[peak] + inks[turns[i - 1]]) / 2);
    const int end = end_above((inks[peak] + inks[turns[i + 1]]) / 2);
    const double ink = std::accumulate(inks.begin() + start_above(swing), inks.begin() + end_above(swing), 0.0);
    std::vector<Rows> rows;
    for (int column = start; column < end; ++column) rows.push_back(stroke_at(column));
    std::ranges::sort(rows, {}, &Rows::length);
    bars_.push_back({start, end, ink / darkest_, rows[rows.size() / 2]});
  }
}

std::span<const CodeBar> BarCode::bars_among_stripes() const {
  const auto is_inside = [&](const CodeBar& bar) { return is_among_stripes(bar); };
  const auto first = std::ranges::find_if(bars_, is_inside);
  return {first, std::find_if_not(first, bars_.end(), is_inside)};
}

// Of the bar's middle, in those rows. The bar may lean.
double BarCode::light_share(const CodeBar& bar, const Rows& rows) const {
  const Rows inner = rows.without(1 + rows.length() / 16);
  if (inner.length() <= 0) return 1;
  const int column = (bar.start + bar.end) / 2;
  const int lean = inner.length() / 40;
  const int from = std::max(column - lean, 0);
  const int to = std::min(column + lean + 1, ink_.width());
  const int usual = usual_ink(column, inner);
  int light = 0;
  for (int row = inner.top; row < inner.bottom; ++row)
    light += 2 * *std::max_element(ink_.row(row) + from, ink_.row(row) + to) < usual;
  return static_cast<double>(light) / inner.length();
}

// The slants of a small M or N pass for bars, too, but change sides halfway.
bool BarCode::are_solid(std::span<const CodeBar> bars) const {
  constexpr double max_light = 0.1;
  constexpr double max_broken = 0.12;  // in codes 0.1 at most, in words like "MINIMUM" 0.14 or more
  const auto broken =
      std::ranges::count_if(bars, [&](const CodeBar& bar) { return light_share(bar, bar.rows) > max_light; });
  return static_cast<double>(broken) <= max_broken * static_cast<double>(bars.size());
}

// Nothing crosses the gaps of a code. The stems of tall letters are bars, too, but there are serifs and crossbars
// between them.
bool BarCode::are_apart(std::span<const CodeBar> bars) const {
  constexpr double max_crossed = 0.05;  // of the gaps; hardly more between capitals that are widely spaced
  int crossed = 0;
  int columns = 0;
  for (std::size_t i = 1; i < bars.size(); ++i) {
    const CodeBar& last = bars[i - 1];
    const CodeBar& next = bars[i];
    const Rows common{std::max(last.rows.top, next.rows.top), std::min(last.rows.bottom, next.rows.bottom)};
    const Rows rows = common.without(2 + common.length() / 16);
    if (rows.length() <= 0) continue;
    const int ink_of_bars = (usual_ink(last.end - 1, rows) + usual_ink(next.start, rows)) / 2;
    const int edge = 1 + rows.length() / 40;  // the bars may lean
    for (int gap = last.end + edge; gap < next.start - edge; ++gap, ++columns)
      crossed += is_crossed(gap, rows, ink_of_bars);
  }
  return crossed <= max_crossed * columns;
}

// The limits here and above were found on 360 drawn labels, most of them blurred or grainy, and on 5,000 drawings of
// words full of stems, scales, keys, tables and charts.
template <typename Test>
bool BarCode::passes(Test are_code) const {
  constexpr int fewest_bars = 14;
  constexpr double min_even_ground = 0.75;  // between lines of text, it is neither dark nor light
  const std::span<const CodeBar> bars = bars_among_stripes();
  if (std::ssize(bars) < fewest_bars || std::max(dark_ground_, 1 - dark_ground_) < min_even_ground) return false;
  // A price close beside a code, and the frame of its tag, may count among the stripes.
  const std::span<const CodeBar> bars_alone = bars_of_code();
  return are_code(bars) || (std::ssize(bars_alone) >= fewest_bars && are_code(bars_alone));
}

// Beside a code, the edges of a price or a dark badge may count as stripes, too, and its last bars may not. But a gap
// or a badge twice as wide as anything in its middle ends it. Large letters may stand beside a low code, and the sides
// of a frame that runs on.
std::span<const CodeBar> BarCode::bars_of_code() const {
  constexpr double max_light = 0.3;  // bars may be worn
  const std::span<const CodeBar> among_stripes = bars_among_stripes();
  const auto middle = among_stripes.subspan(among_stripes.size() / 4, among_stripes.size() / 2);
  const auto gap_between = [](const CodeBar& bar, const CodeBar& other) {
    return std::max(other.start - bar.end, bar.start - other.end);
  };
  const auto width_of = [](const CodeBar& bar) { return bar.end - bar.start; };
  int widest = 1;
  for (std::size_t i = 1; i < middle.size(); ++i)
    widest = std::max({widest, gap_between(middle[i - 1], middle[i]), width_of(middle[i])});
  const auto last_bar = [&](const CodeBar& from, int step) {
    auto last = &from - bars_.data();
    for (auto i = last + step; i >= 0 && i < std::ssize(bars_); i += step) {
      if (std::max(gap_between(bars_[last], bars_[i]), width_of(bars_[i])) > 2 * widest) break;
      const auto& [top, bottom] = bars_[i].rows;
      if (light_share(bars_[i], clear_of_text(bars_[i].start)) <= max_light &&
          (is_among_stripes(bars_[i]) || !stripes_.runs_on(top, bottom)))
        last = i;
    }
    return last;
  };
  const auto first = last_bar(middle.front(), -1);
  return std::span(bars_).subspan(first, last_bar(middle.back(), 1) + 1 - first);
}

// Above and below, letters may be as close as the bars are long, so that nothing is wiped beyond the bars about it.
void BarCode::wipe() {
  constexpr int blur = 2;
  const std::span<const CodeBar> bars = bars_of_code();
  for (std::size_t i = 0; i < bars.size(); ++i) {
    const bool is_last = i + 1 == bars.size();
    const CodeBar& bar = bars[i];
    const CodeBar& next = is_last ? bar : bars[i + 1];
    const int start = i == 0 ? std::max(bar.start - blur, 1) : bar.start;
    const int end = is_last ? std::min(bar.end + blur, shades_.width() - 1) : next.start;
    const int top = std::max(std::min(bar.rows.top, next.rows.top) - blur, 0);
    const int bottom = std::min(std::max(bar.rows.bottom, next.rows.bottom) + blur, shades_.height());
    for (int row = top; row < bottom; ++row) {
      for (int column = start; column < end; ++column) {
        // The corners of a leaning bar are off its columns.
        if (!is_stroke(column - 1, row) && !is_stroke(column, row) && !is_stroke(column + 1, row)) continue;
        const int paper = paper_.row(row)[column];
        stripes_.paint(column, row, is_white() ? 255 - paper : paper);
      }
    }
  }
}

bool wipe_if_code(EditedPage page, const Stripes& stripes) {
  UprightStripes on_page(page, stripes);
  BarCode code(on_page);
  if (!code.is_certain()) return false;
  code.wipe();
  return true;
}

}  // namespace

bool wipe_bar_codes(EditedPage page) {
  const int step = sampling_step(page->size());
  bool found = false;
  // The first search is for wide bars, of which the second would see but some.
  for (const int factor : {2 * step, step}) {
    CImage sample = sampled(page, factor);
    for (const Stripes& stripes : find_stripes(sample)) {
      UprightStripes on_sample(sample, stripes);
      found |= BarCode(on_sample).is_likely() && wipe_if_code(page, stripes.scaled(factor));
    }
  }
  return found;
}

}  // namespace zelk
