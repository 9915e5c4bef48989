/*
 * Adds a page's original lines and frames to those already found, leaving out the ones that are
 * there already. Lines match when they have the same direction, lie close together and overlap;
 * frames match when all four sides are close. A frame must also pass a test against the recognised
 * zones.
 */
#include "engine/postprocess/page/original_lines.h"

#include <algorithm>

#include "engine/postprocess/zones/zone_placement.h"

namespace zelk {
namespace {

constexpr int line_tolerance = 5;
constexpr int frame_tolerances_per_inch = 30;

bool duplicates(const RLINE& original, const RLINE& line) {
  if (original.horizontal() != line.horizontal() || original.vertical() != line.vertical()) return false;
  if (original.horizontal()) {
    return std::abs(original.y1 - line.y1) < line_tolerance && original.x1 < line.x2 && line.x1 < original.x2;
  }
  return std::abs(original.x1 - line.x1) < line_tolerance && original.y1 < line.y2 && line.y1 < original.y2;
}

bool frame_duplicated(const CPage& page, const tagRECT& rect) {
  // At 300 dpi this is 10 pixels, and the worst of the four sides must stay below it.
  const int tolerance = GetImgDPI(page, IMAGEINDEX::bilevel).x / frame_tolerances_per_inch;
  return std::ranges::any_of(page.frames(), [&](const CELL_INFO& frame) {
    return std::max({std::abs(frame.rect.left - rect.left), std::abs(frame.rect.top - rect.top),
                     std::abs(frame.rect.right - rect.right), std::abs(frame.rect.bottom - rect.bottom)}) < tolerance;
  });
}

}  // namespace

void merge_original_rulelines(CPage& page, PageDescriptor descriptor) {
  if (page.UserZoneCount() == 0 && !descriptor.user_zones_only()) return;
  // Fixed before the loop, so that originals are compared with the lines found earlier and not
  // with each other.
  const std::size_t found_count = page.lines().size();
  for (RLINE original : page.original_lines()) {
    const auto is_duplicate = [&](const RLINE& line) { return duplicates(original, line); };
    if (std::ranges::any_of(page.lines().first(found_count), is_duplicate)) continue;
    original.kind = LineKind::plain;
    page.InsertLine(-1, original);
  }
}

void MergeOriginalFrames(CPage& page) {
  if (page.UserZoneCount() == 0) return;
  for (const CELL_INFO& frame : page.original_frames()) {
    tagRECT rect = frame.rect;
    const ZoneFit fit = find_ocr_zone_for_rect(rect, false, page).fit;
    if (fit == ZoneFit::no_table && !frame_duplicated(page, frame.rect)) page.InsertFrame(-1, frame);
  }
}

}  // namespace zelk
