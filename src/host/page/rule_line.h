// A ruled line of the page.
#pragma once

#include <cstdint>

#include "host/base/flags.h"
#include "host/page/colour.h"

namespace zelk {

// How a line or a border is drawn.
enum class LineStyle : std::uint8_t { none = 0, single = 1, doubled = 2, dashed = 3, dotted = 4, frame_edge = 5 };

// What a line is for.
enum class LineKind : std::uint8_t {
  plain = 0,
  relaid = 1,  // laid anew against the zones and frames
  underline = 2,
  strikethrough = 3,
  leader = 4,
  border = 5,     // of a box or a table
  discarded = 6,  // no line after all, or absorbed by another; about to be deleted
};

enum class LineFlag {
  horizontal = 0,
  vertical = 1,
  far_border = 2,  // with frame_border: the right or the bottom one
  frame_border = 3,
  top_edge = 5,
  bottom_edge = 6,
  left_edge = 7,
  right_edge = 8,
};
using LineFlags = Flags<LineFlag, std::uint16_t>;

struct RLINE {
  // The centre line, from left to right or from top to bottom.
  int x1 = 0;
  int y1 = 0;
  int x2 = 0;
  int y2 = 0;
  int width = 0;  // thickness
  LineStyle style = LineStyle::none;
  Colour colour = black_colour;
  LineKind kind = LineKind::plain;
  LineFlags flags;

  bool horizontal() const { return flags.has(LineFlag::horizontal) && !flags.has(LineFlag::vertical); }
  bool vertical() const { return flags.has(LineFlag::vertical) && !flags.has(LineFlag::horizontal); }
  // True for the border or edge of a frame.
  bool has_role() const { return flags.without({LineFlag::horizontal, LineFlag::vertical}).any(); }
  bool operator==(const RLINE&) const = default;
};

}  // namespace zelk
