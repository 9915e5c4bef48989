// Judges how noisy a freshly traced page is, and takes away the outlines that are not worth decomposing.
#pragma once

#include <array>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

struct OutlineSizes {
  I2COORD page_size;
  std::array<int, 16> by_area{};  // the number of outlines of 0 to 15 pixels
  int long_outlines = 0;
};

OutlineSizes outline_size_histogram(const POLY_BASE_LIST& tree, I2COORD page_size);

// Whether the image should be despeckled and traced again.
bool is_too_noisy(const OutlineSizes& sizes);

// On a page with very many specks, deletes the smallest until their number is bearable.
void cut_speckles(POLY_BASE_LIST& tree, const OutlineSizes& sizes);

// Leaves the regions.
void delete_all_step_outlines(POLY_BASE_LIST& tree);

// Deletes the one-pixel slivers that tracing leaves along the edges of the colour parse's containers.
void remove_region_edge_slivers(POLY_BASE_LIST& outlines, const POLY_BASE* parent = nullptr);
// Whether there is such a container in or below the list.
bool has_flagged_region(const POLY_BASE_LIST& outlines);

// Calls small ragged outlines smooth: for dot-matrix print, whose letters are made of them.
void set_small_outline_shapes(POLY_BASE_LIST& outlines);

}  // namespace zelk
