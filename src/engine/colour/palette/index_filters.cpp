/*
 * Smooths index images in place and marks where their indexes change. The two smoothing filters
 * work on a view of the pixels as lines, so that one loop serves rows, columns and the backward
 * direction without copying the image. Gaps are bridged along both axes; the majority filter runs
 * forwards and then backwards, so that its two shifts cancel, and afterwards repairs the border.
 * The edge image is separate and leaves its source untouched.
 */
#include "engine/colour/palette/index_filters.h"

#include <algorithm>
#include <array>
#include <cstddef>

namespace zelk {
namespace {

// An image seen as parallel lines, which may be its rows or its columns and may run backwards.
struct PixelLines {
  std::uint8_t* origin;
  std::ptrdiff_t along;
  std::ptrdiff_t across;
  int length;
  int count;

  static PixelLines rows_of(CImage& image) {
    return {image.row(0), 1, image.bytes_per_line(), image.width(), image.height()};
  }
  // Only the steps and sizes are exchanged. An image 10 wide and 5 high with 12 bytes a line
  // becomes 10 lines of 5 pixels, with a step of 12 along and 1 across.
  PixelLines transposed() const { return {origin, across, along, count, length}; }
  // The last pixel becomes the origin and both steps turn negative, so the same loops walk the
  // image from its end.
  PixelLines reversed() const { return {&at(count - 1, length - 1), -along, -across, length, count}; }

  std::uint8_t& at(int line, int position) const { return origin[line * across + position * along]; }
};

// Where two lines `distance` apart agree on one index for `min_length` pixels, the lines between them take it.
void bridge_lines(const PixelLines lines, int distance, int min_length) {
  // The lines are filled in place, so pairs further on already see what was bridged here.
  for (int near = 0, far = distance; far < lines.count; ++near, ++far) {
    for (int start = 0; start < lines.length;) {
      const std::uint8_t index = lines.at(near, start);
      int end = start;
      while (end < lines.length && lines.at(near, end) == index && lines.at(far, end) == index) ++end;
      for (int between = near + 1; between < far && end - start >= min_length; ++between) {
        for (int position = start; position < end; ++position) lines.at(between, position) = index;
      }
      // A run stops where one of the lines changes, and the search resumes there. If the lines
      // differ at the start itself, the run is empty and one step on keeps the loop moving.
      start = std::max(end, start + 1);
    }
  }
}

// The index that five of the nine pixels from (line, position) on have, or else the middle one's.
std::uint8_t window_majority(const PixelLines& lines, int line, int position) {
  constexpr int majority = 5;
  std::array<std::uint8_t, 9> window;
  for (int pixel = 0; pixel < 9; ++pixel) window[pixel] = lines.at(line + pixel / 3, position + pixel % 3);
  // Five candidates are enough: an index with five of the nine pixels leaves only four for others,
  // so it must occur among the first five.
  for (int candidate = 0; candidate < majority; ++candidate) {
    if (std::ranges::count(window, window[candidate]) >= majority) return window[candidate];
  }
  return window[4];
}

// Each result goes to its window's first corner, which no later window reads; so the image moves by one pixel.
void shifting_majority_pass(const PixelLines lines) {
  for (int line = 0; line + 2 < lines.count; ++line) {
    for (int position = 0; position + 2 < lines.length; ++position) {
      const auto like_the_corner = [&](int down, int on) {
        return lines.at(line + down, position + on) == lines.at(line, position);
      };
      // These four and the corner are five equal pixels, a majority already, and the corner would
      // only receive its own value. The shortcut spares the count in even areas.
      const bool settled =
          like_the_corner(0, 1) && like_the_corner(0, 2) && like_the_corner(1, 0) && like_the_corner(1, 1);
      if (!settled) lines.at(line, position) = window_majority(lines, line, position);
    }
  }
}

void repeat_into_border(CImage& image) {
  const int width = image.width();
  const int height = image.height();
  const auto copy_row = [&](int from, int to) {
    if (from != to) std::copy_n(image.row(from) + 1, width - 2, image.row(to) + 1);
  };
  // The two passes leave a border two pixels wide without a full result. Rows are filled first and
  // columns last, so that the corners take their value from rows already repaired.
  for (const int y : {0, 1}) copy_row(2, y);
  for (const int y : {height - 2, height - 1}) copy_row(height - 3, y);
  for (int y = 0; y < height; ++y) {
    std::uint8_t* row = image.row(y);
    row[0] = row[1] = row[3];
    row[width - 2] = row[width - 1] = row[width - 3];
  }
}

bool has_sides_of(const CImage& image, int least) { return image.width() >= least && image.height() >= least; }

}  // namespace

void fill_index_gaps(CImage& indexes) {
  if (!has_sides_of(indexes, 6)) return;
  const PixelLines rows = PixelLines::rows_of(indexes);
  // Stripes along the rows go first, then those along the columns of the result. A wider gap needs
  // longer agreement: two lines are bridged over 6 pixels, three over 9.
  for (const PixelLines& lines : {rows, rows.transposed()}) {
    bridge_lines(lines, /*distance=*/3, /*min_length=*/6);
    bridge_lines(lines, /*distance=*/4, /*min_length=*/9);
  }
}

void majority_filter_index(CImage& indexes) {
  // The border repair reads the fourth pixel of a row, so smaller images must be turned away here.
  if (!has_sides_of(indexes, 4)) return;
  const PixelLines rows = PixelLines::rows_of(indexes);
  shifting_majority_pass(rows);
  shifting_majority_pass(rows.reversed());
  repeat_into_border(indexes);
}

CImage make_index_edge_image(const CImage& indexes) {
  CImage edges(indexes.size(), indexes.resolution(), 8);
  if (!has_sides_of(indexes, 4)) return edges;
  const int width = indexes.width();
  // The outermost pixels lack a full neighbourhood and are skipped.
  for (int y = 1; y + 1 < indexes.height(); ++y) {
    const std::array rows{indexes.row(y - 1), indexes.row(y), indexes.row(y + 1)};
    std::uint8_t* marks = edges.row(y);
    for (int x = 1; x + 1 < width; ++x) {
      const std::uint8_t centre = rows[1][x];
      int differences = 0;
      for (const std::uint8_t* row : rows)
        differences |= (row[x - 1] ^ centre) | (row[x] ^ centre) | (row[x + 1] ^ centre);
      marks[x] = differences ? colour_edge_value : 0;
    }
  }
  return edges;
}

}  // namespace zelk
