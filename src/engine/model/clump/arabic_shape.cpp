// Sorts an Arabic clump into a coarse class by the widths of its rows, and finds where its body ends: on the baseline.

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/clump.h"

namespace zelk {
namespace {

constexpr char16_t dot_class = u'.';
constexpr char16_t baseline_class = u'q';
constexpr char16_t no_baseline_class = u'X';
constexpr char16_t other_class = u'~';

constexpr int min_letter_size = 12;
constexpr int min_word_width = 20;
constexpr int max_dot_height = 50;
constexpr int max_letter_height = 255;
constexpr float max_dot_perimeter_metric = 3;

constexpr double max_stroke_aspect = 0.35;  // width over height
constexpr double min_bowl_aspect = 1.1;
constexpr double min_word_aspect = 1.25;

// Widths of rows, as shares of the clump's.
constexpr double min_lid_share = 0.6;  // a row in the top third that closes a bowl
constexpr double min_body_share = 0.55;
constexpr double min_bar_share = 0.6;
constexpr double min_tail_share = 0.7;
// How far down the widest row lies, as a share of the height.
constexpr double min_bar_depth = 0.45;
constexpr double min_tail_depth = 0.8;
// In pixels.
constexpr int bar_width_slack = 3;
constexpr int min_rows_under_low_bar = 4;

struct Finding {
  char16_t shape;
  int baseline_row = 0;  // from the top, for baseline_class
};

Finding baseline_at(int row) { return {baseline_class, row}; }

bool is_dot(const CLUMP& clump) {
  const int width = clump.box.width();
  const int height = clump.box.height();
  if (height < min_letter_size && width < min_letter_size) return true;
  return 3 * width >= height && height < max_dot_height && width < min_word_width && clump.outlines.has_one_member() &&
         clump.holiness_metric() <= 1 && clump.evaluate_perimeter_metric() < max_dot_perimeter_metric;
}

struct RowProfile {
  std::vector<int> ink;
  int width;
  int height;
  int bar = 0;  // the last row of the widest stretch

  explicit RowProfile(const CLUMP& clump)
      : ink(clump.box.height()), width(clump.box.width()), height(clump.box.height()) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      outline.horizontal_profile(clump.box.top, clump.box.bottom, true, ink);
    }
    for (int row = 0; row < height; ++row) {
      ink[row] = std::abs(ink[row]);
      if (ink[row] >= ink[bar]) bar = row;
    }
    const int widest = ink[bar];
    while (bar + 1 < height && widest - ink[bar + 1] < bar_width_slack) ++bar;
    ink[bar] = widest;
  }

  // The last row, from the bar down, that keeps the given fraction of its width.
  int body_end(int divisor) const {
    int row = bar;
    while (row + 1 < height && ink[row + 1] >= ink[bar] / divisor) ++row;
    return row;
  }
  int rows_below(int row) const { return height - 1 - row; }
};

// An upright stroke with a mark under it.
Finding judge_stroke(const RowProfile& rows) {
  const int gap = static_cast<int>(std::ranges::find(rows.ink, 0) - rows.ink.begin());
  return gap == rows.height || gap <= rows.height / 2 ? Finding{no_baseline_class} : baseline_at(gap - 1);
}

// A bowl that is open at the top and has a tail or dots below.
Finding judge_bowl(const RowProfile& rows) {
  for (int row = 0; row <= rows.height / 3; ++row) {
    if (rows.ink[row] >= min_lid_share * rows.width) return {other_class};
  }
  const int end = rows.body_end(3);
  return end >= rows.height / 2 && rows.rows_below(end) >= rows.height / 6 ? baseline_at(end) : Finding{other_class};
}

// The widest row is a tail; the body is then the next wide row above the neck.
Finding judge_body_above_tail(const RowProfile& rows) {
  const int third = rows.height / 3;
  int neck = rows.bar - 1;
  if (neck < third) return {no_baseline_class};
  for (int row = neck; row >= third; --row) {
    if (rows.ink[row] < rows.ink[neck]) neck = row;
  }
  const int wide = static_cast<int>(rows.width * min_body_share);
  int body = neck - 1;
  while (body >= third && rows.ink[body] < wide) --body;
  return rows.ink[neck] >= rows.width / 4 || rows.ink[body] < wide ? Finding{no_baseline_class} : baseline_at(body);
}

Finding judge_word(const RowProfile& rows) {
  if (rows.width < min_word_width) return {other_class};
  const double bar_share = static_cast<double>(rows.ink[rows.bar]) / rows.width;
  const double bar_depth = static_cast<double>(rows.bar) / rows.height;
  if (bar_share > min_tail_share && bar_depth > min_tail_depth) {
    const int end = rows.body_end(4);
    return end >= rows.height / 2 && rows.rows_below(end) >= min_rows_under_low_bar ? baseline_at(end)
                                                                                    : judge_body_above_tail(rows);
  }
  if (bar_share <= min_bar_share || bar_depth <= min_bar_depth) return {other_class};
  const int end = rows.body_end(3);
  return rows.rows_below(end) >= rows.height / 6 ? baseline_at(end) : Finding{other_class};
}

}  // namespace

char16_t CLUMP::classify_Arabic() {
  if (is_dot(*this)) return dot_class;
  if (box.height() < min_letter_size || box.height() > max_letter_height) return other_class;

  const RowProfile rows(*this);
  const double aspect = static_cast<double>(box.width()) / box.height();
  Finding finding{other_class};
  if (aspect < max_stroke_aspect && area() > box.area() / 2) {
    finding = judge_stroke(rows);
  } else if (aspect >= min_word_aspect) {
    finding = judge_word(rows);
  } else {
    if (aspect > min_bowl_aspect) finding = judge_bowl(rows);
    sublines.baseline = box.bottom;
  }
  if (finding.shape == baseline_class) sublines.baseline = sublines.x_line = box.top + finding.baseline_row;
  return finding.shape;
}

}  // namespace zelk
