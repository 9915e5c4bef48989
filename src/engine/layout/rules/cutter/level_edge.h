// A horizontal edge of a stroke, with its segments from left to right whichever way it runs, and the edits that free
// the characters on it. Every end that moves is fitted anew.
#pragma once

#include <optional>
#include <vector>

#include "engine/layout/rules/cutter/crossing_line.h"

namespace zelk {

enum class SegmentEnd { head, tail };

void move_segment_end(LINE_SEGMENT& segment, SegmentEnd which, ChainPlace to);

class LevelEdge {
 public:
  // Sorts the segments. `direction` is EAST or WEST.
  LevelEdge(CROSSING_LINE& line, int direction);

  CROSSING_LINE& line() const { return line_; }
  LINE_SEGMENT_LIST& segments() const { return line_.segments; }
  bool runs_east() const { return direction_ == EAST; }

  I2COORD left_end(const LINE_SEGMENT& segment) const { return runs_east() ? segment.start : segment.end; }
  I2COORD right_end(const LINE_SEGMENT& segment) const { return runs_east() ? segment.end : segment.start; }
  std::vector<ChainPlace> places_from_left(const LINE_SEGMENT& segment) const;
  // The steps of the outline between two neighbours; nothing if they lie on different outlines.
  std::optional<int> chain_gap(const LINE_SEGMENT& left, const LINE_SEGMENT& right) const;
  // Of the fitted line.
  float y_at(int x) const { return line_.fit_at(EAST, static_cast<float>(x)).y; }
  // Of the segments' ends. There must be a segment.
  double mean_y() const;

  // Deletes `left`; `right` then spans both.
  void join(LINE_SEGMENT& left, LINE_SEGMENT& right) const;
  // Takes out the stretch between two of the segment's places. Answers the leftmost part that remains, or null.
  LINE_SEGMENT* cut_segment(LINE_SEGMENT& segment, ChainPlace left, ChainPlace right) const;

  // The pixel row on which nearly all of the edge lies, if there is one.
  std::optional<int> single_row() const;
  // Cuts out whatever leaves that row.
  void keep_row_parts(int row) const;

 private:
  std::optional<int> commonest_row() const;

  CROSSING_LINE& line_;
  int direction_;
};

}  // namespace zelk
