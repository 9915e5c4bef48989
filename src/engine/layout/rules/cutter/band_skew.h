// The local skew of the lines of one outline, in bands of 32 rows and of 32 columns.
#pragma once

#include <array>
#include <vector>

#include "engine/layout/rules/cutter/crossing_line.h"

namespace zelk {

class BandSkew {
 public:
  struct Band {
    float weighted_slope = 0;
    float weight = 0;
  };

  void resize(int page_width, int page_height);
  // Measures the bands that the box covers, turns every segment to the slope of its band and gives it its offset.
  void fill_band_tables(SegmentLists& segments, const I2BOX& box);

  float offset_of(int direction, F4COORD point) const;
  void update_line_offsets(int direction, CROSSING_LINE_LIST& lines) const;

 private:
  float slope_at(int direction, F4COORD point) const;
  void align_segments_to_bands(int direction, LINE_SEGMENT_LIST& segments) const;

  std::array<std::vector<Band>, 2> tables_;  // Rows hold dy / dx, columns dx / dy.
};

// The steps of a segment that lie in unbroken runs on one row or column.
struct FlatSteps {
  static constexpr int min_run = 6;
  static constexpr int min_long_run = 31;

  FlatSteps& operator+=(FlatSteps other) {
    in_runs += other.in_runs;
    in_long_runs += other.in_long_runs;
    return *this;
  }

  int in_runs = 0;
  int in_long_runs = 0;
};

FlatSteps count_flat_steps(const LINE_SEGMENT& segment, int direction, int level);

}  // namespace zelk
