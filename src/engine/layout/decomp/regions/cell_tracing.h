// Traces areas of a cell map into polygons. Regions come back in pixels from the corner of the map, whatever its
// origin; areas inside the holes of others are not traced.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

// A TEXT region for each area of undecided or text_area cells, with its holes as NOIS children if asked for.
POLY_BASE_LIST find_text_regions(const CellMap& map, bool with_holes);

// True when more of the region's cells hold vertical than horizontal text.
bool vote_region_orientation(const POLY_REGN& region, const CellMap& map);

// A GRPH region for each area of undecided, noise, graphics or bridged cells.
POLY_BASE_LIST outline_map_cells_to_regions(const CellMap& map);

// Gives the block a polygon, in page pixels, for each closed frame of graphics cells.
void add_line_frame_outlines(const CellMap& map, POLY_REGN& block);

// Appends a GRPH region for each area of at least 2 x 2 cells at any depth of a traced tree.
void outline_cells_to_regions_all_levels(const POLY_BASE_LIST& tree, POLY_BASE_LIST& regions);

}  // namespace zelk
