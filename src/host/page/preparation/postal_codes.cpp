// The bars stand equally far apart in one long row, and are of two or more heights. No word has so many strokes in
// step.
#include "host/page/preparation/postal_codes.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace zelk {
namespace {

constexpr int min_bars = 30;

bool is_bar(const Component& shape) {
  constexpr double min_slimness = 1.3;
  constexpr double min_density = 0.75;
  return shape.box.height() >= min_slimness * shape.box.width() && shape.density() >= min_density;
}

class Row {
 public:
  explicit Row(const tagRECT& first) : bars_{first} {}

  // A blot may have joined two bars, which are then missing.
  bool goes_on_with(const tagRECT& bar) const {
    constexpr int most_missing = 2;
    const tagRECT& last = bars_.back();
    const int distance = bar.centre_x() - last.centre_x();
    if (distance <= last.width() || bar.top >= last.bottom || bar.bottom <= last.top) return false;
    if (pitch_ == 0) return distance <= 5 * std::max(last.width(), bar.width());
    const double steps = std::round(distance / pitch_);
    return steps >= 1 && steps <= 1 + most_missing && std::abs(distance - steps * pitch_) <= 1 + pitch_ / 5;
  }

  void add(const tagRECT& bar) {
    if (pitch_ == 0) pitch_ = bar.centre_x() - bars_.back().centre_x();
    bars_.push_back(bar);
    if (std::ssize(bars_) <= 4) pitch_ = (bar.centre_x() - bars_.front().centre_x()) / (std::ssize(bars_) - 1.0);
  }

  bool is_over_at(int x) const { return x > bars_.back().right + 5 * std::max<double>(bars_.back().width(), pitch_); }

  // A dot matrix printer sets its letters in such columns, too, but leaves one out after each.
  bool is_code() const {
    constexpr double min_difference = 1.35;
    constexpr double most_missing = 0.08;
    const double places = (bars_.back().centre_x() - bars_.front().centre_x()) / pitch_ + 1;
    if (std::ssize(bars_) < min_bars || std::ssize(bars_) < (1 - most_missing) * places) return false;
    std::vector<int> heights;
    for (const tagRECT& bar : bars_) heights.push_back(bar.height());
    std::ranges::sort(heights);
    return heights[heights.size() * 9 / 10] >= min_difference * heights[heights.size() / 10];
  }

  const std::vector<tagRECT>& bars() const { return bars_; }

 private:
  std::vector<tagRECT> bars_;
  double pitch_ = 0;
};

// Between its bars a code holds nothing but specks and bars that a blot has joined. The worn dots of a printer stand in
// columns as well, but other dots of the letters stand between these.
bool stand_alone(const std::vector<tagRECT>& bars, const Components& ink) {
  constexpr double max_ink = 2.5;  // of that in the bars; dirty codes had up to 2.1, and a printer's dots 2.9 or more
  double in_bars = 0;
  for (const tagRECT& bar : bars) in_bars += static_cast<double>(bar.area());
  double in_all = 0;
  for (const Component& shape : ink) {
    const int x = shape.box.centre_x();
    const auto next = std::ranges::lower_bound(bars, x, {}, &tagRECT::right);
    if (x < bars.front().left || next == bars.end()) continue;
    if (next->top <= shape.box.centre_y() && shape.box.centre_y() < next->bottom)
      in_all += static_cast<double>(shape.box.area());
  }
  return in_all <= max_ink * in_bars;
}

}  // namespace

void wipe_postal_codes(EditedPage page, const Components& ink) {
  std::vector<tagRECT> bars;
  for (const Component& shape : ink) {
    if (is_bar(shape)) bars.push_back(shape.box);
  }
  if (std::ssize(bars) < min_bars) return;
  std::ranges::sort(bars, {}, &tagRECT::left);

  const auto close = [&](const Row& row) {
    constexpr int fringe = 2;
    if (!row.is_code() || !stand_alone(row.bars(), ink)) return;
    for (const tagRECT& bar : row.bars()) page.wipe(bar.grown(fringe, fringe));
  };
  std::vector<Row> open;
  for (const tagRECT& bar : bars) {
    std::erase_if(open, [&](const Row& row) {
      if (!row.is_over_at(bar.left)) return false;
      close(row);
      return true;
    });
    const auto row = std::ranges::find_if(open, [&](const Row& row) { return row.goes_on_with(bar); });
    if (row == open.end()) {
      open.emplace_back(bar);
    } else {
      row->add(bar);
    }
  }
  std::ranges::for_each(open, close);
}

}  // namespace zelk
