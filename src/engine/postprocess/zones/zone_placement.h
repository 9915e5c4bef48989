// How a rectangle lies among the zones of a page, and against another rectangle.
#pragma once

#include "host/page/page.h"

namespace zelk {

enum class ZoneFit {
  cuts_zone = -1,   // a zone lies partly inside the rectangle and partly outside
  no_table = 0,     // whole zones only, or none
  tight_table = 1,  // one table, within a twentieth of an inch on every side
  loose_table = 2,  // one table, within a third of an inch
};

struct ZoneLookup {
  ZoneFit fit = ZoneFit::no_table;
  int table_zone = -1;  // of a tight or loose table
};

// How `rect` sits among the page's zones. With `grow` it may widen by a thirtieth of an inch to take in the zones that
// it cuts; it is left alone when that is not enough.
ZoneLookup find_ocr_zone_for_rect(tagRECT& rect, bool grow, const CPage& page);

// Whether `inner` comes within 1 / `divisor` inch of every side of `outer`.
bool nearly_fills(const tagRECT& inner, const tagRECT& outer, Resolution dpi, int divisor);
// They share some area, but neither lies within the other.
bool rects_overlap_partly(const tagRECT& a, const tagRECT& b);
// Whether `inner` lies in `outer` and covers most of it.
bool rect_nearly_equal(const tagRECT& inner, const tagRECT& outer);
bool rect_covered_by_zone(const CZone& zone, const tagRECT& rect);
// What the borders of a frame or a cell leave of it, a pixel clear of their middles.
tagRECT inside_borders(const CELL_INFO& cell);

// Form zones belong to neither class.
enum class ZoneClass { text, tables_and_graphics };
bool is_of_class(const CZone& zone, ZoneClass zone_class);
// The zone rectangles that lie partly inside `box` and partly outside.
int count_crossing_zone_rects(const tagRECT& box, const CPage& page, ZoneClass zone_class);

// Looks for a zone with text that covers `box`, starting at `index` and leaving it on the zone found. True when there
// is one and it has its region.
bool next_text_zone_containing(const tagRECT& box, const CPage& page, int& index);

}  // namespace zelk
