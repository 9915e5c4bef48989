#include "engine/recognition/csel/accents/accent_zone.h"

#include <algorithm>
#include <numeric>
#include <span>

namespace zelk::csel {
namespace {

constexpr int max_side = 723;    // in pixels; anything larger is no accent
constexpr int min_part_ink = 5;  // in pixels; less ink beside a gap is a speck, and no half of a split accent

void count_rows(const segment_struct& segment, AccentZone& zone) {
  zone.row_ink.assign(segment.height, 0);
  zone.row_runs.assign(segment.height, 0);
  for (int y = 0; y < segment.height; ++y) {
    bool in_run = false;
    for (int x = 0; x < segment.width; ++x) {
      const bool ink = segment.is_ink(x, y);
      zone.row_ink[y] += ink;
      zone.row_runs[y] += ink && !in_run;
      in_run = ink;
    }
  }
}

// Looks for the row at which the accent ends and the letter begins.
class LetterTopSearch {
 public:
  LetterTopSearch(const segment_struct& segment, const AccentZone& zone)
      : ink_(zone.row_ink),
        runs_(zone.row_runs),
        width_(segment.width),
        height_(segment.height),
        limit_(std::min(highest_accent(), height_)),
        profile_rows_(std::min(height_, segment.flags.has(SegmentFlag::cut_out) ? height_ / 3 + 1 : limit_ + 3)) {}

  int cs_accent_zone(Accents candidates) const {
    const int gap = first_row(limit_ / 4 + 1, profile_rows_, [&](int y) { return ink_[y] == 0; });
    if (gap < profile_rows_) return gap;

    std::optional<int> top = separation_row();
    if (!top) top = end_of_four_runs();
    if (!top) top = row_above_bar();
    if (top && candidates == Accents{Accent::diaeresis, Accent::ring}) return *top;

    const int rows = top.value_or(limit_);
    if (rows >= 4 && runs_[2] == 4) return first_row(3, rows, [&](int y) { return runs_[y] < 3; });
    return top ? rows : thinnest_row().value_or(rows);
  }

 private:
  // The rows in which the accent's end is looked for: a third of a wide letter, or as many as half the width of a
  // narrow one. Small letters are searched further down, as their accents have at least a few rows too.
  int highest_accent() const {
    if (width_ >= height_) return height_ < 18 ? height_ : height_ / 3 + 1;
    return (width_ / 2 + 1) * (width_ < 12 ? 2 : 1);
  }

  // `end` when there is none.
  static int first_row(int start, int end, const auto& condition) {
    while (start < end && !condition(start)) ++start;
    return std::min(start, end);
  }

  // In pixels of ink. Thinner rows may part the accent from the letter.
  bool is_thick(int y) const { return ink_[y] > (width_ < 31 ? 3 : 4); }
  int first_thick_row(int start, int end) const {
    return first_row(start, end, [&](int y) { return is_thick(y); });
  }

  bool letter_body_follows(int row) const {
    const int end = std::min(row + 4, profile_rows_);
    return first_row(row + 1, end, [&](int y) { return ink_[y] > width_ / 3; }) < end;
  }

  // A waist between two thick stretches.
  std::optional<int> separation_row() const {
    const int nearly_full = width_ - width_ / 8;
    int narrow_row = -1;
    for (int row = first_thick_row(0, limit_); row + 1 < limit_;) {
      if (is_thick(row + 1)) {
        if (ink_[row + 1] > nearly_full) {
          return narrow_row == row || narrow_row > limit_ / 2 ? std::optional(narrow_row) : std::nullopt;
        }
        if (ink_[++row] < nearly_full / 2) narrow_row = row;
        continue;
      }
      const int resumes = first_thick_row(row + 2, limit_);
      const int hairline = first_row(row + 2, resumes, [&](int y) { return ink_[y] < 2; });
      if (hairline < resumes) return hairline;
      if (letter_body_follows(resumes)) return std::max(resumes - 1, row + 2);
      row = first_thick_row(resumes + 3, limit_);
    }
    return std::nullopt;
  }

  // Two dots that sink between the two arms of a letter: rows of two runs, then of four.
  std::optional<int> end_of_four_runs() const {
    if (limit_ < 4 || runs_[2] != 2) return std::nullopt;
    const int start = first_row(3, limit_, [&](int y) { return runs_[y] != 2; });
    const int end = first_row(start, limit_, [&](int y) { return runs_[y] != 4; });
    return end > start && end < limit_ ? std::optional(end) : std::nullopt;
  }

  // A bar is a row with ink over more than half the letter's width, below a narrower one.
  std::optional<int> row_above_bar() const {
    const int end = std::min(limit_ + 3 + (width_ > 30), height_);
    const int narrow = first_row(first_thick_row(3, end) + 1, end, [&](int y) { return ink_[y] < width_ / 2; });
    const int bar = first_row(narrow + 1, end, [&](int y) { return ink_[y] > width_ / 2; });
    if (bar == end) return std::nullopt;
    return std::max(narrow, bar - 2);
  }

  // Accents are about as high as their second row is wide, give or take three rows.
  std::optional<int> thinnest_row() const {
    if (height_ < 2) return std::nullopt;
    const int start = std::max(std::min(height_, ink_[1]), 6) - 3;
    int thinnest = std::min(ink_[1] + 3, height_) - 1;
    for (int y = thinnest - 1; y >= start; --y) {
      if (ink_[y] < ink_[thinnest]) thinnest = y;
    }
    return thinnest >= 3 ? std::optional(thinnest) : std::nullopt;
  }

  const std::vector<int>& ink_;
  const std::vector<int>& runs_;
  const int width_;
  const int height_;
  const int limit_;
  const int profile_rows_;
};

// In a mark of 10 pixels or more the gap may lie a column beside the middle.
bool has_thin_middle(const AccentZone& zone) {
  const int middle = (zone.left + zone.right) / 2;
  const auto is_thin = [&](int x) { return zone.column_ink[x] < 2; };
  return is_thin(middle) || (zone.width() >= 10 && (is_thin(middle - 1) || is_thin(middle + 1)));
}

// Also trims specks from both sides of the zone.
void check_split(AccentZone& zone) {
  const std::vector<int>& ink = zone.column_ink;
  const auto ink_between = [&](int from, int to) { return std::accumulate(ink.begin() + from, ink.begin() + to, 0); };
  for (;;) {
    while (ink[zone.left] == 0) ++zone.left;
    int gap = zone.left;
    while (gap < zone.right && ink[gap] > 0) ++gap;
    if (gap == zone.right) {
      zone.is_split = has_thin_middle(zone);
      return;
    }
    if (ink_between(zone.left, gap) >= min_part_ink) {
      zone.is_split = ink_between(gap, zone.right) >= min_part_ink;
      if (!zone.is_split) zone.right = gap;
      return;
    }
    zone.left = gap;
  }
}

// How far each cell is moved to spread the pixels that are left over (or lacking), from the greatest lack upwards.
constexpr std::array<std::array<int, AccentZone::grid_columns>, 9> column_shifts = {{{0, -1, -2, -3, -4},
                                                                                     {0, -1, -1, -2, -3},
                                                                                     {0, -1, -1, -1, -2},
                                                                                     {0, 0, -1, -1, -1},
                                                                                     {0, 0, 0, 0, 0},
                                                                                     {0, 0, 1, 1, 1},
                                                                                     {0, 1, 1, 1, 2},
                                                                                     {0, 1, 1, 2, 3},
                                                                                     {0, 1, 2, 3, 4}}};
constexpr std::array<std::array<int, AccentZone::grid_rows>, 7> row_shifts = {
    {{0, -1, -2, -3}, {0, -1, -1, -2}, {0, 0, -1, -1}, {0, 0, 0, 0}, {0, 0, 1, 1}, {0, 1, 1, 2}, {0, 1, 2, 3}}};

// Five cells of one pixel would leave out up to four columns of a zone 7 to 9 pixels wide, so there they are two wide
// and overlap. Likewise, cells are a row higher as soon as three such cells leave some rows for the fourth.
void fill_grid(const segment_struct& segment, AccentZone& zone) {
  const int cell_width = zone.width() >= 7 && zone.width() <= 9 ? 2 : std::max(zone.width() / 5, 1);
  const int quarter = (zone.rows - 1) / 4;
  const int cell_height = std::max(quarter + (3 * (quarter + 1) < zone.rows), 1);
  zone.cell_area = cell_width * cell_height;
  const auto& column_shift = column_shifts[zone.width() - AccentZone::grid_columns * cell_width + 4];
  const auto& row_shift = row_shifts[zone.rows - AccentZone::grid_rows * cell_height + 3];
  for (int row = 0; row < AccentZone::grid_rows; ++row) {
    for (int column = 0; column < AccentZone::grid_columns; ++column) {
      const int left = zone.left + column * cell_width + column_shift[column];
      const int top = row * cell_height + row_shift[row];
      for (int y = top; y < top + cell_height; ++y) {
        for (int x = left; x < left + cell_width; ++x) zone.grid[row][column] += segment.is_ink(x, y);
      }
    }
  }
}

}  // namespace

std::optional<AccentZone> find_accent_zone(const segment_struct& segment, Accents candidates, MarkPlace place) {
  if (segment.width > max_side || segment.bitmap.empty()) return std::nullopt;
  AccentZone zone;
  count_rows(segment, zone);
  zone.rows =
      place == MarkPlace::standalone ? segment.height : LetterTopSearch(segment, zone).cs_accent_zone(candidates);
  if (zone.rows > max_side) return std::nullopt;

  zone.column_ink.assign(segment.width, 0);
  for (int y = 0; y < zone.rows; ++y) {
    for (int x = 0; x < segment.width; ++x) zone.column_ink[x] += segment.is_ink(x, y);
  }
  zone.right = segment.width;
  while (zone.right > 0 && zone.column_ink[zone.right - 1] == 0) --zone.right;
  if (zone.right == 0) return std::nullopt;
  check_split(zone);
  fill_grid(segment, zone);
  return zone;
}

}  // namespace zelk::csel
