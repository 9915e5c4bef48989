/*
 * Shrinks or enlarges a character in integer arithmetic and turns the result into 0 and 1.
 * zpx_scale_bitmap derives a threshold from the share of ink; the resampler then adds up the black
 * area under each target pixel and compares it with that threshold. Both count in the same units,
 * in which one target pixel has an area of source width times source height. Trimming the margins
 * is a separate step that needs the reduced copy first.
 */
#include "engine/recognition/zpx/shape/scaler.h"

#include <algorithm>

namespace zelk {
namespace {

constexpr int large_source_height = 50;

// The coverage that makes a pixel black, in thousandths, by the source's percentage of ink.
constexpr int small_source_coverage(int ink) {
  if (ink < 40) return (50 + 9 * ink) / 2;
  if (ink < 60) return 9 * ink;
  return ink <= 70 ? 50 + 9 * ink : 550 + 4 * ink;
}

constexpr int large_source_coverage(int ink) {
  if (ink <= 25) return ink + 5;
  if (ink <= 50) return 19 * ink - 450;
  if (ink <= 70) return 250 + 5 * ink;
  return ink <= 90 ? 10 * ink - 100 : 19 * ink - 910;
}

// The source pixels under one target pixel. Along an axis a source pixel is as many units long as the target has
// pixels, and the other way round.
struct Cell {
  int first;
  int last;
  int first_overlap;
  int last_overlap;
  int full_overlap;

  // `first` is tested before `last`: when enlarging, a cell can lie inside a single source pixel,
  // and then only first_overlap is right.
  int overlap(int index) const { return index == first ? first_overlap : index == last ? last_overlap : full_overlap; }
};

// With 5 source and 2 target pixels, cell 0 takes 2, 2 and 1 units from pixels 0 to 2, and cell 1
// takes 1, 2 and 2 from pixels 2 to 4. The overlaps of a cell add up to source_size.
std::vector<Cell> zpx_scale_axis_map(int source_size, int target_size) {
  std::vector<Cell> cells(target_size);
  for (int index = 0; index < target_size; ++index) {
    const int start = index * source_size;
    const int end = start + source_size;
    const int first = start / target_size;
    // `end` is exclusive; without the 1 the last cell would reach one pixel past the source.
    const int last = (end - 1) / target_size;
    cells[index] = {first, last, std::min((first + 1) * target_size, end) - start, end - last * target_size,
                    target_size};
  }
  return cells;
}

void zpx_scale_resample(const ZPX_BITMAP& source, ZPX_BITMAP& target, int threshold) {
  const std::vector<Cell> columns = zpx_scale_axis_map(source.width, target.width);
  const std::vector<Cell> rows = zpx_scale_axis_map(source.height, target.height);
  const int width = source.width;
  std::vector<int> band(width);  // the ink of each source column under the current target row
  for (int y = 0; y < target.height; ++y) {
    std::ranges::fill(band, 0);
    for (int row = rows[y].first; row <= rows[y].last; ++row) {
      const int overlap = rows[y].overlap(row);
      const std::uint8_t* pixels = source.row(row);
      for (int x = 0; x < width; ++x) band[x] += pixels[x] != 0 ? overlap : 0;
    }
    for (int x = 0; x < target.width; ++x) {
      const Cell& cell = columns[x];
      int covered = 0;
      for (int column = cell.first; column <= cell.last; ++column) covered += band[column] * cell.overlap(column);
      target.row(y)[x] = covered >= threshold;
    }
  }
}

}  // namespace

bool zpx_scale_bitmap(const ZPX_BITMAP& source, ZPX_BITMAP& target) {
  const std::int64_t area = std::ssize(source.pixels);
  const std::int64_t black = zpx_ink_count(source, 0, source.height);
  if (black == 0) return false;
  const int ink = std::min(static_cast<int>((area / 2 + 100 * black) / area), 99);
  const int coverage = source.height < large_source_height ? small_source_coverage(ink) : large_source_coverage(ink);
  // A 20 by 20 source with 120 black pixels has 30 percent ink, so a coverage of 160 thousandths
  // and a threshold of 64 out of 400 units.
  zpx_scale_resample(source, target, static_cast<int>((area * coverage + 500) / 1000));
  return true;
}

void zpx_clear_white_borders(ZPX_BITMAP& large, const ZPX_BITMAP& reduced) {
  ZPX_BITMAP cropped = reduced;
  const ZpxBox ink = zpx_bitmap_crop(cropped).value_or(ZpxBox{1, -1, 1, -1});
  // One reduced pixel's worth of the large bitmap, and at least one row: a height of 60 reduced to
  // 12 gives strips of 5 rows.
  const ZPX_BITMAP white_rows(large.width, std::max(large.height / reduced.height, 1));
  const ZPX_BITMAP white_columns(std::max(large.width / reduced.width, 1), large.height);
  if (ink.top > 0) zpx_bitmap_paste(white_rows, large, 0, 0);
  if (ink.left > 0) zpx_bitmap_paste(white_columns, large, 0, 0);
  if (ink.bottom < reduced.height - 1) zpx_bitmap_paste(white_rows, large, 0, large.height - white_rows.height);
  if (ink.right < reduced.width - 1) zpx_bitmap_paste(white_columns, large, large.width - white_columns.width, 0);
  zpx_bitmap_crop(large);
}

}  // namespace zelk
