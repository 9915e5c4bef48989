// What the two steps that bring colour outlines into the region tree have in common.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <memory>

#include "engine/geometry/region/region.h"

namespace zelk {

// How two shapes overlap, by their areas. The shares need both to have some.
struct ShapeOverlap {
  ShapeOverlap(int shared_area, int first_area, int second_area)
      : shared(static_cast<float>(std::abs(shared_area))),
        smaller(static_cast<float>(std::min(std::abs(first_area), std::abs(second_area)))),
        larger(static_cast<float>(std::max(std::abs(first_area), std::abs(second_area)))) {}

  float cover() const { return shared / smaller; }
  // 1 for the same shape.
  float likeness() const { return 2 * shared / (smaller + larger); }
  // The smaller one belongs to the larger: it is nearly covered, or tiny beside it and covered in part.
  bool is_strong(float min_cover, float tiny_ratio, float min_cover_when_tiny) const {
    return cover() >= min_cover || (smaller / larger <= tiny_ratio && cover() >= min_cover_when_tiny);
  }

  float shared;
  float smaller;
  float larger;
};

// A zone has decided what the region holds.
inline bool has_forced_content(const POLY_REGN& region) {
  return region.textcol_flag() == PARSE_CONTROL::forced || region.table_flag() == PARSE_CONTROL::forced ||
         region.graphics_flag() == PARSE_CONTROL::forced;
}

// An empty container with the outline's shape, colour and custom marks.
inline std::unique_ptr<POLY_REGN> make_colour_container(const POLY_VECT& outline) {
  auto container = std::make_unique<POLY_REGN>();
  container->setup_shape(outline);
  container->set_color(outline.color());
  container->set_custom_word(outline.custom_flag());
  return container;
}

}  // namespace zelk
