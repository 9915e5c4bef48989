// The background layer: the page without its ink, at a low resolution.
#pragma once

#include "host/image/image.h"

namespace zelk {

struct BackgroundRequest {
  const CImage& picture;  // the page, grey or colour
  const CImage& selector;
  const CImage& covered;  // like the selector: all that other layers will hide
  int method = 0;
  int dpi = 0;
  bool big_selector = false;
};

// The method in which the host parts the picture at its full size, and the one in which it does so while reducing it.
inline constexpr int host_background_method = 3;
inline constexpr int masked_background_method = 2;

CImage create_bg_layer(const BackgroundRequest& request);

}  // namespace zelk
