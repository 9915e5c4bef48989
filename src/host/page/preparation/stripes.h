// Finds areas of parallel stripes.
#pragma once

#include <algorithm>
#include <vector>

#include "host/image/image.h"

namespace zelk {

// An area where nearly all shades change along (dx, dy). The stripes run along (-dy, dx).
struct Stripes {
  struct Reach {
    double from = 1e9;
    double to = -1e9;
    double length() const { return to - from; }
    void take_in(double place, double margin) {
      from = std::min(from, place - margin);
      to = std::max(to, place + margin);
    }
  };

  Stripes scaled(int factor) const;

  double dx = 1;
  double dy = 0;
  Reach across;
  Reach along;
  double middle = 0;        // along them, halfway from end to end
  double length = 0;        // of a stripe, on average
  double doubtful_end = 0;  // how much further the stripes may run at either end
};

// Narrow stripes of any direction, even so blurred that they run together. `grey` has 8 bits. Lines of text seen from
// afar are stripes, too.
std::vector<Stripes> find_stripes(const CImage& grey);

}  // namespace zelk
