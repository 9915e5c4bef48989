// Sorts a block's ruling lines into those among text and free-standing rules, once its text regions are known. A line
// that changes its kind is repainted in the map: as picture among text, as graphics elsewhere.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

class CPage;
class RULE_LINE;

// `resolution` is in dots per inch. The underlines of a prepared tree are left alone.
void retype_lines(POLY_REGN& block, CellMap& map, I2COORD page_size, I2COORD resolution, bool prepared);
// For a textual PDF page, where a line that touches nothing counts as lying among text.
void retype_lines_PDF(POLY_REGN& block, CellMap& map, I2COORD resolution);

// Gives the line's outlines a shape, and turns the cells along them from one kind into another.
void repaint_rule_line(RULE_LINE& line, POLY_SHAPE shape, CellMap& map, Cell from, Cell to);

// One of the page's horizontal lines runs through the node's box.
bool page_line_overlaps_box(const POLY_BASE& node, const CPage& page);

}  // namespace zelk
