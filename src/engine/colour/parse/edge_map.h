// Where the colour of a page changes, by page cell. Text and pictures are full of such edges, and decomposition takes
// those that are no text for graphics; so the long straight ones, the borders of boxes and rules, are erased.
//
// A map is an 8-bit image with a pixel for each cell, and its resolution is in cells per inch.
#pragma once

#include <cstdint>

#include "engine/geometry/outline/vertex_polygon.h"
#include "host/image/image.h"

namespace zelk {

// Also a bit of `colour_edge_value`, so that clearing it erases from an edge image as well.
inline constexpr std::uint8_t colour_edge_cell = 8;

// Shrinks an edge image onto the map, all but the map's two spare columns and rows.
void make_edge_image(const CImage& edges, CImage& map);

void remove_lines_from_map(CImage& map);

// The outline is in the map's own pixels.
void erase_outline_from_map(const POLY_VECT& outline, CImage& map);

}  // namespace zelk
