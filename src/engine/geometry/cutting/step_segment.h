// A segment is a stretch of an outline between two points on a cut. It is held as two records, one for each end, so
// that the ends of all segments can be put in order along the cut.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

// A place where an outline meets a cut.
struct CutPoint {
  int index = 0;  // Of the outline's step that leaves the point.
  I2COORD point;
  float fraction = 0;  // The position along the cut, in any unit.
};

class POLY_STEP_SEGMENT : public DLIST_PTR {
 public:
  // A start record: the outline's steps from `from` up to `end_index`, wrapping, and copies of the chop points between.
  POLY_STEP_SEGMENT(const POLY_STEP& outline, const CutPoint& from, int end_index);
  // The end record that goes with a start record.
  POLY_STEP_SEGMENT(POLY_STEP_SEGMENT& start_record, const CutPoint& to);

  // Of a start record: bridges the gap from its end back to its start. Null when fewer than four steps remain.
  // The outline takes the chop points; the record is spent.
  std::unique_ptr<POLY_STEP> close();
  // Of a start record: appends a bridge and the second segment, whose start record is spent. The caller relinks the
  // partners. False, though joined, when an outline is given and its ink does not fill the gap.
  bool join_segments(const POLY_BASE* ink, POLY_STEP_SEGMENT& second);
  void remap();

  const bool is_start;
  I2COORD point;
  float fraction;
  POLY_STEP_SEGMENT* partner = nullptr;  // The other end.
  std::vector<std::uint8_t> steps;       // Of a start record, one chain code each.
  CHOP_PT_LIST chop_points;              // Of a start record, with indexes into `steps`.
};

// In ascending order of fraction.
using POLY_STEP_SEGMENT_LIST = DLIST<POLY_STEP_SEGMENT>;

// Among equal fractions, a record that is the far end of its segment goes first and any other last.
void insert_segment_by_fraction(std::unique_ptr<POLY_STEP_SEGMENT> record, POLY_STEP_SEGMENT_LIST& list);

// Files the two records of the segment between two points; the end record goes to `end_list` if there is one.
// Equal indexes make no segment.
void copy_segment(const CutPoint& from, const CutPoint& to, const POLY_STEP& outline, POLY_STEP_SEGMENT_LIST& list,
                  POLY_STEP_SEGMENT_LIST* end_list = nullptr);

// The chain codes of a straight line. It covers the same points in either direction.
std::vector<std::uint8_t> trace_digital_line(I2COORD vector);

}  // namespace zelk
