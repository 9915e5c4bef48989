// Finds the text line that a clump belongs to. The lines are kept in the order of their bands, which are compared at
// the region's start x.
#pragma once

#include "engine/layout/records/line_record.h"

namespace zelk {

// The slope and the offsets of a line that has not been fitted yet.
inline constexpr double unfitted = -32767;

struct LineReach {
  int gap = 0;           // How far a line reaches sideways.
  double expansion = 0;  // The height to which its band may grow.
};

// Rows at the start x.
struct RowRange {
  double top = 0;
  double bottom = 0;

  double height() const { return bottom - top; }
  double centre() const { return (top + bottom) / 2; }
  double overlap(const RowRange& other) const { return std::min(bottom, other.bottom) - std::max(top, other.top); }
};

inline RowRange band_of(const BK_LINE& line) { return {line.band_top, line.band_bottom}; }

enum class LineMatch { none, weak, one, several };

struct FoundLine {
  LineMatch match = LineMatch::none;
  // The best line. Without a match, the one before which a new line belongs; null for the end of the list.
  TEXT_LINE* line = nullptr;
};

// On its way it merges the lines that the clump shows to be one.
FoundLine find_line_for_clump(const I2BOX& box, RowRange rows, const LineReach& reach, TEXT_LINE_LIST& lines);

// Whether a loose clump near this one in its list lies in the line's band between the two.
bool join_is_blocked(const CLUMP& clump, const BK_LINE& line);

}  // namespace zelk
