// A grid stays whole or goes whole. Two pale rules are darker where they cross, so a threshold may leave only the
// crossings, which would be read as "+", "T" and "I-", and the table would have no columns. Paler rules last only
// beside text, and their scraps would be read as "|" and "1".
#include "host/page/preparation/rules/pale_grids.h"

#include <algorithm>
#include <climits>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "host/image/components.h"
#include "host/image/image_ops.h"
#include "host/image/morphology.h"
#include "host/image/runs.h"

namespace zelk {
namespace {

constexpr int shortest_grid_line = 3;  // in heights of the body text's capitals
constexpr int min_rows_of_lines = 4;   // of one direction, in pixel rows: a frame has two

constexpr int min_crossings = 9;
// Of the crossings, or of the lines. Of scanned spreadsheets in pale grey 0.83 and more lasts, of the grid on a screen
// that is better cleared 0.07.
constexpr double min_lasting_share = 0.25;
constexpr double min_open_share = 0.25;  // scanned spreadsheets have 0.31 and more, scraps in photographs 0.01 at most
// In times the faintest ink that lasts. A darker crossing lies on the axis of a chart, or in a picture.
constexpr double darkest_crossing = 2;
// Of a grid's pixels. The texture of a picture has long runs in both directions everywhere.
constexpr double max_crossings = 0.05;

struct GridCounts {
  int pixels = 0;
  int faint_pixels = 0;  // which are cleared except near darker ink
  int open_pixels = 0;   // that have no darker ink near them, such as letters
  int lasting_pixels = 0;
  int crossed_pixels = 0;
  int crossings = 0;
  int lasting = 0;  // crossings that will not be cleared
  int first_column = INT_MAX;
  int last_column = 0;

  bool is_grid() const { return crossings >= min_crossings && crossed_pixels < max_crossings * pixels; }
  // The lines of a writing pad cross nothing but the line at its margin.
  bool crosses_one_line(int text_height) const { return last_column - first_column <= text_height; }
  bool loses_its_lines() const { return is_grid() && (lasting >= min_lasting_share * crossings || is_torn()); }
  bool is_faint() const { return is_grid() && 2 * faint_pixels > pixels; }
  // The grain of a scan lifts pieces of a faint line above the limit, and clearing the rest would leave dashes.
  bool is_torn() const {
    return is_faint() && open_pixels >= min_open_share * pixels && lasting_pixels >= min_lasting_share * open_pixels;
  }
};

// Most pages have no lines and should lose no time here.
bool may_hold_grid(const CImage& ink, int length) {
  int rows = 0;
  for (int y = 0; y < ink.height() && rows < min_rows_of_lines; ++y) {
    rows += may_hold_run(ink.row(y), ink.width(), length);
  }
  return rows == min_rows_of_lines;
}

std::vector<GridCounts> count_crossings(const Components& grids, const Components& crossings, const CImage& depths,
                                        const CImage& deepest, int faintest) {
  std::vector<GridCounts> counts(grids.size());
  for (int i = 0; i < grids.size(); ++i) counts[i].pixels = static_cast<int>(grids[i].area);
  for (const Component& crossing : crossings) {
    const tagPOINT centre{(crossing.box.left + crossing.box.right) / 2, (crossing.box.top + crossing.box.bottom) / 2};
    const int number = grids.at(centre.x, centre.y);
    if (number < 0) continue;
    const int depth = deepest.row(centre.y)[centre.x];
    counts[number].crossed_pixels += crossing.box.area();
    ++counts[number].crossings;
    counts[number].first_column = std::min(counts[number].first_column, centre.x);
    counts[number].last_column = std::max(counts[number].last_column, centre.x);
    counts[number].lasting += depth >= faintest && depth < darkest_crossing * faintest;
  }
  grids.for_each_run([&](int number, int y, const PixelRun& run) {
    if (!counts[number].is_grid()) return;
    const std::span line(depths.row(y) + run.start, run.length());
    counts[number].faint_pixels += std::ranges::count_if(line, [&](int depth) { return depth < faintest; });
    for (const int depth : std::span(deepest.row(y) + run.start, run.length())) {
      const bool is_open = depth < darkest_crossing * faintest;
      counts[number].open_pixels += is_open;
      counts[number].lasting_pixels += is_open && depth >= faintest;
    }
  });
  return counts;
}

// The depth of a row of pixels along a ruled line that covers most of the page's width, or nothing.
std::optional<int> depth_along(const CImage& lines, int line, const std::uint8_t* depths) {
  constexpr double line_share = 0.25;  // at the foot of a line of text, letters cover most of the ruled one
  std::vector<PixelRun> runs;
  append_runs(lines.row(line), 0, lines.width(), true, runs);
  int pixels = 0;
  for (const PixelRun& run : runs) pixels += run.length();
  if (2 * pixels <= lines.width()) return {};
  PixelCounts counts{};
  for (const PixelRun& run : runs) {
    for (const std::uint8_t depth : std::span(depths + run.start, run.length())) ++counts[depth];
  }
  return level_fractile(counts, line_share);
}

// The pale lines of a writing pad would last beside small print alone, and strike it out or underline it. So their ink
// is taken off everywhere, also at the edges of the letters that stand on them: it would make an "f" of an "l".
bool clear_ruled_paper(CImage& depths, const CImage& deepest, const CImage& lines, int faintest) {
  constexpr int min_lines = 4;
  std::vector<bool> is_line(lines.height());
  int found = 0;
  for (int y = 1; y + 1 < lines.height(); ++y) {
    is_line[y] = depth_along(lines, y, depths.row(y)).value_or(faintest) < faintest;
    found += is_line[y] && !is_line[y - 1];
  }
  if (found < min_lines) return false;
  for (int y = 1; y + 1 < lines.height(); ++y) {
    const int nearest = is_line[y] ? y : is_line[y - 1] ? y - 1 : y + 1;
    if (!is_line[nearest]) continue;
    const int line = *depth_along(lines, nearest, depths.row(y));
    if (line >= faintest) continue;
    const std::uint8_t* ink = deepest.row(y);
    for (std::uint8_t& depth : std::span(depths.row(y), depths.width())) {
      depth = depth <= line ? 0 : static_cast<std::uint8_t>(*ink * (depth - line) / (*ink - line));
      ++ink;
    }
  }
  return true;
}

}  // namespace

CImage take_pale_grids(CImage& depths, const CImage& deepest, int text_height, int min_depth, int faintest) {
  CImage ink = ImageCutThreshold(depths, min_depth);
  ImageInvert(ink);
  const int length = shortest_grid_line * text_height;
  if (!may_hold_grid(ink, length)) return {};
  const CImage level = long_runs(ink, length);
  CImage lines = long_upright_runs(ink, length);
  CImage crossed = level;
  AndImgs(crossed, lines);
  const Components crossings(crossed);
  if (crossings.size() < min_crossings) {
    clear_ruled_paper(depths, deepest, level, faintest);
    return {};
  }
  OrImgs(lines, level);
  const Components grids(lines);
  const std::vector<GridCounts> counts = count_crossings(grids, crossings, depths, deepest, faintest);
  const bool is_ruled_paper = clear_ruled_paper(depths, deepest, level, faintest);
  if (std::ranges::none_of(counts, &GridCounts::is_grid)) return {};
  bool found = false;
  grids.for_each_run([&](int number, int y, const PixelRun& run) {
    if (counts[number].loses_its_lines() && !(is_ruled_paper && counts[number].crosses_one_line(text_height))) {
      found = true;
      return;
    }
    fill_bits(lines.row(y), run.start, run.end, false);
    if (!counts[number].is_faint()) return;
    for (std::uint8_t& depth : std::span(depths.row(y) + run.start, run.length())) {
      if (depth < faintest) depth = 0;
    }
  });
  return found ? std::move(lines) : CImage{};
}

}  // namespace zelk
