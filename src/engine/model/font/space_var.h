// The spacing of one font on one text line, where that differs from the font's own.
#pragma once

#include <algorithm>

#include "host/base/list.h"

namespace zelk {

struct SPACE_VAR : DLIST_PTR {
  int font;
  float space;
  float space_spread;
  int space_count;
  float kern;
  float kern_spread;
  int kern_count;

  SPACE_VAR(int font, float space, float space_spread, int space_count, float kern, float kern_spread, int kern_count)
      : font(font),
        space(space),
        space_spread(space_spread),
        space_count(space_count),
        kern(kern),
        kern_spread(kern_spread),
        kern_count(kern_count) {}
};

using SPACE_VAR_LIST = DLIST<SPACE_VAR>;

// The first record of that font, or null.
inline SPACE_VAR* find_space_var(SPACE_VAR_LIST& list, int font) {
  return std::ranges::find(list, font, &SPACE_VAR::font).get();
}

}  // namespace zelk
