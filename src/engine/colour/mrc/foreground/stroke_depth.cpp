// The depth is the city-block distance within the eroded selector; the pixels outside that are classed row by row.
#include "engine/colour/mrc/foreground/stroke_depth.h"

#include <algorithm>

#include "host/base/threshold.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Takes no stroke for thinner than two levels, so that its border never counts as its inside.
BOOL_THRESHOLD mrc_fg_kusz{"mrc_fg_kusz", false};

// From the top left corner with `step` 1, from the bottom right with -1.
void sweep_distances(CImage& depth, int step) {
  const int first_x = step > 0 ? 0 : depth.width() - 1;
  const int first_y = step > 0 ? 0 : depth.height() - 1;
  for (int y = first_y, rows = depth.height(); rows > 0; y += step, --rows) {
    std::uint8_t* row = depth.row(y);
    const std::uint8_t* before = y == first_y ? row : depth.row(y - step);
    int distance = deepest_in_stroke;
    for (int x = first_x, columns = depth.width(); columns > 0; x += step, --columns) {
      distance = row[x] == 0 ? 0 : std::min({int{row[x]}, before[x] + 1, distance + 1});
      row[x] = static_cast<std::uint8_t>(distance);
    }
  }
}

void stroke_distance_transform(CImage& depth) {
  sweep_distances(depth, 1);
  sweep_distances(depth, -1);
}

void stroke_depth_worker(const std::uint8_t* selector, const std::uint8_t* dilated, std::uint8_t* depth, int width) {
  for (int x = 0; x < width; ++x) {
    if (!bit_at(dilated, x)) {
      depth[x] = open_background;
    } else if (bit_at(selector, x)) {
      depth[x] += stroke_border;
    }
  }
}

// Where two strokes meet a few pixels lie deeper than either stroke, and must not pass for its thickness.
int deepest_common_level(const PixelCounts& counts, int deepest) {
  constexpr int first_deep_level = 3;
  constexpr std::int64_t few_if_deep = 7;
  constexpr std::int64_t few_if_shallow = 1;
  std::int64_t total = 0;
  for (int level = stroke_border; level <= deepest; ++level) total += counts[level];
  std::int64_t deeper = 0;
  for (int level = deepest; level >= stroke_border; --level) {
    deeper += counts[level];
    if (deeper > (level < first_deep_level ? few_if_shallow : few_if_deep) || 10 * deeper >= total) return level;
  }
  return 0;
}

// In a letter each level has nearly as many pixels as the one outside it.
bool has_frayed_edge(const PixelCounts& counts, int deepest) {
  for (int level = stroke_border; level < deepest / 2; ++level) {
    if (counts[level] > 16 * std::int64_t{counts[level + 1]} / 10) return true;
  }
  return false;
}

}  // namespace

CImage build_stroke_depth_image(const CImage& selector) {
  CImage eroded = selector;
  ImgErosion8(eroded);
  CImage depth = ImgConvert1to8LUT(eroded, {beside_stroke, deepest_in_stroke - stroke_border});
  stroke_distance_transform(depth);

  CImage dilated = selector;
  ImgDilatation8(dilated);
  ImgStartMultiThreadFunction(depth.height(), [&](int y) {
    stroke_depth_worker(selector.row(y), dilated.row(y), depth.row(y), depth.width());
  });
  return depth;
}

StrokeDepth measure_stroke_depth(const CImage& depth, const tagRECT& box) {
  constexpr int blot_depths_per_inch = 23;
  constexpr int min_blot_depth = 7;
  const PixelCounts counts = ImageHistogram(depth, &box);
  int deepest = 0;
  while (deepest < deepest_in_stroke && counts[deepest + 1] > 0) ++deepest;
  const int thickness = deepest_common_level(counts, deepest);
  const bool is_deep = thickness >= std::max(depth.resolution().x / blot_depths_per_inch, min_blot_depth);
  return {std::max(thickness, mrc_fg_kusz ? 2 : 1), is_deep && has_frayed_edge(counts, deepest)};
}

}  // namespace zelk
