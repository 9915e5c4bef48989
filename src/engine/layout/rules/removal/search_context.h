// What the steps of the line search share. They call each other recursively, since what is cut out of one outline or
// lay inside it may hold further lines.
#pragma once

#include "engine/layout/rules/cutter/line_chop.h"
#include "engine/layout/rules/line_modes.h"
#include "engine/layout/rules/shapes/line_ends.h"
#include "host/image/pixels.h"

namespace zelk {

class LineWindows;

// These ask for lines alone.
inline constexpr LineModes modes_without_tables{
    LineMode::horizontal_only, LineMode::vertical_only, LineMode::forced,    LineMode::palette,
    LineMode::on_given_lines,  LineMode::black_only,    LineMode::holes_only};

struct LineSearch {
  const PIXELS& image() const { return cutter.image(); }
  const CPage* page() const { return image().get_cpage(); }
  int dpi() const { return image().x_resolution(); }
  Resolution resolution() const { return {image().x_resolution(), image().y_resolution()}; }
  bool in_mode(LineModes any_of) const { return modes.has_any(any_of); }

  // With on_given_lines, a stroke counts only where the caller has a line.
  bool allows_line(F4COORD from, F4COORD to) const;

  LINE_CHOP& cutter;
  LineWindows& windows;
  LineModes modes;
  THR_PARAM limits;
  CrossingLines* crossing_lines = nullptr;  // of the outlines dealt with so far
  LineEnds* line_ends = nullptr;            // of the EAST ones among them
  const RULE_LINE_LIST* given_lines = nullptr;
};

// What one outline is being turned into.
struct RemovalResults {
  RULE_LINE_LIST rules;
  POLY_BASE_LIST line_outlines;  // their members
  POLY_BASE_LIST characters;     // the rest of its ink
  POLY_BASE_LIST inside;         // what lay in the holes that are gone
  POLY_BASE_LIST unchanged;      // pieces that are the outline all over again, and must not be searched
};

// Tries every outline in and below the list that may hold a line.
void analyse_lines(const LineSearch& search, POLY_BASE_LIST& outlines);

}  // namespace zelk
