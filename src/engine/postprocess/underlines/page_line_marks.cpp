// Tells the page which of its lines belong to the text.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/postprocess/underlines/steps.h"
#include "host/base/arithmetic.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr int search_window = 50;
// Exclusive: a stroke 9 away from the line is accepted, one 10 away is not.
constexpr int distance_limit = 10;

// A horizontal page line, or one half of a double one.
struct PageStroke : LineSegment {
  // Points into the page's own list, so the strokes must not outlive it. Both halves of a double
  // line share the pointer, and a match with either marks the same line.
  RLINE* line = nullptr;
};

// Twice the height of the middle, which keeps the key a whole number: ends at 100 and 103 give 203
// rather than 101.5.
int y_sum(const LineSegment& segment) { return segment.y1 + segment.y2; }

std::vector<PageStroke> build_page_line_index(CPage& page) {
  std::vector<PageStroke> strokes;
  for (RLINE& line : page.lines()) {
    if (!line.horizontal()) continue;
    const int shift = line.style == LineStyle::doubled ? line.width / 2 : 0;
    strokes.push_back({{line.x1, line.y1 - shift, line.x2, line.y2 - shift}, &line});
    if (shift != 0) strokes.push_back({{line.x1, line.y1 + shift, line.x2, line.y2 + shift}, &line});
  }
  // The binary search in find_nearest_page_line needs y_sum as the leading key; the x sum only
  // orders strokes of equal height.
  std::ranges::stable_sort(strokes, {},
                           [](const PageStroke& stroke) { return std::pair(y_sum(stroke), stroke.x1 + stroke.x2); });
  return strokes;
}

RLINE* find_nearest_page_line(const std::vector<PageStroke>& strokes, const LineSegment& query) {
  const PageStroke* best = nullptr;
  int best_distance = distance_limit;
  for (auto stroke = std::ranges::lower_bound(strokes, 2 * (y_sum(query) / 2 - search_window), {}, y_sum);
       stroke != strokes.end() && y_sum(*stroke) <= y_sum(query) + search_window; ++stroke) {
    const int left = std::max(stroke->x1, query.x1);
    const int right = std::min(stroke->x2, query.x2);
    if (left > right) continue;
    const int middle = (left + right) / 2;
    const auto below_query = [&](const LineSegment& segment) {
      return round_to_int(segment.y_at(middle)) - round_to_int(query.y_at(middle));
    };
    if (best && below_query(*stroke) > search_window) break;
    const int distance = std::abs(below_query(*stroke));
    // The old candidate is measured again at the middle of the new overlap, so that sloping
    // strokes are compared at the same x.
    if (!best || distance < std::abs(below_query(*best))) {
      best = &*stroke;
      best_distance = distance;
    }
  }
  // With no candidate, best_distance still equals the limit, so a null best is not read.
  return best_distance < distance_limit ? best->line : nullptr;
}

}  // namespace

void mark_underline_page_lines(CPage& page, std::span<const HLINE_REC> lines) {
  const std::vector<PageStroke> strokes = build_page_line_index(page);
  for (const HLINE_REC& line : lines) {
    // Strikes pass as well, so the page line of a strike-through also gets the underline kind.
    if (!line.uses.has_any({LineUse::underline, LineUse::strike}) || line.is_single(DashKind::dotted)) continue;
    if (RLINE* page_line = find_nearest_page_line(strokes, line)) page_line->kind = LineKind::underline;
  }
}

}  // namespace zelk
