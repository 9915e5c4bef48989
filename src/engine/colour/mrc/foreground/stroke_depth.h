// How deep each pixel of the selector lies inside a stroke. The edge of a scanned stroke is a blend of ink and paper,
// so only pixels well inside it, and well outside, tell their true colours.
#pragma once

#include <cstdint>

#include "host/image/image.h"

namespace zelk {

// The levels of a depth image. Those between the last two are one more for each step further in.
inline constexpr std::uint8_t beside_stroke = 0;
inline constexpr std::uint8_t stroke_border = 1;
inline constexpr std::uint8_t deepest_in_stroke = 127;
inline constexpr std::uint8_t open_background = 128;

// A byte for each pixel of the selector.
CImage build_stroke_depth_image(const CImage& selector);

struct StrokeDepth {
  int thickness = 0;     // the greatest depth that more than a few pixels have
  bool is_blot = false;  // far deeper than type, and with a frayed edge: a dark part of a picture
};

StrokeDepth measure_stroke_depth(const CImage& depth, const tagRECT& box);

}  // namespace zelk
