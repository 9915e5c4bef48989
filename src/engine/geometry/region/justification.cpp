// Pairs a region's lines, finds its margins from them, and counts the line ends that meet the margins.

#include "engine/geometry/region/justification.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/geometry/outline/shares.h"
#include "engine/geometry/region/region.h"
#include "engine/model/clump/clump.h"
#include "engine/model/word/word_break.h"
#include "host/base/arithmetic.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

// Of aligned lines from which an edge is flush.
DOUBLE_THRESHOLD spacing_justify_lrfraction{"spacing_justify_lrfraction", 0.5};
DOUBLE_THRESHOLD spacing_justify_centrefraction{"spacing_justify_centrefraction", 0.75};  // of centred lines
// Lines with wide gaps, for each row, that show tabs.
DOUBLE_THRESHOLD spacing_justify_tabthreshold{"spacing_justify_tabthreshold", 1.8};

constexpr double margin_fractile = 0.25;

using Line = TEXT_LINE_LIST::const_iterator;

// One line, widened by the lines that overlap it.
struct Row {
  explicit Row(const TEXT_LINE& line) : xheight(line.xheight) { include(line); }

  void include(const TEXT_LINE& line) {
    left = std::min<int>(left, line.first_clump ? line.first_clump->box.left : line.box.left);
    right = std::max<int>(right, line.end_clump ? line.end_clump->box.left : line.box.right);
  }
  int centre() const { return (left + right) / 2; }

  int left = max_coordinate;
  int right = -max_coordinate;
  float xheight;
  // The first word of the line below. A gap at the margin that would hold it is deliberate and says nothing.
  std::optional<int> next_word_width;
};

int first_word_width(const TEXT_LINE& line) { return line.first_word ? line.first_word->box.width() : 0; }

Row gather_lower_row(Line first, int divide) {
  Row row(*first);
  Line next = std::next(first);
  for (; next && next->box.h_overlap(first->box) >= 0 && next->box.top < divide; ++next) row.include(*next);
  if (next) row.next_word_width = first_word_width(*next);
  return row;
}

// Adds the line's row and the row below it when their text is of one size. Answers the line to go on with.
Line pair_with_row_below(Line line, std::vector<Row>& rows) {
  const I2BOX& box = line->box;
  Row upper(*line);
  std::optional<Line> first_beside;
  Line other = std::next(line);
  for (; other; ++other) {
    if (box.h_overlap(other->box) < 0) {
      if (!first_beside) first_beside = other;
      continue;
    }
    const int divide = (other->box.top + box.bottom) / 2;
    if (divide <= box.bottom || other->box.top <= box.centre_y()) {
      upper.include(*other);
      continue;
    }
    if (approximately_equal(line->xheight, other->xheight, spacing_height_ratio)) {
      upper.next_word_width = first_word_width(*other);
      rows.push_back(upper);
      rows.push_back(gather_lower_row(other, divide));
    }
    break;
  }
  return first_beside.value_or(other);
}

std::vector<Row> paired_rows(const TEXT_LINE_LIST& lines, AlignmentTally& tally) {
  std::vector<Row> rows;
  for (Line line = lines.begin(); line;) {
    const Line resume = pair_with_row_below(line, rows);
    if (resume) {
      ++tally.rows;
      tally.skipped_lines += static_cast<int>(std::distance(line, resume)) - 1;
    }
    line = resume;
  }
  tally.paired_lines = static_cast<int>(rows.size());
  return rows;
}

void count_end(AlignmentTally::Side& side, int gap, const Row& row, double tolerance) {
  if (!row.next_word_width || gap >= *row.next_word_width) return;
  ++side.tested;
  if (std::abs(gap) < tolerance) ++side.aligned;
}

}  // namespace

JUSTIFICATION AlignmentTally::verdict() const {
  if (paired_lines <= 2) return JUSTIFICATION::undecided;
  if (exceeds_share(skipped_lines, rows, spacing_justify_tabthreshold)) return JUSTIFICATION::tabular;

  const bool flush_left = exceeds_share(left.aligned, left.tested, spacing_justify_lrfraction);
  const bool flush_right = exceeds_share(right.aligned, right.tested, spacing_justify_lrfraction);
  if (flush_left) return flush_right ? JUSTIFICATION::justified : JUSTIFICATION::left;
  if (flush_right) return JUSTIFICATION::right;
  return exceeds_share(centred, paired_lines, spacing_justify_centrefraction) ? JUSTIFICATION::centred
                                                                              : JUSTIFICATION::none;
}

void POLY_REGN::compute_justification() {
  AlignmentTally tally;
  const std::vector<Row> rows = paired_rows(textlines, tally);

  HISTOGRAM lefts(0, box.width());
  HISTOGRAM rights(0, box.width());
  HISTOGRAM centres(0, 2 * box.width());
  for (const Row& row : rows) {
    lefts.add(row.left - box.left);
    rights.add(box.right - row.right);
    centres.add(row.centre() - box.left);
  }
  left_margin = static_cast<int>(box.left + lefts.fractile(margin_fractile));
  right_margin = static_cast<int>(box.right - rights.fractile(margin_fractile));
  const double middle = box.left + centres.median();

  for (const Row& row : rows) {
    const double tolerance = row.xheight * spacing_justify_errorfaction;
    count_end(tally.left, row.left - left_margin, row, tolerance);
    count_end(tally.right, right_margin - row.right, row, tolerance);
    if (std::abs(row.centre() - middle) < tolerance) ++tally.centred;
  }
  justification = tally.verdict();
}

}  // namespace zelk
