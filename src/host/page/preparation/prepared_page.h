// Makes of any picture of a page what the engine expects: upright, straight, black on white, bilevel, with body text
// of the size it has at about 300 dpi.
#pragma once

#include <optional>

#include "host/image/image.h"

namespace zelk {

struct PagePoint {
  double x = 0;
  double y = 0;
};

// An affine map between two images, in pixel-corner coordinates.
struct PageTransform {
  double xx = 1, xy = 0, dx = 0;
  double yx = 0, yy = 1, dy = 0;

  PagePoint operator()(PagePoint point) const {
    return {xx * point.x + xy * point.y + dx, yx * point.x + yy * point.y + dy};
  }
  // The upright rectangle round the image of `rect`.
  tagRECT operator()(const tagRECT& rect) const;

  PageTransform inverse() const;
  // This map followed by `next`.
  PageTransform then(const PageTransform& next) const;
};

struct PreparedPage {
  CImage bilevel;    // 1 is ink; its resolution is the page's
  CImage shaded;     // the grey or colour picture at the same size; empty when the input was bilevel
  double slope = 0;  // dy/dx that the text lines still have; positive when they sink to the right
  PageTransform to_input;
  ImageSize input_size;
  Resolution input_resolution;  // as given, or as judged from the size of the text
};

struct PreparationOptions {
  std::optional<int> dpi;  // the input's resolution; judged from the size of the text when absent
  bool straighten = true;
  bool turn_upright = true;
  bool keep_colour = true;  // otherwise `shaded` is grey, which is quicker
};

// `input` is any non-empty image. Its own resolution counts only where the page has too little text to judge by, and
// for the shape of its pixels.
PreparedPage prepare_page(const CImage& input, const PreparationOptions& options = {});

}  // namespace zelk
