// How much darker or lighter the print is across the page, so that uneven inking does not pass for another weight of
// type. A drift is the area to add to a letter for each pixel of its perimeter.
#pragma once

#include <vector>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class DRIFT_GRID {
 public:
  struct Cell {
    float drift = 0;
    int words = 0;

    void add(float word_drift) {
      drift = (word_drift + drift * static_cast<float>(words)) / static_cast<float>(words + 1);
      ++words;
    }
  };

  explicit DRIFT_GRID(const POLY_BASE_ILIST& regions);

  // A cell with few words of its own first borrows from those around it.
  Cell& cell_at(I2COORD point);

 private:
  int columns_ = 1;
  int rows_ = 1;
  std::vector<Cell> cells_;
};

}  // namespace zelk
