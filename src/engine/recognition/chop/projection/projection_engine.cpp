// The entry of the projection engine, and its three modes that cut vertically.

#include "engine/recognition/chop/projection/projection_engine.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/recognition/chop/projection/slanted_cuts.h"
#include "host/services/errors.h"

namespace zelk {
namespace {

// A fraction kept in whole numbers. The product comes before the division, which rounds down:
// 13/16 of 40 rows is 520 / 16 = 32.
struct Share {
  int part;
  int whole;

  int of(int length) const { return part * length / whole; }
};

constexpr Share max_ink{5, 6};
constexpr Share max_extent{13, 16};
constexpr int rows_per_cut_pixel = 10;
constexpr Share top_band_end{5, 32};
constexpr Share bottom_band_start{27, 32};
constexpr Share min_closed_width{5, 8};
constexpr int narrowest_piece = 3;

struct Column {
  int ink = 0;
  // Stays 0 in a blank column too, so it tells nothing unless `ink` is above 0.
  int top = 0;
  int extent = 0;  // rows from its highest ink to its lowest
};

using Profile = std::vector<Column>;

struct ColumnRange {
  int first;
  int end;

  bool empty() const { return first >= end; }
};

// Rows are read from the top, so a column's first ink fixes `top` and each later one stretches
// `extent`, white rows between included. Ink in rows 3 and 10 alone gives an ink of 2 and an
// extent of 8.
Profile measure_columns(const segment_struct& segment) {
  Profile columns(segment.width);
  for (int y = 0; y < segment.height; ++y) {
    for (int x = 0; x < segment.width; ++x) {
      if (!segment.is_ink(x, y)) continue;
      Column& column = columns[x];
      if (column.ink++ == 0) column.top = y;
      column.extent = y - column.top + 1;
    }
  }
  return columns;
}

int ink_in(const Profile& columns, ColumnRange range) {
  int ink = 0;
  for (int x = range.first; x < range.end; ++x) ink += columns[x].ink;
  return ink;
}

int min_in(const Profile& columns, ColumnRange range, int Column::*measure) {
  return (*std::ranges::min_element(columns.begin() + range.first, columns.begin() + range.end, {}, measure)).*measure;
}

// Half a character to either side of where the first should end.
ColumnRange around_first_boundary(int width, int count) {
  // `count` must be at least 1. A width of 40 with 2 characters gives columns 10 to 29; a width of
  // 6 gives an empty range from 3 to 3, which callers turn into no cut.
  const int character = width / count;
  const int first = std::max(character / 2, narrowest_piece);
  return {first, std::min(first + character, width - narrowest_piece)};
}

std::optional<int> min_extent_column(const Profile& columns, int width, int height, int count) {
  const ColumnRange range = around_first_boundary(width, count);
  if (range.empty()) return std::nullopt;
  const int least = min_in(columns, range, &Column::extent);
  if (least > max_extent.of(height)) return std::nullopt;

  const auto miss = [&](int x) { return std::abs(width / count - x); };
  std::optional<int> best;
  for (int x = range.first; x < range.end; ++x) {
    // In a stretch of equally low columns only the last is a candidate. Of several stretches the
    // one nearest to width / count wins, the left one on a tie.
    const bool ends_run = columns[x].extent == least && (x + 1 == range.end || columns[x + 1].extent != least);
    if (ends_run && (!best || miss(x) < miss(*best))) best = x;
  }
  return best;
}

std::optional<int> min_ink_column(const Profile& columns, int width, int height, int count) {
  const ColumnRange range = around_first_boundary(width, count);
  if (range.empty()) return std::nullopt;
  const int least = min_in(columns, range, &Column::ink);
  // The thinnest column must have less than a tenth of its rows inked: of 40 rows, 3 pass and 4 do
  // not.
  if (rows_per_cut_pixel * least >= height) return std::nullopt;
  // Takes the leftmost stretch with the least ink and goes to its last column; later stretches are
  // not weighed.
  int x = range.first;
  while (columns[x].ink != least) ++x;
  while (x + 1 < range.end && columns[x + 1].ink == least) ++x;
  return std::min(x, range.end - 2);
}

std::optional<int> closed_band_column(const Profile& columns, int width, int height) {
  // With 32 rows, the highest ink must lie in rows 0 to 4 and the lowest in rows 27 to 31.
  const auto is_closed = [&](const Column& column) {
    return column.ink > 0 && column.top < top_band_end.of(height) &&
           column.top + column.extent > bottom_band_start.of(height);
  };
  // The run must exceed five eighths of the width, so at most one can qualify and the scan may
  // stop where it ends.
  const int long_run = min_closed_width.of(width);
  int run = 0;
  int open_columns = 0;
  for (const Column& column : columns) {
    if (is_closed(column)) {
      ++run;
    } else if (run > long_run) {
      break;
    } else {
      run = 0;
      ++open_columns;
    }
  }
  if (run <= long_run) return std::nullopt;

  const int border = std::max(height / 4, narrowest_piece);
  ColumnRange range{std::max(open_columns, border), open_columns + run};
  if (range.end - 1 > width - border) range.end = width - border;
  if (range.empty()) return std::nullopt;
  const int least = min_in(columns, range, &Column::ink);
  if (least >= height / 2) return std::nullopt;
  int x = range.end - 1;
  while (columns[x].ink != least) --x;
  return x;
}

// Column x belongs to the left piece, hence both sums split at x + 1. The cut starts at the bottom
// edge and its vector points up the full height.
std::optional<ProjectionCut> vertical_cut(std::optional<int> x, const Profile& columns, const segment_struct& segment) {
  if (!x) return std::nullopt;
  if (ink_in(columns, {0, *x + 1}) == 0) s_halt(660, "Lefthand extracted seg is clear");
  if (ink_in(columns, {*x + 1, segment.width}) == 0) s_halt(661, "Righthand extracted seg is clear");
  return ProjectionCut{{*x, segment.height}, {0, -segment.height}};
}

}  // namespace

std::optional<ProjectionCut> tarvo_vp_one(const segment_struct& segment, int count, CHOPPER_NAME mode) {
  const int width = segment.width;
  const int height = segment.height;
  const Profile columns = measure_columns(segment);
  // The check on `count` also guards the divisions by it in the modes below. Of 40 by 30 pixels,
  // more than 1000 inked ones are too dense for any mode.
  if (count < 1 || ink_in(columns, {0, width}) > max_ink.of(width * height)) return std::nullopt;

  switch (mode) {
    case CHOPPER_NAME::min_extent:
      return vertical_cut(min_extent_column(columns, width, height, count), columns, segment);
    case CHOPPER_NAME::nearest_slanted:
      return nearest_slanted_cut(segment, count);
    case CHOPPER_NAME::narrowest_gap:
      return narrowest_gap_cut(segment, count);
    case CHOPPER_NAME::min_ink:
      return vertical_cut(min_ink_column(columns, width, height, count), columns, segment);
    case CHOPPER_NAME::closed_band:
      return vertical_cut(count == 2 ? closed_band_column(columns, width, height) : std::nullopt, columns, segment);
  }
  return std::nullopt;
}

}  // namespace zelk
