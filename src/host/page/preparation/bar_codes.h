// Finds areas of parallel stripes, and wipes bar codes off a page.
#pragma once

#include <vector>

#include "host/image/image.h"

namespace zelk {

// Many bars side by side, all running the same way, which may be any.
struct StripedArea {
  std::vector<tagRECT> cells;  // what the stripes cover, as small squares that lie wholly on them or on their rim
  tagRECT box;
  int bars = 0;
  double bar_length = 0;
  double pitch = 0;       // from one bar to the next, on average
  double widest = 0;      // bar or gap
  double dark_share = 0;  // of the area
  double steadiness = 0;  // how alike lines across the bars are
  double fill = 0;
  double variety = 0;     // the standard deviation of the widths of bars and gaps, as a share of their mean
};

// `grey` has 8 bits. Text is no such area, however many stems stand side by side.
std::vector<StripedArea> find_striped_areas(const CImage& grey);

// The bars would pass for tall letters, set the size of the text and be read as "III". The figures printed below them
// stay. `page` is bilevel or grey, with light codes on a dark ground left alone. Returns whether there were any.
bool wipe_bar_codes(CImage& page);

}  // namespace zelk
