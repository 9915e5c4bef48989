/*
 * Converts characters between run lists in page coordinates and bitmaps counted from the corner of
 * their box, and cuts, pastes, crops and straightens those bitmaps. Painting writes a list's
 * number into its pixels, so that one bitmap can tell several parts apart, while the searches and
 * counts ask just whether a pixel is 0. Straightening first measures the lean and chooses the rows
 * on the untouched bitmap, then copies the chosen rows, each with its own shift, into a new one.
 */
#include "engine/recognition/zpx/shape/bitmap.h"

#include <algorithm>
#include <cstdlib>

namespace zelk {
namespace {

constexpr int max_list_number = 255;

int longest_run(const ZPX_BITMAP& bitmap, int y) {
  int longest = 0;
  for (int x = 0, length = 0; x < bitmap.width; ++x) {
    length = bitmap.row(y)[x] != 0 ? length + 1 : 0;
    longest = std::max(longest, length);
  }
  return longest;
}

// A lean of one column in every `rows_per_step` rows.
struct Lean {
  int rows_per_step = 1;
  int columns = 0;
  bool to_the_right = false;

  // The number of columns to skip at the left of row `y`. In a lean to the right the top row skips
  // all `columns` and lower rows fewer; in a lean to the left it is the other way round. The
  // result stays within 0 to `columns`.
  int shift_at(int y) const {
    const int steps = std::min(y / rows_per_step, columns);
    return to_the_right ? columns - steps : steps;
  }
};

// Compares the left edge of each row with that ten rows below and adds up the differences of at
// most one column; larger ones are serifs or other jumps, not a lean. With 20 steady rows and a
// drift of 10, the edge moves one column in 11 * 20 / 10 = 22 rows, which makes 2 columns for a
// height of 44. A lean wider than a sixteenth of the bitmap is ignored.
Lean measure_lean(const ZPX_BITMAP& bitmap) {
  constexpr int span = 11;
  const auto left_edge = [&](int y) { return zpx_row_ends(bitmap, y).value_or(ZpxRowEnds{}).first; };
  int steady_rows = 0;
  int drift = 0;
  for (int y = 0; y + span <= bitmap.height; ++y) {
    const int step = left_edge(y) - left_edge(y + span - 1);
    if (std::abs(step) > 1) continue;
    ++steady_rows;
    drift += step;
  }
  if (drift == 0) return {};
  // No step is larger than 1, so the drift cannot exceed the steady rows, and the quotient is at
  // least 11 and never a zero divisor below.
  const int rows_per_step = span * steady_rows / std::abs(drift);
  const int columns = bitmap.height / rows_per_step;
  return 16 * columns <= bitmap.width ? Lean{rows_per_step, columns, drift > 0} : Lean{};
}

// All rows with a long run, and some of the others.
std::vector<int> rows_to_keep(const ZPX_BITMAP& bitmap) {
  constexpr int kept_percent = 60;
  const int height = bitmap.height;
  std::vector<bool> is_long(height);
  for (int y = 0; y < height; ++y) is_long[y] = longest_run(bitmap, y) > bitmap.width / 2 - bitmap.width / 16;
  const int long_rows = static_cast<int>(std::ranges::count(is_long, true));
  // Many long rows must not be subtracted: 12 of 30 would bring the period down to the height, 30,
  // and then none of the other rows would be kept.
  const int period = (height - (long_rows <= height / 3 ? long_rows : 0)) * 100 / kept_percent;

  std::vector<int> kept;
  // Spreads the kept rows evenly without fractions. With height 30 and no long rows the period is
  // 50, and `progress` runs 30, 60, 40, 70, 50, 30: rows 0 and 2 are kept, 1, 3 and 4 dropped, and
  // the pattern starts again.
  for (int y = 0, progress = height; y < height; ++y) {
    if (is_long[y] || progress < period) kept.push_back(y);
    if (!is_long[y]) progress += progress < period ? height : height - period;
  }
  return kept;
}

}  // namespace

std::optional<ZpxRowEnds> zpx_row_ends(const ZPX_BITMAP& bitmap, int y) {
  const std::uint8_t* row = bitmap.row(y);
  ZpxRowEnds ends{0, bitmap.width - 1};
  while (ends.first < bitmap.width && row[ends.first] == 0) ++ends.first;
  // Past this point the row has a black pixel, so the search from the right needs no bound.
  if (ends.first == bitmap.width) return std::nullopt;
  while (row[ends.last] == 0) --ends.last;
  return ends;
}

int zpx_ink_count(const ZPX_BITMAP& bitmap, int from, int to) {
  int count = 0;
  for (const std::uint8_t pixel : std::span(bitmap.row(from), bitmap.row(to))) count += pixel != 0;
  return count;
}

std::vector<ZPX_RUN> zpx_runs_of(const ZPX_BITMAP& bitmap, const ZpxBox& box) {
  std::vector<ZPX_RUN> runs;
  runs.reserve(3 * bitmap.height);
  for (int y = 0; y < bitmap.height; ++y) {
    const std::uint8_t* row = bitmap.row(y);
    for (int x = 0; x < bitmap.width; ++x) {
      if (row[x] == 0) continue;
      const int first = x;
      while (x < bitmap.width && row[x] != 0) ++x;
      // `x` now stands on the white pixel after the run, or past the row, so the loop's own step
      // skips nothing black.
      runs.push_back({box.top + y, box.left + first, box.left + x - 1});
    }
  }
  return runs;
}

int zpx_paint_run_list(const ZPX_RUN_LIST& list, const ZpxBox& box, std::uint8_t value, ZPX_BITMAP& bitmap) {
  int painted = 0;
  for (const ZPX_RUN& run : list.runs) {
    const int first = std::max(run.first, box.left);
    const int length = std::min(run.last, box.right) - first + 1;
    if (run.y < box.top || run.y > box.bottom || length <= 0) continue;
    std::fill_n(bitmap.row(run.y - box.top) + (first - box.left), length, value);
    // Pixels that an earlier run or list had painted count again.
    painted += length;
  }
  return painted;
}

ZPX_BITMAP zpx_bitmap_from_runs(const ZpxBox& box, std::span<const ZPX_RUN_LIST> lists) {
  ZPX_BITMAP bitmap(box.width(), box.height());
  int number = 0;
  // A pixel is one byte, so list 255 and all later ones share the number 255.
  for (const ZPX_RUN_LIST& list : lists) zpx_paint_run_list(list, box, std::min(++number, max_list_number), bitmap);
  return bitmap;
}

ZPX_BITMAP zpx_bitmap_from_region(const ZpxBox& box, std::span<const ZPX_RUN_LIST> lists) {
  ZPX_BITMAP bitmap(box.width(), box.height());
  // Lists after the 255th are not painted here, and a list that is left out still uses up its
  // number, so pixel value minus 1 is always the index in `lists`.
  for (int index = 0; index < std::min<int>(lists.size(), max_list_number); ++index) {
    if (!lists[index].flags.has(ZpxRunFlag::left_out)) zpx_paint_run_list(lists[index], box, index + 1, bitmap);
  }
  return bitmap;
}

ZPX_BITMAP zpx_bitmap_copy(const ZPX_BITMAP& bitmap, const ZpxBox& part) {
  ZPX_BITMAP copy(part.width(), part.height());
  for (int y = 0; y < copy.height; ++y) std::copy_n(bitmap.row(part.top + y) + part.left, copy.width, copy.row(y));
  return copy;
}

void zpx_bitmap_paste(const ZPX_BITMAP& source, ZPX_BITMAP& target, int x, int y) {
  for (int row = 0; row < source.height; ++row) {
    for (int column = 0; column < source.width; ++column) {
      // White pixels are copied too, so pasting a blank bitmap erases what lies under it.
      if (target.contains(x + column, y + row)) target.row(y + row)[x + column] = source.row(row)[column];
    }
  }
}

std::optional<ZpxBox> zpx_bitmap_crop(ZPX_BITMAP& bitmap) {
  std::optional<ZpxBox> ink;
  for (int y = 0; y < bitmap.height; ++y) {
    const std::optional<ZpxRowEnds> ends = zpx_row_ends(bitmap, y);
    if (!ends) continue;
    if (!ink) ink = ZpxBox{y, y, ends->first, ends->last};
    ink = ZpxBox{ink->top, y, std::min(ink->left, ends->first), std::max(ink->right, ends->last)};
  }
  if (ink) bitmap = zpx_bitmap_copy(bitmap, *ink);
  return ink;
}

void zpx_bitmap_unslant(ZPX_BITMAP& bitmap) {
  const Lean lean = measure_lean(bitmap);
  const std::vector<int> kept = rows_to_keep(bitmap);
  ZPX_BITMAP upright(bitmap.width - lean.columns, static_cast<int>(kept.size()));
  for (int y = 0; y < upright.height; ++y) {
    // The shift depends on the row's place in the original, not in the shortened copy. It is at
    // most `lean.columns`, the amount taken off the width, so the copy ends inside the row.
    std::copy_n(bitmap.row(kept[y]) + lean.shift_at(kept[y]), upright.width, upright.row(y));
  }
  bitmap = std::move(upright);
}

}  // namespace zelk
