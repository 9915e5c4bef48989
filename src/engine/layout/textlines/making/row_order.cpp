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

// A row. Its lines stand one after the other in the list.
struct TEXTLINE_SORT {
  explicit TEXTLINE_SORT(BK_LINE& line)
      : first(&line), reach(line.right), top(line.top_offset), lowest_top(top), bottom(line.bottom_offset) {
    set_last(line);
  }

  void set_last(BK_LINE& line) {
    last = &line;
    last_top = line.top_offset;
    last_bottom = line.bottom_offset;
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

double overlap(const BK_LINE& line, double top, double bottom) {
  return std::min(line.bottom_offset, bottom) - std::max(line.top_offset, top);
}

// The bottom that counts when `line` is compared with something that has this top and bottom.
double effective_bottom(const BK_LINE& line, double top, double bottom) {
  return makeline_rows_by_tops && line.alnum_count > 0 ? std::min(bottom, top + line.fitted_height()) : bottom;
}

double penalty_for_rising(const BK_LINE& line, double top, double bottom) {
  return makeline_rows_by_tops ? std::max(0.0, top - line.top_offset - (bottom - top) / 2) / 2 : 0;
}

double fit_to_last_line(const BK_LINE& line, const TEXTLINE_SORT& row) {
  const double top = row.last_top;
  const double bottom = effective_bottom(line, top, row.last_bottom);
  const double shared = overlap(line, top, bottom);
  return shared - (bottom - top - shared) / 2 - penalty_for_rising(line, top, bottom);
}

double fit_to_row(const BK_LINE& line, const TEXTLINE_SORT& row) {
  const double bottom = effective_bottom(line, row.lowest_top, row.bottom);
  return overlap(line, row.top, bottom) - penalty_for_rising(line, row.top, bottom);
}

// Twice the distance by which the row's last line lies lower.
double depth_below(const BK_LINE& line, const TEXTLINE_SORT& row) {
  const double top = row.last_top;
  return top + effective_bottom(line, top, row.last_bottom) - (line.top_offset + line.bottom_offset);
}

struct RowChoice {
  TEXTLINE_SORT* row = nullptr;
  double fit = 0;

  void offer(TEXTLINE_SORT& candidate, double its_fit) {
    if (its_fit > fit) *this = {&candidate, its_fit};
  }
};

// The rows that the line is held against. Judged by tops, they end with the first one that runs below it.
std::span<TEXTLINE_SORT> rows_in_question(const BK_LINE& line, Rows& rows) {
  if (!makeline_rows_by_tops) return rows;
  const auto below = std::ranges::find_if(rows, [&](const TEXTLINE_SORT& row) {
    return depth_below(line, row) > 0 && row.first->left < line.right && row.last->right > line.left;
  });
  return {rows.begin(), below == rows.end() ? below : below + 1};
}

// Null if the line needs a new one.
TEXTLINE_SORT* find_row(const BK_LINE& line, Rows& rows) {
  RowChoice by_last_line;
  RowChoice choice;
  const std::span<TEXTLINE_SORT> candidates = rows_in_question(line, rows);
  const auto first = std::ranges::upper_bound(candidates, line.top_offset, {}, &TEXTLINE_SORT::lowest_so_far);
  for (TEXTLINE_SORT& row : std::span(first, candidates.end())) {
    if (row.highest_to_come >= line.bottom_offset) break;
    if (row.bottom <= line.top_offset || row.top >= line.bottom_offset) continue;
    by_last_line.offer(row, fit_to_last_line(line, row));
    choice.offer(row, fit_to_row(line, row));
  }
  if (!choice.row) return nullptr;

  if (by_last_line.row && by_last_line.fit > fit_to_last_line(line, *choice.row)) choice = by_last_line;
  const double min_fit = makeline_row_overlap * std::min(line.fitted_height(), choice.row->last->fitted_height());
  return choice.fit >= min_fit ? choice.row : nullptr;
}

// A new row for the line goes in front of this one.
Rows::iterator nearest_row_below(const BK_LINE& line, Rows& rows) {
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
bool reads_before(const BK_LINE& line, const BK_LINE& other) {
  if (line.right <= other.left) return true;
  const bool stacked = 2 * line.h_overlap(other) >= std::min(line.width(), other.width());
  return stacked ? other.bottom_offset > line.bottom_offset : other.left > line.left;
}

void add_line_to_row(TEXTLINE_SORT& row, std::unique_ptr<TEXT_LINE> text_line, TEXT_LINE_LIST& lines) {
  BK_LINE& line = *bk_line(*text_line);
  const TEXT_LINE_IT end = std::next(lines.at(row.last->line));
  // The lines come from left to right, so one that starts behind all others of its row is its last.
  const bool comes_last = line.left > row.reach && line.width() >= 0;
  TEXT_LINE_IT place = comes_last ? end : lines.at(row.first->line);
  while (place != end && !reads_before(line, *bk_line(*place))) ++place;
  if (place == end) row.set_last(line);
  if (place.get() == row.first->line) row.first = &line;
  place.insert(std::move(text_line));

  row.reach = std::max(row.reach, line.right);
  row.top = std::min(row.top, line.top_offset);
  row.lowest_top = std::max(row.lowest_top, line.top_offset);
  row.bottom = std::max(row.bottom, line.bottom_offset);
}

}  // namespace

bool compare_lines_by_left(const TEXT_LINE& a, const TEXT_LINE& b) {
  return std::tie(bk_line(a)->left, bk_line(a)->band_top) < std::tie(bk_line(b)->left, bk_line(b)->band_top);
}

bool compare_lines_by_rows(const TEXT_LINE& line_a, const TEXT_LINE& line_b) {
  const BK_LINE& a = *bk_line(line_a);
  const BK_LINE& b = *bk_line(line_b);
  const double shared = overlap(a, b.top_offset, b.bottom_offset);
  const double share_of_lower = makeline_loose_row_order ? makeline_row_overlap : makeline_strong_overlap;
  const bool one_row = shared > makeline_row_overlap * std::max(a.fitted_height(), b.fitted_height()) ||
                       shared > share_of_lower * std::min(a.fitted_height(), b.fitted_height());
  return one_row ? a.left < b.left : a.top_offset + a.bottom_offset < b.top_offset + b.bottom_offset;
}

void sort_textlines_into_rows(TEXT_LINE_LIST& lines) {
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
    BK_LINE& line = *bk_line(*text_line);
    if (TEXTLINE_SORT* row = find_row(line, rows)) {
      add_line_to_row(*row, std::move(text_line), lines);
      note_extent(rows, rows.begin() + (row - rows.data()));
    } else {
      const auto below = nearest_row_below(line, rows);
      lines.at(below == rows.end() ? nullptr : below->first->line).insert(std::move(text_line));
      note_extent(rows, rows.emplace(below, line));
    }
  }
}

}  // namespace zelk
