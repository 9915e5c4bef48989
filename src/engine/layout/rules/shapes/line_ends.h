// Where the horizontal lines that a search has met begin and end.
#pragma once

#include <vector>

#include "engine/layout/rules/cutter/crossing_line.h"
#include "host/base/band_index.h"

namespace zelk {

// Every thin outline asks for a line that it ends on. On a page of boxes thousands of outlines ask about thousands of
// lines, so their ends are kept by the rows that they lie in.
class LineEnds {
 public:
  // The search only ever adds to the list, and leaves alone what it has added.
  explicit LineEnds(const CROSSING_LINE_LIST& lines) : lines_(lines) {}

  // The first long straight line that has a segment end nearer to the point than `tolerance`, or the partner if only
  // that has. `upright` seeks a vertical line instead. Null when there is none.
  const CROSSING_LINE* line_ending_near(I2COORD point, int tolerance, bool upright);

 private:
  struct End {
    I2COORD point;
    const CROSSING_LINE* line;
    bool upright;
  };

  void take_in_added_lines();
  void take_in_ends(const CROSSING_LINE& line, bool upright);

  const CROSSING_LINE_LIST& lines_;
  const CROSSING_LINE* last_ = nullptr;
  std::vector<End> ends_;
  BandIndex rows_;
};

}  // namespace zelk
