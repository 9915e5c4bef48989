// Brings the graphics that the colour parse saw into the map of a block, where the bilevel parse found no text.
#pragma once

#include <cstdint>
#include <span>

#include "engine/layout/records/cell_map.h"

namespace zelk {

class POLY_REGN;

// A map of the whole page that holds the colour parse's cells inside the block, corrected by the block's regions and
// cleared along its ruling lines and its frame. `colour_map` has a byte for each of the `page_cells`, or is empty.
CellMap mirror_color_map(const POLY_REGN& block, std::span<const std::uint8_t> colour_map, I2COORD page_cells);

// Gives the block's map the graphics cells of such a page map, except those that touch text or pictures.
void copy_color_map_QORIN_new(CellMap& map, CellMap mirrored);

// Makes graphics, in place of text, of the cells that are noise in such a page map.
void copy_noise_as_graphics_cells(CellMap& map, const CellMap& mirrored);

}  // namespace zelk
