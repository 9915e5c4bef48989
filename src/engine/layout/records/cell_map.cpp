// Passes over a whole cell map.

#include "engine/layout/records/cell_map.h"

#include <array>

namespace zelk {
namespace {

using enum CellBit;

constexpr Cell kind_bits{text, undecided, noise, graphics, picture};

// Picture beats everything, and graphics beats all but text, which stays beside it unless noise is
// there too. Text with noise becomes undecided, whereas text with undecided becomes text.
constexpr Cell settled_kind(Cell kinds) {
  if (kinds.has(picture)) return picture;
  if (kinds.has(graphics)) return kinds.has(text) && !kinds.has(noise) ? Cell{graphics, text} : Cell{graphics};
  if (kinds.has(noise)) return kinds.has(text) ? undecided : noise;
  return kinds.has(text) ? text : kinds;
}

// Worked out once for each of the 32 combinations of the five kind bits, so that a pass over a map
// needs only a lookup.
constexpr auto settled_kinds = [] {
  std::array<Cell, kind_bits.bits() + 1> table;
  for (std::size_t bits = 0; bits < table.size(); ++bits) table[bits] = settled_kind(Cell::from_bits(bits));
  return table;
}();

}  // namespace

void clean_maps(CellMap& map) {
  // text_area is in neither mask, so it drops out here.
  for (Cell& cell : map.cells()) cell = (cell & Cell{horizontal, vertical}) | settled_kinds[(cell & kind_bits).bits()];
}

void clear_map_bits(CellMap& map, Cell bits) { map.set(map.bounds(), bits, false); }

void clear_spread_mark_off_lines(CellMap& map, const ValueMap& line_map) {
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      // Cells beyond the edge of `line_map` read as 0 and so count as off the lines.
      if (line_map.at(x, y) == 0 && !map.at(x, y).has_any({text, vertical})) map.set(x, y, text_area, false);
    }
  }
}

CellMap extract_vertical_marks(CellMap& map, Cell mask) {
  CellMap turned(map.size().transposed());
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      if (!map.at(x, y).has(vertical)) continue;
      // The copy must come before the bits are cleared. In a map 10 cells wide, (2, 5) goes to (5,
      // 7).
      turned.put(y, map.width() - 1 - x, map.at(x, y) & mask);
      map.set(x, y, mask, false);
    }
  }
  return turned;
}

void merge_vertical_marks(CellMap& map, const CellMap& turned, Cell mask) {
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      // Marks that were added in the turned map arrive here even where the cell was not vertical.
      const Cell merged = map.at(x, y) | turned.at(y, map.width() - 1 - x);
      map.put(x, y, merged.has_any(mask) ? merged : merged.without(vertical));
    }
  }
}

CellCounts count_map_cells_in_ring(const CellMap& map, const tagRECT& outer, const I2BOX& inner) {
  const tagRECT ring = map.cells_touched(outer);
  const tagRECT hole = map.cells_touched(to_rect(inner)) & ring;
  CellCounts counts;
  const auto count = [&](const tagRECT& range) { map.for_each(range, [&](Cell cell) { counts.add(cell); }); };
  if (hole.is_empty()) {
    count(ring);
    return counts;
  }
  // The four strips do not overlap, so no cell counts twice: a ring of 10 x 10 cells with a 3 x 3
  // hole at (3, 3) gives 30 + 9 + 12 + 40 = 91.
  count({ring.left, ring.top, ring.right, hole.top});
  count({ring.left, hole.top, hole.left, hole.bottom});
  count({hole.right, hole.top, ring.right, hole.bottom});
  count({ring.left, hole.bottom, ring.right, ring.bottom});
  return counts;
}

}  // namespace zelk
