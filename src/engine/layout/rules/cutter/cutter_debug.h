// Debug pictures and dumps of the line cutter. Each does nothing unless its switch is on.
#pragma once

#include <string_view>

#include "engine/layout/rules/cutter/crossing_line.h"

namespace zelk {

void log_new_segment(const LINE_SEGMENT& segment);
void dump_crossing_lines(const CROSSING_LINE_LIST& lines);
void show_split(const CROSSING_LINE& front, const CROSSING_LINE& rear);
void show_crossing_lines(const PIXELS& page, const POLY_STEP& outline, const CrossingLines& lines);
void show_rejected_lines(const PIXELS& page, const CrossingLines& lines);

// These two show only lines in the display range.
void show_line_segments(std::string_view title, const CROSSING_LINE& line, const LINE_SEGMENT_LIST& segments);
void show_line_pieces(std::string_view title, const CROSSING_LINE& line);

// A pair on a page that has been given so many quarter turns.
void show_touching_characters(int turns, const CROSSING_LINE& first, const CROSSING_LINE& second);

}  // namespace zelk
