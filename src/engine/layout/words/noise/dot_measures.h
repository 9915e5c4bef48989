// Measures how big the dots of a region's print are and how thick its strokes, so that specks can be told from them.
// The clumps must have been classified.
#pragma once

#include <array>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/model_fwd.h"

namespace zelk {

// The tiny outlines of the clumps that hold no dot.
struct TinyOutlines {
  static constexpr int max_extent = 4;

  void add(const CLUMP& clump);
  int up_to(int extent) const;  // in width and height

  std::array<int, max_extent> by_extent{};
  int clump_count = 0;  // all that are no spaces
};

// Sets the region's dot_area, stroke_width and its two outline rates.
TinyOutlines measure_dots_and_strokes(POLY_REGN& region);

// The simpler measure: the mean width or height of the dots.
class DotSizes {
 public:
  // Adds the dot of a full stop or an "i", or a dot of a leader. False if the clump has none.
  bool add(const CLUMP& clump);
  double mean() const;  // 0 without any

 private:
  int widths_ = 0;
  int heights_ = 0;
  int count_ = 0;
};

// Sets each region's dot_size, while the clumps are in the lines.
void measure_region_dot_size(POLY_BASE_ILIST& regions);

}  // namespace zelk
