// Debug pictures of cut segments. Starts are red, ends green, the steps between them blue.
#pragma once

#include <span>
#include <string_view>

#include "engine/geometry/cutting/step_segment.h"

namespace zelk {

// The page under the pictures, while the line cutter works on it; null for none. Not owned.
void set_cutting_debug_page(const PIXELS* page);

// Each of these draws only while its switch is on.
void debug_invalid_outline(const POLY_STEP& outline);
void debug_closed_outline(const POLY_STEP& outline);
void debug_joined_segment(const POLY_STEP_SEGMENT& start);
void debug_gap(const POLY_STEP_SEGMENT& first, const POLY_STEP_SEGMENT& second);

// The segments along one cut line.
struct SegmentGroup {
  F4COORD cut_start;
  F4COORD cut_end;
  const POLY_STEP_SEGMENT_LIST* segments;
};

void show_step_segments(std::string_view title, const POLY_STEP_SEGMENT_LIST& segments);
void show_segments_labelled(std::string_view title, const POLY_STEP_SEGMENT_LIST& segments);
void show_paired_segments(std::string_view title, const POLY_STEP_SEGMENT_LIST& first,
                          const POLY_STEP_SEGMENT_LIST& second);
void show_segment_groups(std::string_view title, std::span<const SegmentGroup> groups);

}  // namespace zelk
