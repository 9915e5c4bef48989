/*
 * Gives the cells of the page's tables their ground colours and stores them in the tables. With
 * palette indexes, each ground is measured clear of ink and objects, then the cells of a table are
 * consolidated into groups and smoothed along their rows. Without indexes a cell is simply black
 * or white, judged by whether recognition saw it inverted. The steps share one list of cells per
 * table and change its colours in place.
 */
#include "engine/colour/foreground/cell_colours.h"

#include <algorithm>
#include <vector>

#include "engine/colour/colour_distance.h"
#include "engine/colour/foreground/foreground_debug.h"
#include "engine/colour/foreground/run_consolidation.h"
#include "engine/colour/foreground/run_measurement.h"
#include "engine/colour/palette/consolidation.h"

namespace zelk {
namespace {

// Clear of the cell's rules and their blur.
tagRECT measuring_area(const CELL_INFO& cell) {
  constexpr int clearance = 2;
  const auto inset = [](const Border& border) {
    // A rule 3 wide gives an inset of 2 + 2 = 4, a side without a rule one of 2.
    return clearance + (border.style != LineStyle::none ? (border.width + 1) / 2 : 0);
  };
  return {cell.rect.left + inset(cell.left), cell.rect.top + inset(cell.top), cell.rect.right - inset(cell.right),
          cell.rect.bottom - inset(cell.bottom)};
}

// A dark cell was turned into its negative for recognition.
RGB8 Cell_black_or_white(const CForeground& source, const tagRECT& area) {
  const auto [like, unlike] = compare_with_ocr_image(source, IMAGEINDEX::bilevel, area);
  const bool page_was_inverted = source.page.GetPreprocFlags().has(PreprocFlag::inverted);
  // With 900 pixels like and 100 unlike, a cell is white on an ordinary page and black on an
  // inverted one. Both tests are strict, so a tie gives white.
  return (page_was_inverted ? like > unlike : like < unlike) ? RGB8{} : white_rgb;
}

bool is_left_neighbour(const ColourRun& left, const ColourRun& right) {
  return &left != &right && left.rect.right == right.rect.left && left.rect.v_overlap(right.rect) > 0;
}

// Appends the cell and those to its right that reach into the rows of `band`.
void Collect_row_cells(ColourRun& cell, std::span<ColourRun> cells, const tagRECT& band, std::vector<ColourRun*>& row) {
  constexpr int max_neighbours = 4;  // beyond that the cell heads a whole block of rows
  // Two stacked cells may both lead to the same tall one, which must stand in the row only once.
  if (std::ranges::count(row, &cell) > 0) return;
  row.push_back(&cell);
  const auto follows = [&](const ColourRun& other) { return is_left_neighbour(cell, other); };
  // The cell itself stays in the row, which just does not continue past it.
  if (std::ranges::count_if(cells, follows) > max_neighbours) return;
  for (ColourRun& other : cells) {
    // `band` remains that of the first cell, so a tall cell on the way does not pull in cells
    // above or below it.
    if (follows(other) && other.rect.v_overlap(band) > 0) Collect_row_cells(other, cells, band, row);
  }
}

// A small step in colour along a row is uneven light; a somewhat larger one too, when the next cell steps back.
void smooth_row(const std::vector<ColourRun*>& row) {
  constexpr int same_below = 1000;
  constexpr int different_above = 2000;
  for (std::size_t index = 1; index < row.size(); ++index) {
    RGB8& before = row[index - 1]->colour;
    RGB8& colour = row[index]->colour;
    const int distance = rgb_distance(before, colour);
    if (distance > different_above) continue;
    // The last cell has no next one, so the cell two before it decides. In a row of two there is
    // no witness, and only a step below 1000 is smoothed.
    const ColourRun* witness = index + 1 < row.size() ? row[index + 1] : index >= 2 ? row[index - 2] : nullptr;
    if (distance < same_below || (witness && witness->colour == before)) {
      colour = before;
    } else if (index == 1 && witness && witness->colour == colour) {
      // Here the first cell is the odd one: it is 1500 from the second, say, and the third equals
      // the second.
      before = colour;
    }
  }
}

void Smooth_cell_rows(std::span<ColourRun> cells) {
  for (ColourRun& cell : cells) {
    if (std::ranges::any_of(cells, [&](const ColourRun& other) { return is_left_neighbour(other, cell); })) continue;
    std::vector<ColourRun*> row;
    Collect_row_cells(cell, cells, cell.rect, row);
    smooth_row(row);
  }
}

void colour_table(const CForeground& source, CZone& zone, std::span<const tagRECT> objects) {
  // Only white survives as the table's colour, so consolidation and the comparison at the end have
  // either white or none to work with.
  if (zone.colour != white_colour) zone.colour = no_colour;
  std::vector<ColourRun> cells;
  for (const CELL_INFO& info : zone.table->cells()) {
    const tagRECT area = measuring_area(info).moved(zone.bounds().left, zone.bounds().top);
    const MeasuredColour ground = source.indexes ? measure_cell_ground(source, area, is_turned_text(info.type), objects)
                                                 : MeasuredColour{Cell_black_or_white(source, area), true};
    // Each table cell gets an entry, whatever was measured, because its position here is its
    // number in SetCellColor.
    ColourRun& cell = cells.emplace_back();
    cell.rect = info.rect;
    cell.colour = ground.colour;
    cell.is_one_colour = ground.is_one_colour;
  }
  if (source.indexes) {
    consolidate_cell_colours(source, cells, zone.colour);
    // This comes after consolidation because smooth_row looks for witnesses of exactly equal
    // colour, which the cells of a group have by then.
    Smooth_cell_rows(cells);
  }
  for (int cell = 0; cell < std::ssize(cells); ++cell) {
    const Colour colour = snap_near_gray_color(cells[cell].colour, source.page.isTextualPdf()).packed();
    zone.table->SetCellColor(cell, colour == zone.colour ? no_colour : colour);
  }
}

}  // namespace

void Table_cell_colors(const CForeground& source, CPage& page) {
  std::vector<tagRECT> objects;
  for (const LETTER& letter : page.GetText()) {
    if (letter.code == LETTER::object_code) objects.push_back(letter.rect());
  }
  for (CZone& zone : page.ocr_zones()) {
    if (is_table_zone(zone)) colour_table(source, zone, objects);
  }
  Display_cell_colors(page);
}

}  // namespace zelk
