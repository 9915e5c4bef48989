// Asks the page's lines, zones, text layer and noise map about a supposed line.

#include "engine/layout/rules/shapes/page_line_hints.h"

#include <algorithm>
#include <cstdlib>

#include "engine/layout/axis.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

constexpr double max_box_to_ink_ratio = 1.7;
constexpr int noise_cell_side = 8;

bool is_solid_upright_bar(const POLY_BASE& outline, Resolution dpi) {
  // At 300 dpi the bar is at most 25 wide and at least 75 high; the ink must make up some 59 % of
  // the box.
  return outline.box.width() <= dpi.x / 12 && outline.box.height() >= dpi.y / 4 &&
         outline.box.area() <= max_box_to_ink_ratio * std::abs(outline.area);
}

bool runs_through_bar(const RLINE& line, const I2BOX& bar, Resolution dpi) {
  // A line without height would divide by zero below.
  if (!line.vertical() || line.y1 == line.y2) return false;
  const auto is_within = [&](int x, int slack) { return x >= bar.left - slack && x <= bar.right + slack; };
  // The x of the line level with the middle of the bar. From (100, 0) to (110, 1000), a bar
  // centred at 500 gives 105. The slack here is half that at the upper end, where a slanting line
  // may be further off.
  const int middle_x = (line.x2 - line.x1) * (bar.centre_y() - line.y1) / (line.y2 - line.y1) + line.x1;
  return is_within(line.x1, dpi.x / 15) && is_within(middle_x, dpi.x / 30) && line.y1 <= bar.top + dpi.y / 15 &&
         line.y2 >= bar.bottom - dpi.y / 15;
}

// On both sides, or twice as far on one.
bool reaches_past_bar(const RLINE& line, const I2BOX& bar, int reach) {
  const auto [shorter, longer] = std::minmax({bar.left - line.x1, line.x2 - bar.right});
  // With a reach of 100, overhangs of 0 and 200 pass, but 50 and 150 do not. A negative one means
  // that the line stops short of the bar's edge.
  return shorter >= reach || (shorter >= 0 && longer >= 2 * reach);
}

bool is_capped_at_both_ends(const I2BOX& bar, const CPage& page, Resolution dpi) {
  bool top_cap = false;
  bool bottom_cap = false;
  for (const RLINE& line : page.lines()) {
    if (!line.horizontal() || line.x1 == line.x2 || !reaches_past_bar(line, bar, dpi.x / 3)) continue;
    // Height of the line where it passes the bar, moved down by half its thickness.
    const int edge = (line.y2 - line.y1) * (bar.centre_x() - line.x1) / (line.x2 - line.x1) + line.y1 + line.width / 2;
    // A bar is at least a quarter inch high and the margin a twelfth, so one line cannot cap both
    // ends.
    if (std::abs(edge - bar.top) < dpi.y / 12) {
      top_cap = true;
    } else if (std::abs(edge - bar.bottom) < dpi.y / 12) {
      bottom_cap = true;
    }
  }
  return top_cap && bottom_cap;
}

}  // namespace

bool is_table_column_bar(const POLY_BASE& outline, const CPage* page, Resolution dpi) {
  if (!(sts_DecompTableFlags & find_column_bars) || !page || !is_solid_upright_bar(outline, dpi)) return false;
  const auto runs_through = [&](const RLINE& line) { return runs_through_bar(line, outline.box, dpi); };
  // The page's lines are gone through only once the flag and the shape of the outline have passed.
  return std::ranges::any_of(page->lines(), runs_through) && is_capped_at_both_ends(outline.box, *page, dpi);
}

bool inside_type1_ocr_zone(const POLY_BASE& outline, const CPage* page) {
  return page && std::ranges::any_of(page->ocr_zones(), [&](const CZone& zone) {
           return zone.type == ZONETYPE::table && zone.bounds().contains(to_rect(outline.box));
         });
}

bool has_pdf_letter_above(const I2BOX& bar, const CPage* page) {
  if (!page || !page->isTextualPdf()) return false;
  return std::ranges::any_of(page->GetPdfLetters()->GetText(), [&](const LETTER& letter) {
    const int gap = bar.top - letter.bottom();
    // The letter must lie strictly within the bar's width and nearer than its own height; one that
    // touches the bar does not count.
    return bar.left < letter.left && letter.right() < bar.right && gap > 0 && gap < letter.height;
  });
}

bool page_line_clear_of_noise(const RLINE& line, const CPage& page) {
  const CImage* noise = page.GetNoiseMap();
  if (!noise) return true;
  const tagRECT ends = along_line(tagRECT{line.x1, line.y1, line.x2, line.y2}, line.vertical());
  // A slanting line is followed along its middle: a vertical one from x 80 to 84 is looked up in
  // column 164 / 16 = 10.
  const int across = (ends.top + ends.bottom) / (2 * noise_cell_side);
  const int last = std::max(ends.left, ends.right) / noise_cell_side;
  // The cell of the far end is left out: from 16 to 50, cells 2 to 5 are read. A line that begins
  // and ends in one cell therefore counts as clear.
  for (int along = std::min(ends.left, ends.right) / noise_cell_side; along < last; ++along) {
    if ((line.vertical() ? noise->GetPixel(across, along) : noise->GetPixel(along, across)) > 0) return false;
  }
  return true;
}

}  // namespace zelk
