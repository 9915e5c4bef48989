/*
 * Checks the steps that fill the cell maps and settle them: cleaning, counting, painting clumps,
 * mending separators, spreading text and graphics, merging colour and taking over a text layer.
 * Maps are written and read as rows of letters through map_of and art_of, so that a failure shows
 * as a picture. Where a test gives pixels, one cell stands for 8 of them each way.
 */
#include <gtest/gtest.h>

#include <bit>
#include <string_view>

#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/maps/clump_kinds.h"
#include "engine/layout/decomp/maps/colour_merge.h"
#include "engine/layout/decomp/maps/decisions.h"
#include "engine/layout/decomp/maps/painting.h"
#include "engine/layout/decomp/maps/spreading.h"
#include "tests/support/blocking_lines.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {
namespace {

// One letter for each CellBit; a cell shows its lowest.
constexpr std::string_view legend = "TUNGPahb";

CellMap map_of(const Art& art) {
  CellMap map(I2COORD(art[0].size(), art.size()));
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      // The place of a letter in the legend is the number of its bit, so the legend must keep the
      // order of CellBit. Each letter used has to occur in it, and all rows must be as long as the
      // first.
      if (art[y][x] != '.') map.put(x, y, static_cast<CellBit>(legend.find(art[y][x])));
    }
  }
  return map;
}

Art art_of(const CellMap& map) {
  Art art(map.height());
  for (int y = 0; y < map.height(); ++y) {
    // Counting the trailing zeros gives the lowest bit set, so a cell with both T and G shows as
    // T.
    for (const Cell cell : map.row(y)) art[y] += cell.any() ? legend[std::countr_zero(cell.bits())] : '.';
  }
  return art;
}

TEST(CellMaps, CleaningSettlesConflictsAndKeepsDirections) {
  // In letters of the legend, 0x23 is T, U and a, and only T is left. 0xC5 is T, N, h and b; text
  // against noise becomes U, while h and b stay.
  const std::pair<int, int> cases[] = {{0x23, 0x01}, {0xC5, 0xC2}, {0x1B, 0x10}, {6, 4}, {11, 9}, {13, 8}, {2, 2}};
  for (const auto& [before, after] : cases) {
    CellMap map({1, 1});
    map.put(0, 0, Cell::from_bits(before));
    clean_maps(map);
    EXPECT_EQ(map.at(0, 0).bits(), after) << before;
  }
}

TEST(CellMaps, ARingLeavesOutItsHoleAndWhatIsOffTheMap) {
  const CellMap map = map_of({"TTN", "UTG", "TTT"});
  // The outer box takes in the first two rows and the hole only the middle cell. That leaves T, T
  // and N above and U and G beside the hole, with N and G counted together.
  const CellCounts counts = count_map_cells_in_ring(map, {-50, -50, 100, 15}, {8, 8, 15, 15});
  EXPECT_EQ(counts.text, 2);
  EXPECT_EQ(counts.noise_or_line, 2);
  EXPECT_EQ(counts.undecided, 1);
}

TEST(CellMaps, TextTakesNoCellThatItOnlyGrazesAndAveragesItsSize) {
  TTBK_INFO maps({6, 3}, {100, 200});
  // Relative to the origin of the map this clump runs from 7 to 23. It has a single pixel in
  // column 0, which stays empty, and takes columns 1 and 2.
  paint_clump_cells(*box_clump({107, 200, 123, 208}), MAP_TYPE::text, 10, ClumpCover::by_kind, maps);
  paint_clump_cells(*box_clump({116, 200, 400, 400}), MAP_TYPE::text, 20, ClumpCover::by_kind, maps);
  EXPECT_EQ(art_of(maps.kinds), (Art{".TTTT.", "..TTT.", "......"}));
  EXPECT_EQ(maps.values.at(1, 0), 10);
  // Both clumps cover this cell, so it holds the mean of 10 and 20.
  EXPECT_EQ(maps.values.at(2, 0), 15);
}

TEST(CellMaps, BrokenSeparatorsAreJoinedWhereTheyStandFree) {
  const auto mended = [](const std::string& middle_row) {
    CellMap map = map_of({".P...", ".P...", ".....", middle_row, ".....", ".....", ".P...", ".P..."});
    extrapolate_seps(map);
    return map.at(1, 4).has(CellBit::picture);
  };
  // Text on the line of the separator and on one side of it does not keep the ends from being
  // joined. Text on both sides does, and so does an undecided cell beside it.
  EXPECT_TRUE(mended("TT..."));
  EXPECT_FALSE(mended("TTT.."));
  EXPECT_FALSE(mended("U...."));
}

TEST(CellMaps, TextSpreadsToItsNeighbourUnlessSomethingStandsBetween) {
  const auto spreads = [](const Art& art, bool vertical) {
    CellMap map = map_of(art);
    CellMap turned(map.size().transposed());
    for (int y = 0; y < map.height(); ++y) {
      // For vertical text the same art is transposed, so one drawing serves both directions and
      // the cells are looked up with x and y swapped.
      for (int x = 0; x < map.width(); ++x) turned.put(y, x, map.at(x, y));
    }
    CLUMP_LIST clumps;
    CLUMP& clump = *clumps.push_back(box_clump(vertical ? I2BOX(0, 0, 31, 8) : I2BOX(0, 0, 8, 31)));
    clump.set_map_type(MAP_TYPE::text);
    clump.set_flag(CLUMP_FLAGS::vertical_text, vertical);
    spread_text(300, clumps, vertical ? turned : map, {});
    // Spreading has to stop at the neighbour in column 5 and not go on into the empty cells behind
    // it.
    EXPECT_FALSE((vertical ? turned.at(1, 6) : map.at(6, 1)).any());
    return (vertical ? turned.at(1, 3) : map.at(3, 1)).has(CellBit::text_area);
  };
  for (const bool vertical : {false, true}) {
    EXPECT_TRUE(spreads({"T....T..", "T....T..", "T....T..", "T....T.."}, vertical));
    EXPECT_FALSE(spreads({"T....T..", "T.P..T..", "T....T..", "T....T.."}, vertical));
    // Noise in three of the four rows does not hold the text back, even in row 1, where the result
    // is read. Noise in all four does.
    EXPECT_TRUE(spreads({"TN...T..", "TN...T..", "TN...T..", "T....T.."}, vertical));
    EXPECT_FALSE(spreads({"TN...T..", "TN...T..", "TN...T..", "TN...T.."}, vertical));
  }
}

TEST(CellMaps, OnlyShortClearGapsInGraphicsAreBridged) {
  const auto bridged = [](const std::string& gap) {
    CellMap map = map_of({"G" + gap + "G"});
    spread_nontext(map);
    return map.at(1, 0).has(CellBit::bridged);
  };
  EXPECT_TRUE(bridged(std::string(18, '.')));
  EXPECT_FALSE(bridged(std::string(19, '.')));
  EXPECT_FALSE(bridged("..T.."));
}

TEST(CellMaps, ColourGraphicsStayClearOfTextAndRules) {
  POLY_REGN block(I2BOX(0, 0, 47, 47));
  block.lines.emplace_back(POLY_SHAPE::horizontal_rule, F4COORD(0, 42), F4COORD(24, 42), 2.0f);
  const std::vector<std::uint8_t> all_graphics(7 * 7, Cell(CellBit::graphics).bits());
  CellMap map = map_of({"T......", ".......", ".......", ".......", ".......", ".......", "......."});
  copy_color_map_QORIN_new(map, mirror_color_map(block, all_graphics, map.size()));
  // Graphics keep one cell away from the text in the corner. The rule at y = 42 lies in row 5 and
  // clears columns 0 to 2 there and in row 4. The last row and column stay empty because the block
  // ends at 47, within cell 5.
  EXPECT_EQ(art_of(map), (Art{"T.GGGG.", "..GGGG.", "GGGGGG.", "GGGGGG.", "...GGG.", "...GGG.", "......."}));
}

TEST(CellMaps, TheTextLayerOfAPdfPageDecidesWhatIsText) {
  OutlineTree tree(pixels_from_boxes(100, 40, {{8, 8, 24, 32}, {64, 8, 80, 32}}));
  CLUMP_LIST clumps;
  for (POLY_STEP* outline : tree.outlines()) {
    outline->set_flag(POLY_FLAGS::in_clump);
    clumps.emplace_back(outline);
  }
  CellMap pdf_text(cells_for({100, 40}));
  // The two blocks are alike, so only this cell can tell them apart. It lies in the first block
  // and is enough to make the whole of it text.
  pdf_text.put(1, 1, {CellBit::text, CellBit::undecided});
  TTBK_INFO maps(pdf_text.size());
  // The maps have to be computed before the decision, which settles both the clumps and their
  // cells.
  compute_maps(tree.page().children, clumps, {.dpi = 300, .pdf_text = &pdf_text}, maps);
  decide_maybes_PDF(clumps, maps);
  EXPECT_EQ(clumps.front()->map_type(), MAP_TYPE::text);
  EXPECT_EQ(clumps.back()->map_type(), MAP_TYPE::graphics);
  EXPECT_EQ(art_of(maps.kinds)[2], ".TT.....GG....");
}

}  // namespace
}  // namespace zelk::test
