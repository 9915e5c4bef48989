// The colours of a page's ink: one coarse picture that shows through the selector, or a mask for each colour.
#pragma once

#include <vector>

#include "engine/colour/mrc/page_layer.h"
#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// With a single selector this method is the host's alone, which parts the picture at its full size.
inline constexpr int host_foreground_method = 4;
// From this method on the selector's objects may be coloured one by one.
inline constexpr int object_foreground_method = 3;

struct ForegroundRequest {
  const CImage& picture;  // the page, grey or colour
  CImage& selector;       // loses what is dropped to the background
  POLY_BASE_LIST& tree;   // the marked outlines that the selector was drawn from
  int method = 0;
  int dpi = 0;
  bool multi_selector = false;
};

// One of the two.
struct Foreground {
  CImage picture;
  std::vector<PageLayer> colour_layers;
};

Foreground create_fg_layer(const ForegroundRequest& request);

}  // namespace zelk
