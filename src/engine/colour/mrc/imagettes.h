// An imagette is a picture cut from the page at full resolution, so that it need not share the background's blur.
// Rectangles are in pixels of the selector.
#pragma once

#include <span>
#include <vector>

#include "engine/colour/mrc/page_layer.h"
#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CPage;

struct Imagette {
  tagRECT bounds;
  std::vector<tagRECT> rects;
};

// One for each graphic zone.
std::vector<Imagette> imagettes_of_zones(const CPage& page);
// The narrow bars of colour among `other_regions`, and the areas of the colour map.
std::vector<Imagette> imagettes_of_regions(const POLY_BASE_ILIST& other_regions, std::vector<tagRECT> colour_map);

// Adds the solid blots of `leftover`, the ink that the selector left out, after clearing the imagettes from it.
void add_leftover_imagettes(CImage& leftover, std::vector<Imagette>& imagettes);

// Like the selector, and set where the imagettes lie.
CImage make_imagette_mask(const CImage& selector, std::span<const Imagette> imagettes);
std::vector<PageLayer> make_imagette_layers(const CImage& picture, const CImage& selector,
                                            std::span<const Imagette> imagettes);

}  // namespace zelk
