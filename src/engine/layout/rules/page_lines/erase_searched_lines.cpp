// Erases the ticks that stand on the page's horizontal lines.

#include "engine/layout/rules/page_lines/erase_searched_lines.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <vector>

#include "host/image/image_ops.h"
#include "host/image/line_search.h"

namespace zelk {
namespace {

constexpr int max_tick_width = 8;
constexpr int foot_slack = 8;
constexpr int clearance = 8;
constexpr unsigned min_neighbour_ink = 6;
constexpr int erase_margin = 2;

int line_bottom(const RLINE& line) { return std::max(line.y1, line.y2); }
int foot_reach(const RLINE& line) { return foot_slack + line.width / 2; }

// Sorted by lower end because line_under skips the lines above the foot and stops at the first
// that starts too far below it.
std::vector<RLINE> horizontal_lines_downwards(const CPage& page) {
  std::vector<RLINE> lines;
  std::ranges::copy_if(page.lines(), std::back_inserter(lines), &RLINE::horizontal);
  std::ranges::stable_sort(lines, {}, line_bottom);
  return lines;
}

// The line must run on for `overhang` pixels on both sides of the tick.
const RLINE* line_under(const RECLINE& tick, std::span<const RLINE> lines, int overhang) {
  const int foot = tick.end.y;
  const auto first =
      std::ranges::find_if(lines, [&](const RLINE& line) { return line_bottom(line) >= foot - foot_reach(line); });
  for (const RLINE& line : std::span(first, lines.end())) {
    // With an overhang of 0 a line of no horizontal extent could pass the first two tests; the
    // third keeps it from the division below.
    if (line.x1 > tick.start.x - overhang || line.x2 < tick.start.x + overhang || line.x1 == line.x2) continue;
    if (foot + foot_reach(line) < std::min(line.y1, line.y2)) break;
    // The line's height at the tick's middle, so slanted lines work too: from (100, 500) to (1100,
    // 520), a tick at x = 600 gives 20 * 500 / 1000 + 500 = 510.
    const int y = (line.y2 - line.y1) * ((tick.start.x + tick.end.x) / 2 - line.x1) / (line.x2 - line.x1) + line.y1;
    if (std::abs(y - foot) < foot_reach(line)) return &line;
  }
  return nullptr;
}

// Ends above the foot so that the line keeps its ink: with the foot at 510 and a width of 4, the
// bottom is 510 - 2 - 2 = 506.
tagRECT tick_area(const RECLINE& tick, const RLINE& line) {
  return {std::min(tick.start.x, tick.end.x) - tick.width, tick.start.y - erase_margin,
          std::max(tick.start.x, tick.end.x) + tick.width, tick.end.y - erase_margin - line.width / 2};
}

// A stem of a letter has the rest of the letter beside it.
bool stands_free(const RECLINE& tick, const RLINE& line, const CImage& image) {
  const int top = tick.start.y - image.resolution().y / 40;
  // Stays clear of the line, whose own ink would otherwise count as a neighbour.
  const int bottom = tick.end.y - 2 * line.width - 1;
  const auto is_blank_from = [&](int left) {
    const tagRECT strip{left, top, left + clearance, bottom};
    return ImageHistogram(image, &strip)[1] < min_neighbour_ink;
  };
  const tagRECT area = tick_area(tick, line);
  // A tick too short for its line's width leaves no strip to examine and is kept.
  return top < bottom && is_blank_from(area.left - 1 - clearance) && is_blank_from(area.right + 1);
}

}  // namespace

void remove_searched_lines_from_image(CPage& page, const CImage& searched, CImage& to_clean) {
  const int min_height = searched.resolution().y / 10;
  const std::vector<RECLINE> ticks =
      ImgSearchLine(searched, nullptr, LineDirection::vertical,
                    {.min_length = min_height, .max_length = 2 * min_height, .max_width = max_tick_width});
  const std::vector<RLINE> lines = horizontal_lines_downwards(page);
  for (const RECLINE& tick : ticks) {
    const RLINE* line = line_under(tick, lines, searched.resolution().x / 10);
    if (!line || !stands_free(tick, *line, searched)) continue;
    // Found in `searched` but cleared in `to_clean`, so both images must share one coordinate
    // system.
    const tagRECT area = tick_area(tick, *line);
    to_clean.ClearRect(&area);
  }
}

}  // namespace zelk
