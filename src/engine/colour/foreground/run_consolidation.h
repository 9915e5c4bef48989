// No two words of one ink measure alike. These gather the measured colours into groups and give each group one colour.
#pragma once

#include <span>

#include "engine/colour/foreground/colour_source.h"

namespace zelk {

void consolidate_word_colours(const CForeground& source, std::span<ColourRun> words);

// Of the cells of one table. Colours close to `table_colour`, which may be none, become that.
void consolidate_cell_colours(const CForeground& source, std::span<ColourRun> cells, Colour table_colour);

}  // namespace zelk
