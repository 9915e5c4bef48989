// What a caller may ask of the line search.
#pragma once

#include "host/base/flags.h"

namespace zelk {

enum class LineMode {
  horizontal_only = 1,
  vertical_only = 2,
  forced = 3,   // also outlines that are too compact for lines
  palette = 4,  // the outlines are those of colours
  ignore_regions = 5,
  pdf_underline = 6,     // the search's own: the outline at hand is a bar under a letter of the text layer
  spare_characters = 7,  // a small compact outline is never a line
  on_given_lines = 9,
  black_only = 10,
  holes_only = 11,
  spare_short_dashes = 12,
};
using LineModes = Flags<LineMode>;

inline constexpr LineModes one_direction_only{LineMode::horizontal_only, LineMode::vertical_only};

}  // namespace zelk
