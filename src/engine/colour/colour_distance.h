// How far apart colours look. All distances are squared: black and white are 584970 apart.
#pragma once

#include "host/image/colour.h"

namespace zelk {

// Green weighs most; red and blue share the rest by how red the two colours are.
int rgb_distance(RGB8 a, RGB8 b);
// The same, but a tint is set further apart from a grey by its blue.
int color_distance(RGB8 a, RGB8 b);
// A change of hue weighs more than one of brightness.
int hue_weighted_color_distance(RGB8 a, RGB8 b);

// Whether the colour has no hue to speak of, given by how much its channels may differ.
bool is_gray_rgb(RGB8 colour, int tolerance);

// The largest difference between two channels of the colour; small for a grey.
int colour_spread(RGB8 colour);
int max_channel_difference(RGB8 a, RGB8 b);
int squared_euclidean_distance(RGB8 a, RGB8 b);

inline bool palette_colors_similar(const Palette& palette, int a, int b, int limit) {
  return a == b || hue_weighted_color_distance(palette[a], palette[b]) < limit;
}

}  // namespace zelk
