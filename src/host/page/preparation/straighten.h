// Takes the slope out of a page. The frame grows so that no corner is lost.
#pragma once

#include "host/image/components.h"
#include "host/image/resample.h"

namespace zelk {

struct Straightening {
  // Levels lines of the given dy/dx in an image of the given size.
  Straightening(ImageSize skewed_size, double slope);

  // A long strip at a steep slope would need a frame far larger than any page.
  bool is_affordable() const;

  ImageSize size;
  PageTransform to_straight;
};

// What lies outside a grey or colour `image` becomes white.
CImage straightened(const CImage& image, const Straightening& straightening);

// Up to this slope a letter leans too little to matter.
inline constexpr double steepest_slope_for_moving = 0.035;

// Straightens a bilevel page by moving each letter whole, as resampling would put steps into its edges. Only shapes
// larger than `max_letter` are turned.
CImage straighten_by_moving(const Components& ink, const Straightening& straightening, int max_letter);

}  // namespace zelk
