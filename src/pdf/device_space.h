// Where things land on the page as it is shown: y grows downwards, and the crop box and /Rotate have been applied.
#pragma once

#include <GfxState.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "host/base/box.h"
#include "host/image/image.h"
#include "host/image/resample.h"

namespace zelk::pdf {

inline constexpr double points_per_inch = 72;
// The text rendering mode in which OCR programs lay their text over a scan.
inline constexpr int invisible_text = 3;

// A file can put things anywhere, or at no number at all.
inline int to_pixel(double coordinate) {
  return std::isnan(coordinate) ? 0 : static_cast<int>(std::clamp<double>(coordinate, -max_coordinate, max_coordinate));
}

// A box that starts inside out, so that it grows to the first point.
struct Extent {
  double left = std::numeric_limits<double>::infinity();
  double top = left;
  double right = -left;
  double bottom = right;

  double width() const { return std::max(0.0, right - left); }
  double height() const { return std::max(0.0, bottom - top); }
  double area() const { return width() * height(); }
  bool contains(PagePoint point) const {
    return left <= point.x && point.x <= right && top <= point.y && point.y <= bottom;
  }
  void add(PagePoint point) { *this |= {point.x, point.y, point.x, point.y}; }
  void operator|=(const Extent& other) {
    *this = {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
             std::max(bottom, other.bottom)};
  }
  Extent operator&(const Extent& other) const {
    return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
            std::min(bottom, other.bottom)};
  }
  tagRECT pixels(PagePoint scale = {1, 1}) const {
    return {to_pixel(left * scale.x), to_pixel(top * scale.y), to_pixel(std::ceil(right * scale.x)),
            to_pixel(std::ceil(bottom * scale.y))};
  }
};

inline PagePoint on_device(const GfxState& state, double x, double y) {
  PagePoint point;
  state.transform(x, y, &point.x, &point.y);
  return point;
}

inline Extent clip_extent(const GfxState& state) {
  Extent clip;
  state.getClipBBox(&clip.left, &clip.top, &clip.right, &clip.bottom);
  return clip;
}

// Of the image that is about to be drawn, in order round its edge.
inline std::array<PagePoint, 4> image_corners(const GfxState& state) {
  return {on_device(state, 0, 0), on_device(state, 1, 0), on_device(state, 1, 1), on_device(state, 0, 1)};
}

inline Extent image_extent(const GfxState& state) {
  Extent extent;
  for (const PagePoint corner : image_corners(state)) extent.add(corner);
  return extent;
}

// The image's pixels across and down the page.
inline ImageSize size_on_device(const GfxState& state, ImageSize own) {
  const bool is_turned = std::abs(state.getCTM()[1]) > std::abs(state.getCTM()[0]);
  return is_turned ? ImageSize{own.height, own.width} : own;
}

// The nearest quarter turn.
inline IMG_ROTATE turn_of_text(const GfxState& state) {
  double along_x = 0, along_y = 0, up_x = 0, up_y = 0;
  state.getFontTransMat(&along_x, &along_y, &up_x, &up_y);
  if (std::abs(along_x) >= std::abs(along_y)) return along_x > 0 ? IMG_ROTATE::none : IMG_ROTATE::down;
  return along_y > 0 ? IMG_ROTATE::right : IMG_ROTATE::left;
}

inline bool hides_what_is_below(const GfxState& state, const int* masked_colours) {
  return !masked_colours && state.getFillOpacity() >= 1 && state.getBlendMode() == gfxBlendNormal;
}

}  // namespace zelk::pdf
