// Finds areas of parallel stripes, and wipes bar codes off a page.
#pragma once

#include <vector>

#include "host/image/image.h"

namespace zelk {

// Many bars side by side, all running the same way, which may be any.
struct StripedArea {
  struct Reach {
    double from = 0;
    double to = 0;
    double length() const { return to - from; }
  };

  bool covers(double x, double y) const;

  tagRECT box;
  int bars = 0;
  double pitch = 0;       // from one bar to the next, on average
  double widest = 0;      // bar or gap
  double dark_share = 0;  // of the area
  double darkest = 0;     // level but for specks
  double lightest = 0;
  double variety = 0;     // the standard deviation of the widths of bars and gaps, as a share of their mean
  double steadiness = 0;  // how like each other lines across the bars are; 1 for the same shades throughout
  double bar_length = 0;

  // The bars run along (-dy, dx). Their ends are known for each of the strips into which the area is cut, since a
  // photographed code is no rectangle.
  double dx = 1;
  double dy = 0;
  Reach across;
  double strips_from = 0;
  double strip_width = 1;
  std::vector<Reach> strips;
};

// `grey` has 8 bits. Text is no such area, however many stems stand side by side.
std::vector<StripedArea> find_striped_areas(const CImage& grey);

// The bars would pass for tall letters, set the size of the text and be read as "III". The figures printed below them
// stay. `page` is bilevel or grey, with light codes on a dark ground left alone. Returns whether there were any.
bool wipe_bar_codes(CImage& page);

}  // namespace zelk
