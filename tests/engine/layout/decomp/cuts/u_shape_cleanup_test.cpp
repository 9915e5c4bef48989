/*
 * Builds text in the shape of a U, of legs or of a ring and checks whether the space between the
 * arms is filled or the arms are cut off. Shape holds the maps and the column cuts, clean changes
 * the maps in place and returns the cuts made, and filled_cells then counts what was added in the
 * gap. The last test does without Shape and compares random maps before and after.
 */
#include "engine/layout/decomp/cuts/u_shape_cleanup.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "engine/layout/decomp/cuts/turned_maps.h"

namespace zelk {
namespace {

constexpr Cell area_bits{CellBit::text, CellBit::undecided, CellBit::text_area};

// Two arms from row 2 on, with a bar above or below or both. Arms of up to 16 rows are short, of more than 6 cuttable.
struct Shape {
  TTBK_INFO maps{{20, 30}};
  RULE_LINE_LIST column_cuts;
  tagRECT gap;

  Shape(int depth, bool bar_above, bool bar_below) : gap{6, 2, 12, 2 + depth} {
    // Each bar is one row thick, the bools counting as 0 or 1. The arms are columns 2 to 6 and 12
    // to 16, left over when the gap of 6 columns is emptied, which must therefore come after this
    // line.
    maps.kinds.set({2, 2 - bar_above, 16, gap.bottom + bar_below}, CellBit::text);
    maps.kinds.fill(gap, {});
    maps.values.fill(maps.kinds.bounds(), 2);
  }

  CUT_RUN_LIST clean(bool turned = false) { return cleanup_u_shaped_regions(maps, column_cuts, area_bits, turned); }
  int filled_cells() const {
    int count = 0;
    maps.kinds.for_each(gap, [&](Cell cell) { count += cell.has(CellBit::text_area); });
    return count;
  }
};

TEST(UShapeCleanup, FillsBetweenShortArms) {
  for (const bool loop : {false, true}) {
    Shape shape(16, loop, true);
    EXPECT_TRUE(shape.clean().empty());
    EXPECT_EQ(shape.filled_cells(), 6 * 16);
  }
  // Legs that are open at the bottom are filled one row less than they are deep, here 9 rows of
  // 10.
  Shape legs(10, true, false);
  EXPECT_TRUE(legs.clean().empty());
  EXPECT_EQ(legs.filled_cells(), 6 * 9);
}

TEST(UShapeCleanup, CutsLongArmsWhereTheyAreNarrowest) {
  Shape u(17, false, true);
  // This leaves the left arm only columns 4 and 5 in row 15, so it is cut there, from 3 to 7, one
  // cell beyond the text on either side. The even right arm is cut in row 18, the last one above
  // the bar.
  u.maps.kinds.fill({2, 15, 4, 16}, {});
  EXPECT_EQ(u.clean(), (CUT_RUN_LIST{{3, 7, 15}, {11, 17, 18}}));
  EXPECT_EQ(u.filled_cells(), 0);
  EXPECT_TRUE(u.maps.kinds.at(4, 15).none());

  // A ring has a bar at both ends, so each arm is cut twice, in the first and the last row of the
  // gap. The comparison also fixes the order of the cuts.
  EXPECT_EQ(Shape(20, true, true).clean(), (CUT_RUN_LIST{{1, 7, 21}, {11, 17, 21}, {11, 17, 2}, {1, 7, 2}}));
}

TEST(UShapeCleanup, DoesNotFillOverNoiseOrAColumnGap) {
  // Noise in the gap forbids filling at either depth. Arms of 6 rows are then left as they are,
  // and arms of 7 are cut.
  for (const int depth : {6, 7}) {
    Shape u(depth, false, true);
    u.maps.kinds.set(8, 3, CellBit::noise);
    EXPECT_EQ(u.clean().size(), depth > 6 ? 2u : 0u);
    EXPECT_EQ(u.filled_cells(), 0);
  }
  Shape legs(10, true, false);
  legs.column_cuts.emplace_back(POLY_SHAPE::vertical_line, F4COORD(9, 1), F4COORD(9, 12), 6.0f);
  EXPECT_EQ(legs.clean().size(), 2u);
  EXPECT_EQ(legs.filled_cells(), 0);
}

TEST(UShapeCleanup, TreatsVerticalTextAndItsCutsInTheTurnedFrame) {
  for (const bool with_cut : {false, true}) {
    Shape legs(10, true, false);
    for (Cell& cell : legs.maps.kinds.cells()) cell.set(CellBit::vertical, cell.any());
    RULE_LINE cut(POLY_SHAPE::vertical_line, {9, 1}, {9, 12}, 6);
    // The cut is turned by the size of the upright map, so this has to come before the maps
    // themselves are turned.
    cut.rotate_right(legs.maps.size());
    if (with_cut) legs.column_cuts.push_back(cut.replicate());
    legs.maps.kinds = rotate_cell_map_right(legs.maps.kinds);
    legs.maps.values = rotate_cell_map_right(legs.maps.values);

    EXPECT_TRUE(legs.clean(true).empty());
    // The gap is given in upright coordinates, so the kinds are turned back before its cells are
    // counted.
    legs.maps.kinds = rotate_cell_map_left(legs.maps.kinds);
    EXPECT_EQ(legs.filled_cells(), with_cut ? 0 : 6 * 9);
    // The column cuts must come back in the frame in which they were handed over.
    for (const RULE_LINE& kept : legs.column_cuts) EXPECT_EQ(kept.start, cut.start);
  }
}

TEST(UShapeCleanup, RemovesTextOnlyAtTheCutsItReports) {
  std::mt19937 random(3);
  for (int trial = 0; trial < 600; ++trial) {
    TTBK_INFO maps({1 + trial % 41, 1 + trial % 67});
    const unsigned text_percent = 30 + random() % 50, value_limit = 1 + random() % 3;
    for (Cell& cell : maps.kinds.cells()) {
      if (random() % 100 < text_percent) cell = CellBit::text;
      if (random() % 100 < trial % 7 * 2u) cell = CellBit::noise;
    }
    for (std::uint8_t& value : maps.values.cells()) value = static_cast<std::uint8_t>(random() % value_limit);

    // The cleanup works on the map in place, so what is expected starts from a copy taken before.
    CellMap expected = maps.kinds;
    RULE_LINE_LIST column_cuts;
    for (const CUT_RUN& cut : cleanup_u_shaped_regions(maps, column_cuts, area_bits, false)) {
      expected.set({cut.x0, cut.row, cut.x1, cut.row + 1}, area_bits, false);
    }
    // Filling may add text_area anywhere, so that bit is left out of the comparison. Any other
    // difference has to lie in a reported cut.
    clear_map_bits(maps.kinds, CellBit::text_area);
    ASSERT_TRUE(maps.kinds == expected) << trial;
  }
}

}  // namespace
}  // namespace zelk
