// The host's line search knows nothing of the layout, and takes any long stroke for a rule.

#include "engine/postprocess/zones/lines_inside_text.h"

#include <algorithm>
#include <cmath>

#include "engine/geometry/region/rule_line_walk.h"
#include "engine/layout/records/line_record.h"
#include "engine/layout/records/region_relations.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// At 300 dpi a letter counts as large above 60 pixels.
constexpr int large_letters_per_inch = 5;
// Pixels taken off each end, so that a bar reaching slightly out of its zone still counts.
constexpr int barcode_overshoot = 4;

// From end to end, at the row or column where it starts.
tagRECT axis_of(const RLINE& line) {
  // Without thickness, so a stroke along the edge of a box can still lie within it.
  return line.horizontal() ? tagRECT{line.x1, line.y1, line.x2, line.y1} : tagRECT{line.x1, line.y1, line.x1, line.y2};
}

// With its thickness and slope, less `trim` at either end.
tagRECT ink_of(const RLINE& line, int trim) {
  // A horizontal line from 100 to 200 at y 50, 6 thick and trimmed by 4, gives 104 to 196 by 47 to
  // 53.
  const tagRECT ends{std::min(line.x1, line.x2), std::min(line.y1, line.y2), std::max(line.x1, line.x2),
                     std::max(line.y1, line.y2)};
  return line.horizontal() ? ends.grown(-trim, line.width / 2) : ends.grown(line.width / 2, -trim);
}

// The longer side decides, so a clump 80 wide and 10 high is large at a size of 60.
std::vector<tagRECT> large_letters(const POLY_BASE_ILIST& text_regions, int size) {
  std::vector<tagRECT> boxes;
  for (const POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    for (const BK_LINE& line : bk_lines(region.textlines)) {
      for (const CLUMP& clump : line.clumps) {
        if (std::max(clump.box.width(), clump.box.height()) > size) boxes.push_back(to_rect(clump.box));
      }
    }
  }
  return boxes;
}

// One letter must hold the whole axis; a line across several letters stays.
bool lies_in_letter(const RLINE& line, std::span<const tagRECT> letters) {
  return std::ranges::any_of(letters, [&](const tagRECT& letter) { return letter.contains(axis_of(line)); });
}

bool lies_in_graphic(const RLINE& line, const POLY_BASE_ILIST& graphics) {
  return any_region(graphics, [&](const POLY_REGN& region) {
    // The box is a quick first test; the region's outline must then hold the full thickness.
    return to_rect(region.box).contains(axis_of(line)) && region.contains(to_box(ink_of(line, 0)));
  });
}

bool lies_in_barcode(const RLINE& line, const CPage& page) {
  const tagRECT ink = ink_of(line, barcode_overshoot);
  return std::ranges::any_of(page.ocr_zones(), [&](const CZone& zone) {
    // The bounds may cover more than the zone's rectangles, so RectInZone has the last word.
    return zone.type == ZONETYPE::text && zone.is_barcode() && zone.bounds().contains(ink) && zone.RectInZone(ink);
  });
}

}  // namespace

void mark_lines_touching_text(PIXELS& image, POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions) {
  CPage* page = image.get_cpage();
  // An image without a page, or a page without lines, is left as it is.
  if (!page || page->LineCount() == 0) return;
  const std::vector<tagRECT> letters = large_letters(text_regions, image.x_resolution() / large_letters_per_inch);
  POLY_BASE_ILIST graphics;
  for (POLY_REGN& region : only<POLY_REGN>(other_regions)) {
    if (is_graphic(region)) graphics.push_back(&region);
  }
  // Backwards, since a deletion shifts the lines behind it, and those have been dealt with by
  // then.
  for (int i = page->LineCount() - 1; i >= 0; --i) {
    const RLINE& line = page->Line(i);
    // A line that already has a role is kept wherever it lies.
    if (line.has_role()) continue;
    if (lies_in_letter(line, letters) || lies_in_graphic(line, graphics) || lies_in_barcode(line, *page)) {
      page->DeleteLine(i);
    }
  }
}

std::vector<tagRECT> create_hor_line_rects(const POLY_BASE_LIST& tree) {
  std::vector<tagRECT> rects;
  for_each_rule_line(tree, [&](const RULE_LINE& line) {
    const F4COORD run = line.end - line.start;
    // Absolute values make the direction of the line irrelevant: a run of (-100, 5) is horizontal.
    // At exactly 45 degrees, or with no length, it is not.
    if (std::abs(run.x) > std::abs(run.y)) rects.push_back(to_rect(line.box));
  });
  return rects;
}

}  // namespace zelk
