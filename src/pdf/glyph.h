// One character as the renderer drew it.
#pragma once

#include "host/base/box.h"
#include "host/image/image.h"
#include "pdf/marked_content.h"

namespace zelk::pdf {

struct Glyph {
  tagRECT box;  // of its ink, in pixels
  char16_t code = 0;
  Mark mark = unmarked;
  IMG_ROTATE turn = IMG_ROTATE::none;  // the nearest quarter turn
};

// Whether the glyph goes on with a line of text that covers `line` so far.
inline bool continues_line(const tagRECT& line, const tagRECT& glyph) {
  constexpr int widest_space_in_heights = 3;
  const int height = std::max(line.height(), glyph.height());
  return glyph.left >= line.left && glyph.left - line.right < widest_space_in_heights * height &&
         glyph.v_overlap(line) > -height / 2;
}

}  // namespace zelk::pdf
