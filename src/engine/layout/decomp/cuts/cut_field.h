// What the column cuts work on. Everything here is in map cells.
//
// A cut is a RULE_LINE down the middle of a blank band. Horizontal and vertical cuts share their code, which is written
// for horizontal ones: for a vertical cut, maps and boxes are seen mirrored about the diagonal. So "along" is the
// direction in which a cut runs, a "row" runs that way too, and "across" counts the rows.
#pragma once

#include <cstdint>

#include "engine/geometry/region/rule_line.h"
#include "engine/run/parse_flags.h"

namespace zelk {

enum class CutAxis { horizontal, vertical };

constexpr CutAxis crossing_axis(CutAxis axis) {
  return axis == CutAxis::horizontal ? CutAxis::vertical : CutAxis::horizontal;
}

// From the map's frame to that of the axis, or back.
template <class Shape>
constexpr Shape in_frame(CutAxis axis, const Shape& shape) {
  return axis == CutAxis::horizontal ? shape : shape.transposed();
}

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
  CutView(const CutField& field, CutAxis axis)
      : field_(field),
        axis_(axis),
        along_step_(axis == CutAxis::horizontal ? 1 : field.stride),
        across_step_(axis == CutAxis::horizontal ? field.stride : 1) {}

  const CutField& field() const { return field_; }
  CutAxis axis() const { return axis_; }
  bool is_vertical() const { return axis_ == CutAxis::vertical; }

  bool is_text(int along, int across) const { return field_.text[index(along, across)] > 0; }
  // 0 unless the cell is text of a known size.
  int text_value(int along, int across) const {
    return field_.values && is_text(along, across) ? field_.values[index(along, across)] : 0;
  }
  int count_text(CellSpan extent, CellSpan band) const {
    int count = 0;
    for (int across = band.start; across < band.end; ++across) {
      for (int along = extent.start; along < extent.end; ++along) count += is_text(along, across);
    }
    return count;
  }

 private:
  int index(int along, int across) const { return along * along_step_ + across * across_step_; }

  CutField field_;
  CutAxis axis_;
  int along_step_;
  int across_step_;
};

inline CutAxis axis_of(const RULE_LINE& cut) { return cut.is_vertical() ? CutAxis::vertical : CutAxis::horizontal; }

inline float cut_start(const RULE_LINE& cut) { return in_frame(axis_of(cut), cut.start).x; }
inline float cut_end(const RULE_LINE& cut) { return in_frame(axis_of(cut), cut.end).x; }
inline float cut_centre(const RULE_LINE& cut) { return in_frame(axis_of(cut), cut.start).y; }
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
  cut.start = in_frame(axis_of(cut), F4COORD(start, centre));
  cut.end = in_frame(axis_of(cut), F4COORD(end, centre));
}

inline void set_cut_extent(RULE_LINE& cut, float start, float end) {
  place_cut_ends(cut, start, end);
  cut.length = end - start;
}

}  // namespace zelk
