// A blank page of 8 x 10 inches at 300 dpi, on which a test places zones, letters, lines and frames by hand.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "host/page/page.h"

namespace zelk::test {

class ZonedPage : public CPage {
 public:
  ZonedPage();

  void add_zone(ZONETYPE type, const tagRECT& rect) { InsertOCRZone(-1, CZone(type, rect)); }
  // A text zone with one line at its top left corner. Each character is 20 wide and 30 high, and has 5 after it.
  void add_text(const tagRECT& rect, std::u16string_view text, int error = 0);
  void add_line(int x1, int y1, int x2, int y2, int width = 2);
  void add_frame(const tagRECT& rect, int border_width = 2);

  // A line end is a line feed.
  std::u16string text_of(int zone) const;
  std::vector<tagRECT> zone_bounds() const;
  // Each as the rectangle between its ends.
  std::vector<tagRECT> line_ends() const;
};

}  // namespace zelk::test
