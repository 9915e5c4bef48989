// What the column cuts work on. Everything here is in map cells.
//
// A cut is a RULE_LINE down the middle of a blank band. Horizontal and vertical cuts share their code, which is written
// for horizontal ones: for a vertical cut, maps and boxes are seen mirrored about the diagonal. So a "row" runs
// the way the cut does, and a "position" counts the cells along it.
#pragma once

#include <cstdint>

#include "engine/geometry/region/rule_line.h"
#include "engine/layout/axis.h"
#include "engine/run/parse_flags.h"

namespace zelk {

// Cells from `start` up to but not including `end`.
struct CellSpan {
  int start = 0;
  int end = 0;

  int length() const { return end - start; }
};

struct CutField {
  int stride = 0;
  const std::int8_t* text = nullptr;     // Positive on the text cells of the region that is being cut.
  const std::uint8_t* values = nullptr;  // The size of the text in each cell, in units of 4 pixels; may be null.
  int fixed_gap = 0;                     // Half the width of a column gap in pixels; 0 lets it follow the text size.
  ParseFlags flags;
};

// A field in the frame of one axis. Callers stay within the region's box.
class CutView {
 public:
  CutView(const CutField& field, RunAxis axis)
      : field_(field),
        axis_(axis),
        along_step_(axis == RunAxis::row ? 1 : field.stride),
        across_step_(axis == RunAxis::row ? field.stride : 1) {}

  const CutField& field() const { return field_; }
  RunAxis axis() const { return axis_; }
  bool is_vertical() const { return axis_ == RunAxis::column; }

  bool is_text(int position, int row) const { return field_.text[index(position, row)] > 0; }
  // 0 unless the cell is text of a known size.
  int text_value(int position, int row) const {
    return field_.values && is_text(position, row) ? field_.values[index(position, row)] : 0;
  }
  int count_text(CellSpan extent, CellSpan band) const {
    int count = 0;
    for (int row = band.start; row < band.end; ++row) {
      for (int position = extent.start; position < extent.end; ++position) count += is_text(position, row);
    }
    return count;
  }

  // Calls visit(value) for each text cell of a known size.
  template <class Visit>
  void for_each_text_value(CellSpan extent, CellSpan band, Visit visit) const {
    for (int row = band.start; row < band.end; ++row) {
      for (int position = extent.start; position < extent.end; ++position) {
        if (const int value = text_value(position, row)) visit(value);
      }
    }
  }

 private:
  int index(int position, int row) const { return position * along_step_ + row * across_step_; }

  CutField field_;
  RunAxis axis_;
  int along_step_;
  int across_step_;
};

inline RunAxis axis_of(const RULE_LINE& cut) { return cut.is_vertical() ? RunAxis::column : RunAxis::row; }

inline float cut_start(const RULE_LINE& cut) { return along(axis_of(cut), cut.start).x; }
inline float cut_end(const RULE_LINE& cut) { return along(axis_of(cut), cut.end).x; }
inline float cut_centre(const RULE_LINE& cut) { return along(axis_of(cut), cut.start).y; }
inline float band_start(const RULE_LINE& cut) { return cut_centre(cut) - cut.width / 2; }
inline float band_end(const RULE_LINE& cut) { return cut_centre(cut) + cut.width / 2; }

// The whole cells that a cut covers, along and across.
inline CellSpan cut_extent(const RULE_LINE& cut) {
  return {static_cast<int>(cut_start(cut)), static_cast<int>(cut_end(cut))};
}
inline CellSpan cut_band(const RULE_LINE& cut) {
  return {static_cast<int>(band_start(cut) + 0.5f), static_cast<int>(band_end(cut) + 0.5f)};
}

// Leaves the length as it is.
inline void place_cut_ends(RULE_LINE& cut, float start, float end) {
  const float centre = cut_centre(cut);
  cut.start = along(axis_of(cut), F4COORD(start, centre));
  cut.end = along(axis_of(cut), F4COORD(end, centre));
}

inline void set_cut_extent(RULE_LINE& cut, float start, float end) {
  place_cut_ends(cut, start, end);
  cut.length = end - start;
}

}  // namespace zelk
