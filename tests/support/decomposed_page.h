// A bilevel image with the regions that page decomposition finds in it.
#pragma once

#include <type_traits>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/entry.h"
#include "host/image/pixels.h"

namespace zelk::test {

// Set up `request`, or put regions into `tree`, and then `run`.
struct DecomposedPage {
  explicit DecomposedPage(PIXELS pixels) : image(std::move(pixels)) {}
  DecomposedPage(const DecomposedPage&) = delete;

  DecompResult run() { return real_text_decomp_image(request); }

  // Has the clumps read by the trained classifier, as zone location does.
  void use_classifier();

  // The text region with a clump whose box holds the point; null if there is none.
  POLY_REGN* text_at(I2COORD point);

  PIXELS image;
  POLY_BASE_LIST tree;
  POLY_BASE_ILIST text;
  POLY_BASE_ILIST other;
  std::remove_reference_t<decltype(DecompRequest::crossing_lines)> crossing_lines;
  DecompRequest request{image, tree, text, other, crossing_lines};
};

}  // namespace zelk::test
