// A layer of a page while the engine still owns it, and the measuring of layers.
#pragma once

#include <algorithm>
#include <cstdint>

#include "engine/run/mrc_layers.h"

namespace zelk {

// As MrcLayer, with empty images where that has none.
struct PageLayer {
  MrcLayerKind kind = MrcLayerKind::background;
  tagRECT rect;
  double scale = 1;  // page pixels for each unit of `rect`
  CImage image = {};
  CImage mask = {};
  Colour colour = no_colour;
};

// The size at `dpi` of an image of `size` at `own_dpi`; never empty.
inline ImageSize size_at_resolution(ImageSize size, int own_dpi, int dpi) {
  const auto scaled = [&](std::int64_t length) {
    return static_cast<int>(std::clamp<std::int64_t>(length * dpi / own_dpi, 1, max_image_side));
  };
  return {scaled(size.width), scaled(size.height)};
}

inline CImage stretched(const CImage& image, ImageSize size, Stretch stretch) {
  CImage result;
  result.GetImageArea(image, nullptr, &size, stretch);
  return result;
}

inline tagRECT scaled_rect(const tagRECT& rect, double factor) {
  return {static_cast<int>(rect.left * factor), static_cast<int>(rect.top * factor),
          static_cast<int>(rect.right * factor), static_cast<int>(rect.bottom * factor)};
}

}  // namespace zelk
