// Two pale rules are darker where they cross. When the rules fell to the threshold and the crossings did not, these
// were read as "+", "T" and "I-", and the table had lost its columns. So a grid stays whole or goes whole.
#include "host/page/preparation/pale_grids.h"

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

constexpr int shortest_grid_line = 3;  // in heights of the body text's capitals
constexpr int min_rows_of_lines = 4;   // of one direction, in pixel rows: a frame has two

constexpr int min_crossings = 9;
constexpr double min_lasting_share = 0.25;  // of the crossings
// In times the faintest ink that lasts. A darker crossing lies on the axis of a chart, or in a picture.
constexpr double darkest_crossing = 2;
// Of a grid's pixels. The texture of a picture has long runs in both directions everywhere.
constexpr double max_crossings = 0.05;

struct GridCounts {
  int pixels = 0;
  int crossed_pixels = 0;
  int crossings = 0;
  int lasting = 0;  // crossings that will not be cleared

  bool breaks_up() const {
    return crossings >= min_crossings && crossed_pixels < max_crossings * pixels &&
           lasting >= min_lasting_share * crossings;
  }
};

// Looks at full bytes only, since most pages have no lines and should lose no time here.
bool may_hold_run(const std::uint8_t* row, int bytes, int length) {
  constexpr std::uint8_t full = 0xFF;
  const int min_full = std::max(length / 8 - 1, 1);
  for (int i = min_full - 1; i < bytes; i += min_full) {
    if (row[i] != full) continue;
    int first = i;
    int last = i;
    while (first > 0 && row[first - 1] == full) --first;
    while (last + 1 < bytes && row[last + 1] == full) ++last;
    if (last - first + 1 >= min_full) return true;
  }
  return false;
}

bool may_hold_grid(const CImage& ink, int length) {
  int rows = 0;
  for (int y = 0; y < ink.height() && rows < min_rows_of_lines; ++y) {
    rows += may_hold_run(ink.row(y), ink.width() / 8, length);
  }
  return rows == min_rows_of_lines;
}

}  // namespace

CImage find_pale_grids(const CImage& depths, const CImage& deepest, int text_height, int min_depth, int faintest) {
  CImage ink = ImageCutThreshold(depths, min_depth);
  ImageInvert(ink);
  const int length = shortest_grid_line * text_height;
  if (!may_hold_grid(ink, length)) return {};
  CImage grid = long_runs(ink, length);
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
