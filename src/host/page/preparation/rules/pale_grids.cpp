// Two pale rules are darker where they cross. When the rules fell to the threshold and the crossings did not, these
// were read as "+", "T" and "I-", and the table had lost its columns. Paler rules last only beside text, and the scraps
// of a spreadsheet's grid were read as "|" and "1". So a grid stays whole or goes whole.
#include "host/page/preparation/rules/pale_grids.h"

#include <algorithm>
#include <cstdint>
#include <span>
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
  int faint_pixels = 0;  // which are cleared except near darker ink
  int crossed_pixels = 0;
  int crossings = 0;
  int lasting = 0;  // crossings that will not be cleared

  bool is_grid() const { return crossings >= min_crossings && crossed_pixels < max_crossings * pixels; }
  bool loses_its_lines() const { return is_grid() && lasting >= min_lasting_share * crossings; }
  bool is_mostly_faint() const { return 2 * faint_pixels > pixels; }
  bool is_faint() const { return is_grid() && is_mostly_faint(); }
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

std::vector<GridCounts> count_crossings(const Components& grids, const CImage& crossings, const CImage& depths,
                                        const CImage& deepest, int faintest) {
  std::vector<GridCounts> counts(grids.size());
  grids.for_each_run([&](int number, int y, const PixelRun& run) {
    const std::span line(depths.row(y) + run.start, run.length());
    counts[number].pixels += run.length();
    counts[number].faint_pixels += std::ranges::count_if(line, [&](int depth) { return depth < faintest; });
  });
  for (const Component& crossing : Components(crossings)) {
    const tagPOINT centre{(crossing.box.left + crossing.box.right) / 2, (crossing.box.top + crossing.box.bottom) / 2};
    const int number = grids.at(centre.x, centre.y);
    if (number < 0) continue;
    const int depth = deepest.row(centre.y)[centre.x];
    counts[number].crossed_pixels += crossing.box.area();
    ++counts[number].crossings;
    counts[number].lasting += depth >= faintest && depth < darkest_crossing * faintest;
  }
  return counts;
}

}  // namespace

CImage take_pale_grids(CImage& depths, const CImage& deepest, int text_height, int min_depth, int faintest) {
  CImage ink = ImageCutThreshold(depths, min_depth);
  ImageInvert(ink);
  const int length = shortest_grid_line * text_height;
  if (!may_hold_grid(ink, length)) return {};
  CImage lines = long_runs(ink, length);
  const CImage upright = transposed(long_runs(transposed(ink), length));
  CImage crossings = lines;
  if (!AndImgs(crossings, upright) || !OrImgs(lines, upright)) return {};

  const Components grids(lines);
  const std::vector<GridCounts> counts = count_crossings(grids, crossings, depths, deepest, faintest);
  const auto is_line_of_paper = [&](int number) {
    const tagRECT& box = grids[number].box;
    return 2 * std::max(box.width(), box.height()) > (box.width() > box.height() ? lines.width() : lines.height()) && counts[number].is_mostly_faint();
  };
  int lines_of_paper = 0;
  for (int i = 0; i < grids.size(); ++i) lines_of_paper += is_line_of_paper(i);
  const bool is_ruled = lines_of_paper >= min_rows_of_lines;
  bool found = false;
  grids.for_each_run([&](int number, int y, const PixelRun& run) {
    if (counts[number].loses_its_lines()) {
      found = true;
      return;
    }
    fill_bits(lines.row(y), run.start, run.end, false);
    if (!counts[number].is_faint() && !(is_ruled && is_line_of_paper(number))) return;
    for (std::uint8_t& depth : std::span(depths.row(y) + run.start, run.length())) {
      if (depth < faintest) depth = 0;
    }
  });
  return found ? std::move(lines) : CImage{};
}

}  // namespace zelk
