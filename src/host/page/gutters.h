// Lines that layout has read across the gutter between two columns.
#pragma once

namespace zelk {

class CPage;

// The headlines of two columns may stand closer to each other than two words of their size usually do, and so may the
// last words of two justified columns. Layout then joins them to one line. This parts the text zones of a recognised
// page at each gutter that all their lines leave free and that goes on between the columns above or below. The new
// zones come last.
void part_zones_at_gutters(CPage& page);

}  // namespace zelk
