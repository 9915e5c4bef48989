// A bordered, filled rectangle: a frame of the page or a cell of a table.
#pragma once

#include <cstdint>

#include "host/base/box.h"
#include "host/base/flags.h"
#include "host/page/colour.h"
#include "host/page/rule_line.h"

namespace zelk {

// What a zone or a table cell holds.
enum class ZONETYPE : std::uint8_t {
  text = 0,
  table = 1,
  graphic = 2,
  automatic = 3,  // a user zone whose content the engine finds out
  ignore = 4,     // a user zone that is left out
  form = 5,
  vertical_text = 6,  // Asian columns
  left_text = 7,      // turned a quarter to the left
  right_text = 8,
};

constexpr bool is_turned_text(ZONETYPE type) { return type == ZONETYPE::left_text || type == ZONETYPE::right_text; }

struct Border {
  LineStyle style = LineStyle::none;
  std::uint8_t width = 0;
  Colour colour = black_colour;
  bool operator==(const Border&) const = default;
};

enum class FrameFlag {
  from_outline = 0,  // with tagged: the mark stood on an outline, not on a region
  tagged = 7,
};
using FrameFlags = Flags<FrameFlag, std::uint8_t>;

struct CELL_INFO {
  tagRECT rect{};  // of a table cell: relative to the top left corner of its zone
  ZONETYPE type = ZONETYPE::text;
  Colour fill = no_colour;
  Border left;
  Border top;
  Border right;
  Border bottom;
  FrameFlags flags;
};

}  // namespace zelk
