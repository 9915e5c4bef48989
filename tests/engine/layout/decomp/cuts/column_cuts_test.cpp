/*
 * Draws small maps of text cells by hand, has regions traced from them and cut, and compares the
 * boxes that come out with the blocks that went in. text_maps builds the kinds and values, and
 * pieces runs the trace, the cutting and a second trace; tests that need other cell bits, the cuts
 * themselves or their scores take these steps on their own. Regions and map go through the cutting
 * together and have to agree afterwards, so a region list must be traced from the same map that is
 * passed with it.
 */
#include "engine/layout/decomp/cuts/column_cuts.h"

#include <gtest/gtest.h>

#include <random>
#include <utility>
#include <vector>

#include "engine/layout/decomp/cuts/cut_closing.h"
#include "engine/layout/decomp/cuts/cut_measures.h"
#include "engine/layout/decomp/cuts/graphics_cuts.h"
#include "engine/layout/decomp/cuts/region_cells.h"
#include "engine/layout/decomp/regions/cell_tracing.h"

namespace zelk {
namespace {

using Boxes = std::vector<I2BOX>;

// One spread text area with blocks of text in it.
TTBK_INFO text_maps(const I2BOX& area, const Boxes& blocks) {
  // Two spare cells on the right and below keep the area off those edges of the map. On the left
  // and at the top it may touch the edge, since many of the areas start at 0.
  TTBK_INFO maps({area.right + 2, area.bottom + 2});
  maps.kinds.set(to_rect(area), CellBit::text_area);
  for (const I2BOX& block : blocks) {
    // Setting a bit leaves the others in place, so these cells are text and text_area at once,
    // while the gaps between blocks are text_area alone. The value 5 is the text size that the gap
    // widths in the tests are chosen for.
    maps.kinds.set(to_rect(block), CellBit::text);
    maps.values.fill(to_rect(block), 5);
  }
  return maps;
}

Boxes cell_boxes(POLY_BASE_LIST regions, const CellMap& map) {
  // Sorting by top and then left makes the result independent of the order in which regions were
  // traced or split off, so it can be compared with a plain list.
  regions.sort_by([](const POLY_BASE& region) { return std::pair(region.box.top, region.box.left); });
  Boxes boxes;
  for (const POLY_BASE& region : regions) boxes.push_back(cell_box(region, map));
  return boxes;
}

Boxes pieces(TTBK_INFO maps, const ColumnCutOptions& options = {}) {
  POLY_BASE_LIST regions = find_text_regions(maps.kinds, true);
  RULE_LINE_LIST cuts;
  decolumn_text_regions(regions, maps, cuts, options);
  const Boxes boxes = cell_boxes(std::move(regions), maps.kinds);
  // A cut must part the regions in the list and the cells in the map alike. Tracing the cut map
  // afresh shows whether the two still tell the same story.
  EXPECT_EQ(boxes, cell_boxes(find_text_regions(maps.kinds, false), maps.kinds));
  return boxes;
}

// Six empty rows, 12 to 18, lie under the title and four empty columns between the text columns.
// With single_column the title still comes off, but the three columns stay one box from 2 to 190.
TEST(ColumnCuts, PartsATitleFromTheColumnsBelowIt) {
  const I2BOX area(2, 2, 190, 200), title(2, 2, 190, 12);
  const Boxes blocks{title, {2, 18, 62, 200}, {66, 18, 126, 200}, {130, 18, 190, 200}};
  EXPECT_EQ(pieces(text_maps(area, blocks)), blocks);
  EXPECT_EQ(pieces(text_maps(area, blocks), {.single_column = true}), (Boxes{title, {2, 18, 190, 200}}));
}

TEST(ColumnCuts, AGapMustBeWideForItsLengthAndTheSizeOfTheText) {
  struct Case {
    I2BOX first, second;
    bool parted;
  };
  // With text of size 5, a gap across 60 cells parts at 5 rows and not at 4. Between columns, 2
  // cells are enough over a length of 200, whereas over a length of 10 a gap of 3 is too narrow
  // and one of 15 is enough.
  const Case cases[] = {
      {{0, 0, 60, 20}, {0, 25, 60, 45}, true},    {{0, 0, 60, 20}, {0, 24, 60, 44}, false},
      {{0, 0, 60, 200}, {62, 0, 120, 200}, true}, {{0, 0, 60, 10}, {63, 0, 120, 10}, false},
      {{0, 0, 60, 10}, {75, 0, 120, 10}, true},
  };
  for (const auto& [first, second, parted] : cases) {
    const Boxes expected = parted ? Boxes{first, second} : Boxes{first | second};
    EXPECT_EQ(pieces(text_maps(first | second, {first, second})), expected) << second.left << "," << second.top;
  }
}

// The white beside the picture ends in a space of the line below it.
TEST(ColumnCuts, ALineThatReachesUnderAPictureStaysWhole) {
  const I2BOX beside_picture(62, 0, 120, 60), under_picture(0, 60, 120, 66);
  TTBK_INFO maps = text_maps(under_picture, {beside_picture, {0, 60, 60, 66}, {62, 60, 120, 66}});
  // text_maps made only the bottom line a text area, so the block beside the picture has to be
  // added here. The two form an L whose space at columns 60 to 62 runs on upward as the left edge
  // of the block.
  maps.kinds.set(to_rect(beside_picture), CellBit::text_area);
  EXPECT_EQ(pieces(std::move(maps)), Boxes{beside_picture | under_picture});
}

// Two words a line in each column.
Boxes lines_of_two_columns(int gap, int space, int lines) {
  Boxes words;
  for (int line = 0; line < lines; ++line) {
    // The shift of 0, 5 or 10 keeps the spaces within a column from lining up: a space of 5 lies
    // at 20 to 25, then 25 to 30, then 30 to 35. Only the gap after cell 60 runs straight through
    // all lines.
    const int y = 6 * line, shift = 5 * (line % 3);
    for (const int column : {0, 60 + gap}) {
      words.push_back({column, y, column + 20 + shift, y + 5});
      words.push_back({column + 20 + shift + space, y, column + 60, y + 5});
    }
  }
  return words;
}

// As in a typewriter paragraph, where those of a justified line are wide. The gap between two columns may be as narrow,
// but most spaces are narrower, or it goes on for more lines.
TEST(ColumnCuts, SpacesThatStandUnderEachOtherPartNoColumns) {
  const struct {
    int gap;
    int space;
    int lines;
    std::size_t columns;
  } cases[] = {{4, 2, 4, 2}, {4, 5, 4, 1}, {7, 2, 4, 2}, {7, 8, 4, 1}, {4, 5, 20, 2}, {7, 8, 20, 2}};
  // A gap of 4 among spaces of 2 parts the columns after 4 lines. Among spaces of 5 it does not,
  // until it goes on for 20 lines, which is 120 rows in place of 24.
  for (const auto& [gap, space, lines, columns] : cases) {
    const I2BOX area(0, 0, 120 + gap, 6 * lines);
    EXPECT_EQ(pieces(text_maps(area, lines_of_two_columns(gap, space, lines))).size(), columns)
        << gap << " " << space << " " << lines;
  }
}

// Five words a line, all under each other. A gap as wide as the text is high makes columns of them.
TEST(ColumnCuts, EntriesThatAreWordedAlikeStayWhole) {
  for (const int widest_gap : {3, 8}) {
    Boxes words;
    for (int y = 0; y < 120; y += 6) {
      for (int word = 0; word < 5; ++word) {
        // Words are 20 wide and start 23 apart, which leaves gaps of 3. The last two words move
        // right by widest_gap - 3, so for 8 the third word ends at 66 and the fourth starts at 74,
        // while the other gaps stay at 3.
        const int x = 23 * word + (word > 2 ? widest_gap - 3 : 0);
        words.push_back({x, y, x + 20, y + 5});
      }
    }
    const I2BOX area(0, 0, words.back().right, 120);
    EXPECT_EQ(pieces(text_maps(area, words)).size() == 1, widest_gap == 3);
  }
}

// The second of two lines has its words elsewhere, but for the last. If all lines are alike, that makes a table.
TEST(ColumnCuts, EntriesOfTwoLinesThatAreWordedAlikeStayWhole) {
  // The gaps of the first line lie at 20, 40, 55 and 70, those of the second at 12, 34, 48 and 70.
  // When the lines alternate, only the gap from 70 to 75 runs through them all; when each line is
  // like the first, all four do.
  const Boxes first{{0, 0, 20, 5}, {23, 0, 40, 5}, {43, 0, 55, 5}, {58, 0, 70, 5}, {75, 0, 100, 5}};
  const Boxes second{{0, 0, 12, 5}, {15, 0, 34, 5}, {37, 0, 48, 5}, {51, 0, 70, 5}, {75, 0, 100, 5}};
  for (const bool in_entries : {true, false}) {
    Boxes words;
    for (int line = 0; line < 20; ++line) {
      for (const I2BOX& word : in_entries&& line % 2 == 1 ? second : first) {
        words.push_back({word.left, 6 * line, word.right, 6 * line + 5});
      }
    }
    EXPECT_EQ(pieces(text_maps({0, 0, 100, 120}, words)).size() == 1, in_entries);
  }
}

// Spread text may have joined the two columns in but a few lines.
TEST(ColumnCuts, AGapThatGoesOnBeyondTheRegionPartsColumns) {
  for (const int bottom : {0, 120}) {
    const I2BOX joined(0, bottom, 124, bottom + 24);
    TTBK_INFO maps = text_maps(joined, lines_of_two_columns(4, 5, bottom / 6 + 4));
    for (const int column : {0, 64}) {
      // The separate column areas stop one row short of the joined one, at row 119, so that they
      // do not become part of its region. The text in them carries the gap on for 20 more lines
      // above the 4 joined ones.
      if (bottom > 0) maps.kinds.set({column, 0, column + 60, bottom - 1}, CellBit::text_area);
    }
    // The last box in sorted order is the joined area itself as long as it is uncut, and its
    // right-hand piece once it has been cut.
    EXPECT_EQ(pieces(std::move(maps)).back() == joined, bottom == 0);
  }
}

TEST(ColumnCuts, VerticalTextIsCutInItsOwnDirection) {
  const Boxes blocks{{1, 3, 21, 63}, {26, 3, 56, 63}};
  TTBK_INFO maps = text_maps({1, 3, 56, 63}, blocks);
  for (const I2BOX& block : blocks) maps.kinds.set(to_rect(block), CellBit::vertical);
  POLY_BASE_LIST regions = find_text_regions(maps.kinds, true);
  RULE_LINE_LIST cuts;
  // The ordinary pass must leave vertical text alone, so the same regions and maps can go on to
  // the vertical pass below.
  decolumn_text_regions(regions, maps, cuts, {});
  EXPECT_TRUE(cuts.empty());

  decolumn_vertical_text_regions(regions, maps, cuts, {});
  EXPECT_EQ(cell_boxes(std::move(regions), maps.kinds), blocks);
  EXPECT_EQ(cell_boxes(find_text_regions(maps.kinds, false), maps.kinds), blocks);
  ASSERT_EQ(cuts.size(), 1);
  EXPECT_EQ(cuts.front()->shape, POLY_SHAPE::vertical_line);
  // The cut comes back in the frame of the unturned map. It runs down the middle of the gap from
  // 21 to 26, hence x = 23.5, over the full height of the blocks.
  EXPECT_EQ(cuts.front()->start, F4COORD(23.5, 3));
  EXPECT_EQ(cuts.front()->end, F4COORD(23.5, 63));
}

TEST(ColumnCuts, OpenCutsGoUnlessTheyAreStrongColumnGaps) {
  const I2BOX box(0, 0, 300, 300);
  CellGrid<std::int8_t> text(box.size());
  text.fill(text.bounds(), 1);
  // The field only points at the cells of text, so it sees the bands that are emptied after this
  // line, and text has to outlive it.
  const CutField field{.stride = box.width(), .text = text.cells().data(), .flags = {}};
  CutLists cuts;
  const auto add = [&](POLY_SHAPE shape, F4COORD from, F4COORD to, float width) {
    RULE_LINE* cut = (from.y == to.y ? cuts.horizontal : cuts.vertical).emplace_back(shape, from, to, width);
    cut->search_divisor = 1;
    cut->density = 1;
    cut->text_value = 5;
    cut->band_count = 0;
    const CellSpan extent = cut_extent(*cut), band = cut_band(*cut);
    text.fill(along(axis_of(*cut), tagRECT{extent.start, band.start, extent.end, band.end}), 0);
    return cut;
  };
  add(POLY_SHAPE::horizontal_line, {20, 10}, {80, 10}, 6);
  // This cut starts at the edge of the box and ends 3 cells beyond the vertical cut at x = 100, so
  // it counts as closed and is trimmed back to 100. The first and the last cut end in the open and
  // are dropped; the strong one does too, but is kept for its score.
  const RULE_LINE* closed = add(POLY_SHAPE::horizontal_line, {0, 100}, {103, 100}, 6);
  const RULE_LINE* strong = add(POLY_SHAPE::vertical_line, {100, 50}, {100, 250}, 2);
  add(POLY_SHAPE::vertical_line, {200, 20}, {200, 40}, 6);
  EXPECT_EQ(vertical_cut_score(*strong, box, field), 41);

  check_cut_lists(cuts, box, field, false);
  ASSERT_EQ(cuts.horizontal.size(), 1);
  ASSERT_EQ(cuts.vertical.size(), 1);
  EXPECT_EQ(closed->end.x, 100);
  // The two remaining cuts cross at (100, 100), so the vertical one becomes two that meet at y =
  // 100. The second call finds nothing left to split.
  EXPECT_TRUE(split_crossing_cuts(cuts, box, field));
  EXPECT_EQ(strong->end.y, 100);
  EXPECT_EQ(cuts.vertical.back()->start.y, 100);
  EXPECT_FALSE(split_crossing_cuts(cuts, box, field));
}

TEST(ColumnCuts, NeverTakeTextOutOfItsArea) {
  // The fixed seed gives the same maps on every run, so a failing trial can be repeated.
  std::mt19937 random(7);
  const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
  int cut_count = 0;
  for (int trial = 0; trial < 60; ++trial) {
    const I2BOX area(0, 0, 20 + below(80), 20 + below(80));
    TTBK_INFO maps = text_maps(area, {});
    for (int i = 0; i < 25; ++i) {
      const tagRECT block = tagRECT{0, 0, 1 + below(30), 1 + below(20)}.moved(below(area.right), below(area.bottom));
      // Both bits are set together, so the rule that text lies in a text area holds before the
      // cutting. A block starts inside the area but may reach past the edge of the map.
      maps.kinds.set(block, {CellBit::text, CellBit::text_area});
      maps.values.fill(block, static_cast<std::uint8_t>(below(6)));
    }
    POLY_BASE_LIST regions = find_text_regions(maps.kinds, true);
    RULE_LINE_LIST cuts;
    decolumn_text_regions(regions, maps, cuts, {});
    cut_count += cuts.size();
    for (const Cell cell : maps.kinds.cells()) ASSERT_TRUE(!cell.has(CellBit::text) || cell.has(CellBit::text_area));
    for (const RULE_LINE& cut : cuts) {
      ASSERT_TRUE(I2BOX({}, maps.size()).contains(I2BOX(cut.start.truncated(), cut.end.truncated())));
    }
  }
  // Without any cuts the checks above would pass and prove nothing.
  EXPECT_GT(cut_count, 0);
}

TEST(GraphicsCuts, PartGraphicsAtWideEmptyBands) {
  struct Case {
    I2BOX first, second;
    int regions;
  };
  // A band of 4 empty rows parts graphics and one of 3 does not; between columns it takes 6 cells,
  // not 5. Even a gap of 15 parts nothing if the graphics are only 10 high, but does at 11.
  const Case cases[] = {
      {{0, 0, 20, 5}, {0, 9, 20, 15}, 2},  {{0, 0, 20, 5}, {0, 8, 20, 15}, 1},  {{0, 0, 5, 20}, {11, 0, 20, 20}, 2},
      {{0, 0, 5, 20}, {10, 0, 20, 20}, 1}, {{0, 0, 5, 11}, {20, 0, 30, 11}, 2}, {{0, 0, 5, 10}, {20, 0, 30, 10}, 1},
  };
  for (const auto& [first, second, regions] : cases) {
    CellMap map({32, 32});
    // The whole joint box is bridged first, so that both graphics start as one region held
    // together by the bridged cells in the gap.
    map.set(to_rect(first | second), CellBit::bridged);
    for (const I2BOX& graphic : {first, second}) map.set(to_rect(graphic), CellBit::graphics);
    decolumn_regions(outline_map_cells_to_regions(map), map, CellBit::graphics, CellBit::bridged);
    EXPECT_EQ(outline_map_cells_to_regions(map).size(), regions) << second.left << "," << second.top;
  }
}

}  // namespace
}  // namespace zelk
