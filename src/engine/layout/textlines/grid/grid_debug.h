// Pictures of a clump grid.
#pragma once

#include <functional>

#include "engine/geometry/region/text_line.h"
#include "engine/layout/textlines/grid/clump_grid.h"

namespace zelk {

class MANWIN;

// Each clump is drawn as high as its band, in the colour of its height class.
void draw_grid_state(const BK_GRID& grid, const DLIST<BrokenRule>& rules, const Alignments& alignments, MANWIN& window);

// Names the class of every clump, in the lines or still in the cells, and draws the lines and the marks.
using LabelCallback = std::function<void(const I2BOX& box, const char* label)>;
void draw_grid_labelled(const BK_GRID& grid, const TEXT_LINE_LIST& lines, MANWIN& window, const LabelCallback& label);

}  // namespace zelk
