// Judges the bilevel parse of a PDF page by where the file says its graphics and its text are.
#include "engine/face/locate/locate_debug.h"
#include "engine/face/locate/locate_entry.h"

namespace zelk {
namespace {

// Zones nearer to each other than twice this, in thirtieths of an inch, count as one area.
constexpr int merge_reach = 7;
// The least share that text zones must have in what all zones cover of the PDF's graphics, or of its text.
constexpr int text_percent_on_graphics = 52;
constexpr int text_percent_on_text = 80;

tagRECT with_reach(const tagRECT& rect, int dx, int dy) {
  return {rect.left > dx ? rect.left - dx : rect.left, rect.top > dy ? rect.top - dy : rect.top, rect.right + dx,
          rect.bottom + dy};
}

void merge_near_rects(std::vector<tagRECT>& rects, Resolution dpi) {
  const int dx = dpi.x * merge_reach / 30;
  const int dy = dpi.y * merge_reach / 30;
  for (std::size_t before = 0; before != rects.size();) {
    before = rects.size();
    for (std::size_t i = 0; i < rects.size(); ++i) {
      for (auto other = rects.begin() + i + 1; other != rects.end();) {
        if (with_reach(rects[i], dx, dy).overlaps(with_reach(*other, dx, dy))) {
          rects[i] |= *other;
          other = rects.erase(other);
        } else {
          ++other;
        }
      }
    }
  }
}

bool holds_text(ZONETYPE type) {
  return type != ZONETYPE::graphic && type != ZONETYPE::automatic && type != ZONETYPE::ignore;
}

std::int64_t overlap_area(std::span<const tagRECT> first, std::span<const tagRECT> second) {
  std::int64_t area = 0;
  for (const tagRECT& a : first) {
    for (const tagRECT& b : second) area += (a & b).area();
  }
  return area;
}

}  // namespace

bool pdf_auto_parse_ok(const CPage& page) {
  if (page.pdf().graphics.empty()) return true;

  std::vector<tagRECT> all_zones;
  std::vector<tagRECT> text_zones;
  for (const CZone& zone : page.ocr_zones()) {
    all_zones.push_back(zone.bounds());
    if (holds_text(zone.type)) text_zones.push_back(zone.bounds());
  }
  merge_near_rects(all_zones, GetImgDPI(page, IMAGEINDEX::bilevel));
  merge_near_rects(text_zones, GetImgDPI(page, IMAGEINDEX::bilevel));
  save_pdf_parse_check(page, all_zones);

  const auto mostly_text_on = [&](std::vector<tagRECT> areas, int percent) {
    for (tagRECT& area : areas) area = page.TransOr2Ocr(area);
    const std::int64_t covered = overlap_area(all_zones, areas);
    return covered > 0 && 100 * overlap_area(text_zones, areas) > percent * covered;
  };
  return mostly_text_on(page.pdf().graphics, text_percent_on_graphics) ||
         mostly_text_on(page.pdf().text_areas, text_percent_on_text);
}

}  // namespace zelk
