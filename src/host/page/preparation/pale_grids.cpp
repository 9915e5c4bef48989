// Two pale rules are darker where they cross. When the rules fell to the threshold and the crossings did not, these
// were read as "+", "T" and "I-", and the table had lost its columns. So a grid stays whole or goes whole.
#include "host/page/preparation/pale_grids.h"

#include <cstdint>
#include <utility>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

constexpr int shortest_grid_line = 3;   // in heights of the body text's capitals
constexpr int least_rows_of_lines = 4;  // of one direction, in pixel rows: a frame has two

constexpr int least_crossings = 9;
constexpr double least_lasting_share = 0.25;  // of the crossings
// In times the faintest ink that lasts. A darker crossing lies on the axis of a chart, or in a picture.
constexpr double darkest_crossing = 2;
// Of a grid's pixels. The texture of a picture has long runs in both directions everywhere.
constexpr double largest_crossings = 0.05;

struct GridCounts {
  int pixels = 0;
  int crossed_pixels = 0;
  int crossings = 0;
  int lasting = 0;  // crossings that will not be cleared

  bool breaks_up() const {
    return crossings >= least_crossings && crossed_pixels < largest_crossings * pixels &&
           lasting >= least_lasting_share * crossings;
  }
};

int rows_with_ink(const CImage& image) {
  int rows = 0;
  std::vector<PixelRun> runs;
  for (int y = 0; y < image.height(); ++y) {
    runs.clear();
    append_runs(image.row(y), 0, image.width(), true, runs);
    rows += !runs.empty();
  }
  return rows;
}

}  // namespace

CImage find_pale_grids(const CImage& depths, const CImage& deepest, int text_height, int least_depth, int faintest) {
  CImage ink = ImageCutThreshold(depths, least_depth);
  ImageInvert(ink);
  const int length = shortest_grid_line * text_height;
  CImage grid = long_runs(ink, length);
  if (rows_with_ink(grid) < least_rows_of_lines) return {};
  const CImage upright = transposed(long_runs(transposed(ink), length));
  CImage crossings = grid;
  if (!AndImgs(crossings, upright) || !OrImgs(grid, upright)) return {};

  const Components grids(grid);
  std::vector<GridCounts> counts(grids.size());
  grids.for_each_run([&](int number, int, const PixelRun& run) { counts[number].pixels += run.length(); });
  for (const Component& crossing : Components(crossings)) {
    const tagPOINT centre{(crossing.box.left + crossing.box.right) / 2, (crossing.box.top + crossing.box.bottom) / 2};
    const int number = grids.at(centre.x, centre.y);
    if (number < 0) continue;
    const int depth = deepest.row(centre.y)[centre.x];
    counts[number].crossed_pixels += crossing.box.area();
    ++counts[number].crossings;
    counts[number].lasting += depth >= faintest && depth < darkest_crossing * faintest;
  }
  bool found = false;
  grids.for_each_run([&](int number, int y, const PixelRun& run) {
    const bool stays = counts[number].breaks_up();
    found |= stays;
    if (!stays) fill_bits(grid.row(y), run.start, run.end, false);
  });
  return found ? std::move(grid) : CImage{};
}

}  // namespace zelk
