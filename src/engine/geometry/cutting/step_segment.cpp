// Taking segments out of an outline.

#include "engine/geometry/cutting/step_segment.h"

#include <algorithm>

namespace zelk {

// Copies a stretch of an outline into a start record, pairs it with an end record and files both
// by fraction. copy_segment drives this, and both records must exist before either is filed,
// because sorting reads the partner's fraction.
POLY_STEP_SEGMENT::POLY_STEP_SEGMENT(const POLY_STEP& outline, const CutPoint& from, int end_index)
    : is_start(true), point(from.point), fraction(from.fraction) {
  // Counts forwards with wrapping: of 10 steps, 8 to 3 gives 5, copied as 2 before the wrap and 3
  // after.
  const auto steps_to = [&](int index) { return index - from.index + (index < from.index ? outline.count : 0); };
  const int length = steps_to(end_index);
  const int before_wrap = std::min(length, outline.count - from.index);
  steps.resize(length);
  outline.copy_steps(from.index, before_wrap, steps.data());
  outline.copy_steps(0, length - before_wrap, steps.data() + before_wrap);

  for (const CHOP_PT& chop : outline.chop_pts()) {
    const int index = steps_to(chop.index);
    // Chop points exactly at either end are left out.
    if (0 < index && index < length) chop_points.emplace_back(chop)->index = index;
  }
}

POLY_STEP_SEGMENT::POLY_STEP_SEGMENT(POLY_STEP_SEGMENT& start_record, const CutPoint& to)
    : is_start(false), point(to.point), fraction(to.fraction), partner(&start_record) {
  start_record.partner = this;
}

void POLY_STEP_SEGMENT::remap() {
  for (CHOP_PT& chop : chop_points) chop.remap();
}

void insert_segment_by_fraction(std::unique_ptr<POLY_STEP_SEGMENT> record, POLY_STEP_SEGMENT_LIST& list) {
  const float fraction = record->fraction;
  // With segments 2 to 5 and 5 to 7, the 5 ending the first goes before the 5 starting the second.
  const bool before_equals = fraction > record->partner->fraction;
  auto place = list.begin();
  while (place && (place->fraction < fraction || (place->fraction == fraction && !before_equals))) ++place;
  place.insert_before(std::move(record));
}

void copy_segment(const CutPoint& from, const CutPoint& to, const POLY_STEP& outline, POLY_STEP_SEGMENT_LIST& list,
                  POLY_STEP_SEGMENT_LIST* end_list) {
  // A start index equal to the step count is the same place as 0, so that stretch is empty too.
  if (from.index == to.index || from.index == to.index + outline.count) return;
  auto start = std::make_unique<POLY_STEP_SEGMENT>(outline, from, to.index);
  auto end = std::make_unique<POLY_STEP_SEGMENT>(*start, to);
  insert_segment_by_fraction(std::move(start), list);
  insert_segment_by_fraction(std::move(end), end_list ? *end_list : list);
}

}  // namespace zelk
