// Where the text of a page is, by its zones or by its regions.
#pragma once

#include <span>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"

namespace zelk {

struct TextArea {
  tagRECT rect;
  bool inverse = false;  // light on dark
};

std::vector<TextArea> text_areas_of_zones(const CPage& page);
std::vector<TextArea> text_areas_of_regions(const POLY_BASE_ILIST& text_regions);

// The lettering of the areas as ink on a blank page. `factor` takes their rectangles to the pixels of `bilevel`.
CImage copy_text_regions_to_selector(const CImage& bilevel, std::span<const TextArea> areas, double factor = 1);

}  // namespace zelk
