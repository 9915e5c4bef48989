// How far apart colours look.
#pragma once

#include "host/image/colour.h"

namespace zelk {

// A squared distance in which a change of hue weighs more than one of brightness.
int hue_weighted_color_distance(RGB8 a, RGB8 b);

inline bool palette_colors_similar(const Palette& palette, int a, int b, int limit) {
  return a == b || hue_weighted_color_distance(palette[a], palette[b]) < limit;
}

}  // namespace zelk
