#include "engine/layout/textlines/making/row_order.h"

#include <algorithm>
#include <limits>
#include <span>
#include <tuple>
#include <vector>

#include "engine/layout/records/line_record.h"
#include "host/base/sort.h"

namespace zelk {
namespace {

// Lines that barely share rows stand side by side too.
BOOL_THRESHOLD makeline_loose_row_order{"makeline_loose_row_order", false};
// Judges a line of letters against the upper part of taller lines only.
BOOL_THRESHOLD makeline_rows_by_tops{"makeline_rows_by_tops", false};

// A line with the offsets that it has if it slopes as its region does. Fitted by itself, a "$367" follows its hanging
// "$" down to the left, and would meet the edge of the page below the next row.
struct LevelLine {
  LevelLine(BK_LINE& line, std::optional<double> skew)
      : record(&line), top(line.top_offset), bottom(line.bottom_offset) {
    if (!skew) return;
    const double drop = (line.slope - *skew) * (line.left + line.right) / 2;
    top += drop;
    bottom += drop;
  }

  double height() const { return bottom - top; }

  BK_LINE* record;
  double top;
  double bottom;
};

// A row. Its lines stand one after the other in the list.
struct TEXTLINE_SORT {
  explicit TEXTLINE_SORT(const LevelLine& line)
      : first(line.record), reach(line.record->right), top(line.top), lowest_top(top), bottom(line.bottom) {
    set_last(line);
  }

  void set_last(const LevelLine& line) {
    last = line.record;
    last_top = line.top;
    last_bottom = line.bottom;
  }

  BK_LINE* first;
  BK_LINE* last;
  int reach;        // The rightmost end of its lines.
  double last_top;  // Of the last line. Each new row is held against all others by these.
  double last_bottom;
  double top;
  double lowest_top;
  double bottom;
  // How low the rows up to here reach, and how high those from here on. Both only ever grow from row to row, so that
  // the rows beside a line are soon found.
  double lowest_so_far = 0;
  double highest_to_come = 0;
};

using Rows = std::vector<TEXTLINE_SORT>;

// Due when a row has been added or has grown.
void note_extent(Rows& rows, Rows::iterator changed) {
  for (auto row = changed; row != rows.end(); ++row) {
    const double reach = row == rows.begin() ? row->bottom : std::max(row[-1].lowest_so_far, row->bottom);
    if (row != changed && row->lowest_so_far == reach) break;
    row->lowest_so_far = reach;
  }
  for (auto row = changed + 1; row != rows.begin();) {
    --row;
    const double reach = row + 1 == rows.end() ? row->top : std::min(row[1].highest_to_come, row->top);
    if (row != changed && row->highest_to_come == reach) break;
    row->highest_to_come = reach;
  }
}

double overlap(const LevelLine& line, double top, double bottom) {
  return std::min(line.bottom, bottom) - std::max(line.top, top);
}

// The bottom that counts when `line` is compared with something that has this top and bottom.
double effective_bottom(const LevelLine& line, double top, double bottom) {
  return makeline_rows_by_tops && line.record->alnum_count > 0 ? std::min(bottom, top + line.height()) : bottom;
}

double penalty_for_rising(const LevelLine& line, double top, double bottom) {
  return makeline_rows_by_tops ? std::max(0.0, top - line.top - (bottom - top) / 2) / 2 : 0;
}

double fit_to_last_line(const LevelLine& line, const TEXTLINE_SORT& row) {
  const double top = row.last_top;
  const double bottom = effective_bottom(line, top, row.last_bottom);
  const double shared = overlap(line, top, bottom);
  return shared - (bottom - top - shared) / 2 - penalty_for_rising(line, top, bottom);
}

double fit_to_row(const LevelLine& line, const TEXTLINE_SORT& row) {
  const double bottom = effective_bottom(line, row.lowest_top, row.bottom);
  return overlap(line, row.top, bottom) - penalty_for_rising(line, row.top, bottom);
}

// Twice the distance by which the row's last line lies lower.
double depth_below(const LevelLine& line, const TEXTLINE_SORT& row) {
  const double top = row.last_top;
  return top + effective_bottom(line, top, row.last_bottom) - (line.top + line.bottom);
}

struct RowChoice {
  TEXTLINE_SORT* row = nullptr;
  double fit = 0;

  void offer(TEXTLINE_SORT& candidate, double its_fit) {
    if (its_fit > fit) *this = {&candidate, its_fit};
  }
};

// The rows that the line is held against. Judged by tops, they end with the first one that runs below it.
std::span<TEXTLINE_SORT> rows_in_question(const LevelLine& line, Rows& rows) {
  if (!makeline_rows_by_tops) return rows;
  const auto below = std::ranges::find_if(rows, [&](const TEXTLINE_SORT& row) {
    return depth_below(line, row) > 0 && row.first->left < line.record->right && row.last->right > line.record->left;
  });
  return {rows.begin(), below == rows.end() ? below : below + 1};
}

// Null if the line needs a new one.
TEXTLINE_SORT* find_row(const LevelLine& line, Rows& rows) {
  RowChoice by_last_line;
  RowChoice choice;
  const std::span<TEXTLINE_SORT> candidates = rows_in_question(line, rows);
  const auto first = std::ranges::upper_bound(candidates, line.top, {}, &TEXTLINE_SORT::lowest_so_far);
  for (TEXTLINE_SORT& row : std::span(first, candidates.end())) {
    if (row.highest_to_come >= line.bottom) break;
    if (row.bottom <= line.top || row.top >= line.bottom) continue;
    by_last_line.offer(row, fit_to_last_line(line, row));
    choice.offer(row, fit_to_row(line, row));
  }
  if (!choice.row) return nullptr;

  if (by_last_line.row && by_last_line.fit > fit_to_last_line(line, *choice.row)) choice = by_last_line;
  const double min_fit = makeline_row_overlap * std::min(line.height(), choice.row->last->fitted_height());
  return choice.fit >= min_fit ? choice.row : nullptr;
}

// A new row for the line goes in front of this one.
Rows::iterator nearest_row_below(const LevelLine& line, Rows& rows) {
  auto nearest = rows.end();
  double min_depth = std::numeric_limits<double>::max();
  const auto end = rows.begin() + std::ssize(rows_in_question(line, rows));
  for (auto row = rows.begin(); row != end; ++row) {
    const double depth = depth_below(line, *row);
    if (depth >= 0 && depth < min_depth) {
      min_depth = depth;
      nearest = row;
    }
  }
  return nearest;
}

// Of two lines that mostly share their columns, the upper is read first.
bool reads_before(const LevelLine& level_line, const LevelLine& level_other) {
  const BK_LINE& line = *level_line.record;
  const BK_LINE& other = *level_other.record;
  if (line.right <= other.left) return true;
  const bool stacked = 2 * line.h_overlap(other) >= std::min(line.width(), other.width());
  return stacked ? level_other.bottom > level_line.bottom : other.left > line.left;
}

void add_line_to_row(TEXTLINE_SORT& row, std::unique_ptr<TEXT_LINE> text_line, TEXT_LINE_LIST& lines,
                     std::optional<double> skew) {
  BK_LINE& line = *bk_line(*text_line);
  const LevelLine level(line, skew);
  const TEXT_LINE_IT end = std::next(lines.at(row.last->line));
  // The lines come from left to right, so one that starts behind all others of its row is its last.
  const bool comes_last = line.left > row.reach && line.width() >= 0;
  TEXT_LINE_IT place = comes_last ? end : lines.at(row.first->line);
  while (place != end && !reads_before(level, {*bk_line(*place), skew})) ++place;
  if (place == end) row.set_last(level);
  if (place.get() == row.first->line) row.first = &line;
  place.insert(std::move(text_line));

  row.reach = std::max(row.reach, line.right);
  row.top = std::min(row.top, level.top);
  row.lowest_top = std::max(row.lowest_top, level.top);
  row.bottom = std::max(row.bottom, level.bottom);
}

}  // namespace

bool compare_lines_by_left(const TEXT_LINE& a, const TEXT_LINE& b) {
  return std::tie(bk_line(a)->left, bk_line(a)->band_top) < std::tie(bk_line(b)->left, bk_line(b)->band_top);
}

bool compare_lines_by_rows(const TEXT_LINE& line_a, const TEXT_LINE& line_b) {
  const BK_LINE& a = *bk_line(line_a);
  const BK_LINE& b = *bk_line(line_b);
  const double shared = std::min(a.bottom_offset, b.bottom_offset) - std::max(a.top_offset, b.top_offset);
  const double share_of_lower = makeline_loose_row_order ? makeline_row_overlap : makeline_strong_overlap;
  const bool one_row = shared > makeline_row_overlap * std::max(a.fitted_height(), b.fitted_height()) ||
                       shared > share_of_lower * std::min(a.fitted_height(), b.fitted_height());
  return one_row ? a.left < b.left : a.top_offset + a.bottom_offset < b.top_offset + b.bottom_offset;
}

void sort_textlines_into_rows(TEXT_LINE_LIST& lines, std::optional<double> skew) {
  struct Waiting {
    int left;
    double band_top;
    TEXT_LINE* line;
  };
  std::vector<Waiting> waiting;
  for (BK_LINE& line : bk_lines(lines)) waiting.push_back({line.left, line.band_top, line.line});
  merge_sort(waiting, [](const Waiting& a, const Waiting& b) {
    return std::tie(a.left, a.band_top) < std::tie(b.left, b.band_top);
  });
  TEXT_LINE_LIST taken = lines.extract_if([](const TEXT_LINE& line) { return bk_line(line) != nullptr; });
  Rows rows;
  for (const Waiting& next : waiting) {
    std::unique_ptr<TEXT_LINE> text_line = take_from_list(next.line);
    const LevelLine line(*bk_line(*text_line), skew);
    if (TEXTLINE_SORT* row = find_row(line, rows)) {
      add_line_to_row(*row, std::move(text_line), lines, skew);
      note_extent(rows, rows.begin() + (row - rows.data()));
    } else {
      const auto below = nearest_row_below(line, rows);
      lines.at(below == rows.end() ? nullptr : below->first->line).insert(std::move(text_line));
      note_extent(rows, rows.emplace(below, line));
    }
  }
}

}  // namespace zelk
