// Small bilevel images for tests, and the outline trees traced from them.
#pragma once

#include <string>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "host/image/pixels.h"

namespace zelk::test {

// One string per row; every character but '.' and ' ' is ink.
using Art = std::vector<std::string>;

// Ink is 1. Each character of the art becomes a square of `scale` pixels.
PIXELS pixels_from_art(const Art& art, int scale = 1);
PIXELS pixels_from_boxes(int width, int height, const std::vector<I2BOX>& inked);
// In '#' and '.', whatever the polarity.
Art art_of(const PIXELS& pixels);

// A page region of the image's size with all its outlines, and with their levels set.
class OutlineTree {
 public:
  explicit OutlineTree(PIXELS pixels);
  explicit OutlineTree(const Art& art, int scale = 1) : OutlineTree(pixels_from_art(art, scale)) {}

  PIXELS& pixels() { return pixels_; }
  POLY_BASE_LIST& list() { return list_; }
  POLY_REGN& page() { return *list_.front()->as<POLY_REGN>(); }
  // The outlines that lie directly in the page, from left to right and then from top to bottom.
  std::vector<POLY_STEP*> outlines();
  POLY_STEP& outline(int index = 0) { return *outlines().at(index); }

 private:
  PIXELS pixels_;
  POLY_BASE_LIST list_;
};

// The ink of all chain-code outlines at and below `root`, at their page positions.
PIXELS render_tree(const POLY_BASE& root, int width, int height);

}  // namespace zelk::test
