#include "engine/recognition/core/passes/signs/raised_signs.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

struct Row {
  int ink = 0;
  int longest_run = 0;
  int indent_left = 0;
  int indent_right = 0;
};

class SignRows {
 public:
  explicit SignRows(const CLUMPGRP& sign) {
    sign.render(picture_);
    for (int y = 0; y < picture_.y_size(); ++y) rows_.push_back(row_at(y));
  }

  int width() const { return picture_.x_size(); }
  int height() const { return static_cast<int>(rows_.size()); }

  // Whether a stroke as wide as the letter lies under it, with no more than a thread of ink between them.
  bool remove_bar() {
    const auto has_ink = [&](const Row& row) { return 5 * row.ink > width(); };
    const auto bar = std::find_if(rows_.rbegin(), rows_.rend(), has_ink);
    const auto gap = std::find_if_not(bar, rows_.rend(), has_ink);
    const auto letter = std::find_if(gap, rows_.rend(), has_ink);
    const bool is_wide = std::any_of(bar, gap, [&](const Row& row) { return 4 * row.ink >= 3 * width(); });
    if (letter == rows_.rend() || !is_wide || 5 * (gap - bar) > height()) return false;
    rows_.erase(letter.base(), rows_.end());
    return true;
  }

  // The largest in the rows between two shares of the height, as a share of the width.
  double largest(int Row::*length, double from, double to) const {
    const int first = static_cast<int>(from * height());
    const int last = std::max(static_cast<int>(to * height()), first + 1);
    int found = 0;
    for (int y = first; y < last; ++y) found = std::max(found, rows_[y].*length);
    return static_cast<double>(found) / width();
  }

  // Between the strokes at the middle of its width, in shares of the height.
  std::vector<double> holes() const {
    std::vector<double> found;
    int last_ink = -1;
    for (int y = 0; y < height(); ++y) {
      if (!picture_.is_black(width() / 2, y)) continue;
      if (last_ink >= 0 && y > last_ink + 1) found.push_back(static_cast<double>(y - last_ink - 1) / height());
      last_ink = y;
    }
    return found;
  }

  // Of the upright strokes over that of the level ones, as found in the middle third of either direction.
  double stroke_ratio() const {
    const int top = height() / 3;
    const int left = width() / 3;
    int upright = 0;
    int level = 0;
    for (int y = 0; y < height(); ++y) {
      if (y >= top && y < height() - top) upright += rows_[y].ink;
      for (int x = left; x < width() - left; ++x) level += picture_.is_black(x, y);
    }
    return static_cast<double>(std::max(upright, 1)) / (height() - 2 * top) * (width() - 2 * left) / std::max(level, 1);
  }

 private:
  Row row_at(int y) const {
    Row row{.indent_left = width(), .indent_right = width()};
    int run = 0;
    for (int x = 0; x < width(); ++x) {
      run = picture_.is_black(x, y) ? run + 1 : 0;
      if (run == 0) continue;
      ++row.ink;
      row.longest_run = std::max(row.longest_run, run);
      row.indent_left = std::min(row.indent_left, x);
      row.indent_right = width() - 1 - x;
    }
    return row;
  }

  PIXELS picture_;
  std::vector<Row> rows_;
};

}  // namespace

RaisedSign::RaisedSign(const CLUMPGRP& sign, const CLUMPGRP& figure) {
  const I2BOX& box = sign.box;
  const int height = figure.box.height();
  const int drop = box.top - figure.box.top;
  const int rise = figure.box.bottom - box.bottom;
  // Old-style figures hang below the line, where a nought behind them does not.
  const Sublines& lines = sign.start->sublines;
  const bool is_off_line = lines.known() && 4 * (lines.baseline - box.bottom) >= lines.x_height();
  is_raised =
      height > 0 && is_off_line && 5 * rise >= height && 4 * std::abs(drop) <= height && 5 * box.height() >= height;
  if (!is_raised) return;

  SignRows rows(sign);
  has_bar = rows.remove_bar();
  const std::vector<double> holes = rows.holes();
  if (has_bar) {
    is_a = holes.size() > 1;
    is_ring = holes.size() == 1;
  } else {
    is_a = rows.largest(&Row::indent_left, 0.3, 0.55) >= 0.18 && rows.largest(&Row::indent_left, 0.62, 0.85) <= 0.15 &&
           rows.largest(&Row::indent_right, 0.3, 0.85) <= 0.25 && rows.largest(&Row::longest_run, 0, 1) >= 0.5;
    is_ring = !is_a && holes.size() == 1 && holes.front() >= 0.3 && rows.largest(&Row::indent_left, 0.3, 0.7) <= 0.2 &&
              rows.largest(&Row::indent_right, 0.3, 0.7) <= 0.2;
  }
  // Fitted to both signs in 34 faces of 11 to 34 pixels.
  likeness_to_o = 9.1 - 22.7 * rise / height + 8.1 * std::log(rows.stroke_ratio()) +
                  7.6 * std::log(static_cast<double>(rows.height()) / rows.width());
}

}  // namespace zelk
