// Smooth scaling and warping of grey and colour images.
#pragma once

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

// Bicubic, and averaging where it reduces.
CImage scale_smoothly(const CImage& image, ImageSize size);

// Bilinear; `to_source` maps the result into `image`, and what falls outside is white.
CImage warp(const CImage& image, ImageSize size, const PageTransform& to_source);

}  // namespace zelk
