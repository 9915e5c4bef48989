/*
 * Draws a clump grid, and the text lines made from it, into a window. One table ties each of a
 * cell's four clump lists to a colour and a label, and both drawing functions walk it. The first
 * outlines the clumps in the cells and adds rules and alignments; the second labels clumps instead
 * and adds the bottoms of the fitted lines. Both leave the marks of the cells to the same helper.
 */
#include "engine/layout/textlines/grid/grid_debug.h"

#include "engine/layout/records/line_record.h"
#include "host/services/debug_window.h"

namespace zelk {
namespace {

using enum MW_COLOR;

struct HeightClass {
  CLUMP_LIST BK_CELL::*clumps;
  MW_COLOR colour;
  const char* label;
};

constexpr HeightClass height_classes[] = {
    {&BK_CELL::tiny, yellow, "gb_tiny"},
    {&BK_CELL::small, cyan, "gb_small"},
    {&BK_CELL::normal, black, "gb_medium"},
    {&BK_CELL::tall, magenta, "gb_large"},
};

// Indexed by the position of a mark in its cell, so a cell may hold no more marks than there are
// colours here.
constexpr MW_COLOR feature_colours[] = {green, red, cyan};

void draw_marks(const BK_GRID& grid, MANWIN& window) {
  for (int index = 0; const BK_CELL& cell : grid.cells) {
    // Cells lie row by row: with 10 columns, cell 23 is at column 3, row 2. The index steps on in
    // the second line, once both have used it.
    const int x = grid.x_of(index % grid.cols);
    const int y = grid.y_of(index++ / grid.cols);
    // Set again for each cell, as the marks of the one before have changed the pen.
    window.pen_color(blue);
    if (cell.has_rule()) window.line({x, cell.rule_y}, {x + grid_cell_size, cell.rule_y});
    for (int feature = 0; const FeatureMark& mark : cell.marks) {
      window.pen_color(feature_colours[feature++]);
      if (mark.x >= 0) window.line({mark.x, y}, {mark.x, y + grid_cell_size});
    }
  }
}

void draw_upright(const BRK_LINE_LIST& lines, MW_COLOR colour, MANWIN& window) {
  window.pen_color(colour);
  // These lines give x for a y, whereas the broken rules give y for an x.
  for (const BRK_LINE& line : lines) window.line({line.at(line.first), line.first}, {line.at(line.last), line.last});
}

}  // namespace

void draw_grid_state(const BK_GRID& grid, const DLIST<BrokenRule>& rules, const Alignments& alignments,
                     MANWIN& window) {
  window.brush_color(none);
  for (const HeightClass& height_class : height_classes) {
    window.pen_color(height_class.colour);
    for (const BK_CELL& cell : grid.cells) {
      for (const CLUMP& clump : cell.*height_class.clumps) {
        window.rectangle(I2BOX(clump.box.left, clump.band_top, clump.box.right, clump.band_bottom));
      }
    }
  }
  draw_marks(grid, window);
  window.pen_color(blue);
  for (const BrokenRule& rule : rules) window.line({rule.first, rule.at(rule.first)}, {rule.last, rule.at(rule.last)});
  draw_upright(alignments.left_edges, green, window);
  draw_upright(alignments.right_edges, red, window);
  draw_upright(alignments.gaps, cyan, window);
  draw_upright(alignments.separators, magenta, window);
}

void draw_grid_labelled(const BK_GRID& grid, const TEXT_LINE_LIST& lines, MANWIN& window, const LabelCallback& label) {
  window.pen_color(black);
  for (const BK_LINE& line : bk_lines(lines)) {
    for (const CLUMP& clump : line.clumps) label(clump.box, "gt");
    window.line({line.left, line.bottom_at(line.left)}, {line.right, line.bottom_at(line.right)});
  }
  for (const BK_CELL& cell : grid.cells) {
    for (const HeightClass& height_class : height_classes) {
      for (const CLUMP& clump : cell.*height_class.clumps) label(clump.box, height_class.label);
    }
  }
  draw_marks(grid, window);
  window.update();
}

}  // namespace zelk
