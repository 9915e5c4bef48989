// Lets code that is written for horizontal lines serve vertical ones.
#pragma once

#include <utility>

#include "host/base/threshold.h"
#include "host/image/image.h"
#include "host/page/cell.h"

namespace zelk {

// Shows the page so that lines of one direction run along x. A vertical view mirrors it about its diagonal, which makes
// a frame's left border its top one. Applying a view twice gives back the original; flags stay as they are.
struct LineView {
  bool vertical = false;

  // Going by the line's ends rather than its flags.
  static LineView along(const RLINE& line) { return {line.x2 - line.x1 <= line.y2 - line.y1}; }

  tagRECT operator()(const tagRECT& rect) const { return vertical ? rect.transposed() : rect; }
  Resolution operator()(Resolution dpi) const { return vertical ? Resolution{dpi.y, dpi.x} : dpi; }

  RLINE operator()(RLINE line) const {
    if (!vertical) return line;
    std::swap(line.x1, line.y1);
    std::swap(line.x2, line.y2);
    return line;
  }

  CELL_INFO operator()(CELL_INFO frame) const {
    if (!vertical) return frame;
    frame.rect = frame.rect.transposed();
    std::swap(frame.left, frame.top);
    std::swap(frame.right, frame.bottom);
    return frame;
  }
};

inline constexpr LineView horizontal_view{.vertical = false};
inline constexpr LineView vertical_view{.vertical = true};

// The shortest piece of a rule that is kept, in inches.
inline DOUBLE_THRESHOLD zone_minrulelength{"zone_minrulelength", 0.25};

// The stretch of a horizontal line between two columns.
inline RLINE line_part(RLINE line, int left, int right) {
  line.x1 = left;
  line.x2 = right;
  return line;
}

}  // namespace zelk
