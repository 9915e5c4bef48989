// The steps that turn the patches of a palette page into boxes and graphics.
#include <gtest/gtest.h>

#include "engine/layout/pdf/palette_outlines.h"
#include "engine/layout/pdf/tree/colour_bands.h"
#include "engine/layout/pdf/tree/graphics_cleanup.h"
#include "engine/layout/pdf/tree/graphics_joining.h"
#include "engine/layout/pdf/tree/image_boxes.h"
#include "engine/layout/pdf/tree/region_retyping.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "engine/layout/pdf/zones/map_regions.h"
#include "tests/support/outline_trees.h"
#include "tests/support/outlines.h"

namespace zelk::test {
namespace {

using enum REGN_TYPE;
using TypedBoxes = std::vector<std::pair<REGN_TYPE, I2BOX>>;

// The parent owns the new region. The reference stays good until a step removes or replaces that
// region, so tests keep it only for regions that survive.
POLY_REGN& add_region(POLY_BASE& parent, REGN_TYPE type, const I2BOX& box) {
  return *parent.add_child(std::make_unique<POLY_REGN>(box, type));
}

// Lists direct children only and passes over plain outlines, so a nested region shows up only when
// its own parent is asked.
TypedBoxes regions_in(const POLY_BASE& parent) {
  TypedBoxes found;
  for (const POLY_REGN& region : only<POLY_REGN>(parent.children)) found.emplace_back(region.type, region.box);
  return found;
}

// Paper of colour 9 with rectangles painted on it, and the paper lifted.
std::unique_ptr<OutlineTree> traced_patches(const std::vector<std::pair<tagRECT, int>>& patches) {
  PIXELS pixels(600, 600, 8);
  pixels.fill(9);
  // Patches are painted in the order given, so a later one covers an earlier one and can lie
  // inside it.
  for (const auto& [rect, colour] : patches) pixels.fill(rect, colour);
  auto tree = std::make_unique<OutlineTree>(pixels);
  set_page_color(tree->list(), tree->pixels(), find_page_background_color(tree->pixels()));
  return tree;
}

// The tree must be declared before root, because members are initialised in that order and root
// refers to the page inside the tree.
struct BlankPage {
  OutlineTree tree{PIXELS(1000, 1000, 1)};
  POLY_REGN& root = tree.page();
};

TEST(PaletteTree, AThinFrameIsOneBoxWithItsFillingAndAThickOneIsTwo) {
  for (const int thickness : {10, 30}) {
    constexpr tagRECT frame{100, 100, 400, 300};
    const auto tree = traced_patches({{frame, 1}, {frame.grown(-thickness, -thickness), 2}});
    make_page_image_boxes(tree->list(), tree->pixels());
    ASSERT_EQ(regions_in(tree->page()), (TypedBoxes{{BOXR, to_box(frame)}}));
    const POLY_REGN& box = *tree->page().children.front()->as<POLY_REGN>();
    EXPECT_EQ(tree->page().color(), 9);
    // At 10 pixels the frame becomes the border of one box that has the colour of the filling, 2,
    // with 1 as border colour. At 30 the outer rectangle is a box of colour 1 without a frame, and
    // the filling is a region of its own inside it.
    EXPECT_EQ(box.color(), thickness == 10 ? 2 : 1);
    EXPECT_EQ(frame_thickness(box), thickness == 10 ? 10 : 0);
    EXPECT_EQ(box.border_colour, thickness == 10 ? 1 : no_outline_color);
    EXPECT_EQ(regions_in(box).size(), thickness == 10 ? 0u : 1u);
  }
}

TEST(PaletteTree, ASteppedTintInABoxIsDissolvedAndNestedPatchesGo) {
  const auto tree = traced_patches({{{10, 10, 590, 590}, 1},
                                    {{50, 50, 550, 200}, 2},
                                    {{50, 200, 200, 550}, 2},
                                    {{60, 60, 90, 90}, 3},
                                    {{70, 70, 80, 80}, 4}});
  make_page_image_boxes(tree->list(), tree->pixels());
  // The two rectangles of colour 2 form one stepped shape with patch 3 inside it, and patch 4
  // inside that. Dissolving the step first hands patch 3 up to the box; the next call then takes
  // away patch 4.
  dissolve_frame_outlines(tree->list(), tree->pixels());
  remove_nested_outlines(tree->list(), 8);
  const POLY_BASE& box = *tree->page().children.front();
  ASSERT_TRUE(box.children.has_one_member());
  EXPECT_EQ(box.children.front()->box, I2BOX(60, 60, 90, 90));
  EXPECT_TRUE(box.children.front()->children.empty());
}

TEST(PaletteTree, TenStackedBarsAreAPattern) {
  for (const int count : {9, 10}) {
    std::vector<std::pair<tagRECT, int>> bars;
    // Bars are 10 wide and start 18 apart, which leaves gaps of 8. Nine of them stay unmarked and
    // the tenth makes all of them a pattern.
    for (int bar = 0; bar < count; ++bar) bars.push_back({tagRECT{50, 50, 60, 250}.moved(18 * bar, 0), 1});
    const auto tree = traced_patches(bars);
    mark_bar_pattern_outlines(tree->list(), tree->pixels());
    for (const POLY_STEP* bar : tree->outlines()) EXPECT_EQ(bar->flag(POLY_FLAGS::pattern), count == 10);
  }
}

TEST(PaletteTree, ThousandsOfPinholesAreAHalftone) {
  PIXELS screen(320, 320, 1);
  screen.fill(1);
  // Makes 6241 holes of 3 by 3 pixels, 4 apart, so walls one pixel wide stand between them. The
  // mark must reach both the outer outline and its holes.
  for (int dot = 0; dot < 79 * 79; ++dot) screen.fill(tagRECT{1, 1, 4, 4}.moved(dot % 79 * 4, dot / 79 * 4), 0);
  OutlineTree tree(screen);
  mark_halftone_outlines(tree.list(), tree.pixels());
  EXPECT_TRUE(tree.outline().flag(POLY_FLAGS::pattern));
  EXPECT_TRUE(tree.outline().children.front()->flag(POLY_FLAGS::pattern));
}

TEST(PaletteTree, ThinBandsAreAGradientAndWideOnesAreNot) {
  for (const int band_height : {5, 25}) {
    const CImage indexes({100, 200}, {}, 8);
    CImage colours({100, 200}, {}, 24);
    // Filling 300 bytes covers 100 pixels of three channels. Neighbouring bands differ by one
    // level in each channel: 40 bands at a height of 5, and 8 bands at 25. A true result means
    // real colour areas, a false one a gradient.
    for (int y = 0; y < 200; ++y) std::fill_n(colours.row(y), 300, y / band_height);
    EXPECT_EQ(colour_transition_test(indexes, colours, colours.bounds(), 0), band_height == 25);
  }
}

TEST(PaletteTree, AGridFallsIntoBoxesUnlessItIsAPictureFrame) {
  for (const std::size_t cells : {6, 8, 10}) {
    BlankPage page;
    POLY_REGN& grid = add_region(page.root, CTAB, {0, 0, 1000, 100});
    for (int x = 0; x < 100 * int(cells); x += 100) add_region(grid, CELL, {x, 0, x + 100, 100});
    retype_cells(page.tree.list(), automatic_page);
    const TypedBoxes regions = regions_in(page.root);
    // Six or ten cells each become a box directly under the page, and the grid itself is gone. The
    // row of eight is taken as a picture and leaves one graphic in place of the grid.
    EXPECT_EQ(regions.size(), cells == 8 ? 1 : cells);
    EXPECT_EQ(regions.back().first, cells == 8 ? GRPH : BOXR);
  }
}

TEST(PaletteTree, BoxesOfGraphicsAndStacksOfBarsBecomeGraphics) {
  BlankPage page;
  add_region(add_region(page.root, BOXR, {0, 0, 200, 200}), GRPH, {20, 20, 180, 180});
  // The first box is filled to 64 percent by its graphic (160 by 160 in 200 by 200) and turns into
  // one. Here the graphic covers 1 percent, so the box stays.
  add_region(add_region(page.root, BOXR, {300, 0, 500, 200}), GRPH, {320, 20, 340, 40});
  // Four bars of height 40 with gaps of 20 run from 400 to 620, which is the box of the graphic
  // they become.
  for (int y = 400; y < 640; y += 60) add_region(page.root, BOXR, {0, y, 300, y + 40});
  retype_box_regions_by_content(CPage(), page.tree.list());
  group_small_boxes_into_graphics(CPage(), page.tree.list());
  EXPECT_EQ(regions_in(page.root),
            (TypedBoxes{{GRPH, {0, 0, 200, 200}}, {BOXR, {300, 0, 500, 200}}, {GRPH, {0, 400, 300, 620}}}));
}

TEST(PaletteTree, NeighbouringGraphicsJoinUnlessThatTakesInText) {
  for (const bool with_text : {false, true}) {
    BlankPage page;
    add_region(page.root, GRPH, {0, 0, 100, 300});
    add_region(page.root, GRPH, {108, 0, 300, 100});
    // The text touches neither graphic but lies within the box that would hold both, {0, 0, 300,
    // 300}, and that alone must keep them apart.
    if (with_text) add_region(page.root, TEXT, {150, 150, 400, 250});
    join_graphic_regions(page.tree.list());
    EXPECT_EQ(regions_in(page.root).size(), with_text ? 3u : 1u);
    EXPECT_EQ(regions_in(page.root)[0].second.right, with_text ? 100 : 300);
  }
}

TEST(PaletteTree, RulesJoinTheGraphicUnderThemAndFrameTheBoxBetweenThem) {
  BlankPage page;
  const auto add_rule = [&](const I2BOX& box) {
    RULE_LINE& line =
        *page.root.lines.emplace_back(POLY_SHAPE::horizontal_line, box.min_corner(), box.max_corner(), 3.0f);
    line.box = box;
    // The rule refers to an outline that the page owns. The colour set on that outline is what the
    // framed box later takes as its border colour.
    line.members.push_back(page.root.add_child(rectangle_outline(box)));
    line.members.front()->set_color(5);
  };
  add_region(page.root, GRPH, {100, 100, 400, 300});
  // Lies 4 pixels above the graphic and sticks out 5 at each side, so the joined box grows to {95,
  // 93, 405, 300}.
  add_rule({95, 93, 405, 96});
  const POLY_REGN& box = add_region(page.root, BOXR, {500, 500, 800, 700});
  for (const I2BOX side : {I2BOX{500, 497, 800, 500}, {500, 700, 800, 703}, {497, 500, 500, 700}, {800, 500, 803, 700}})
    add_rule(side);

  join_graphics_with_rule_lines(page.tree.list());
  frame_boxes_from_rule_lines(page.tree.list());
  EXPECT_EQ(regions_in(page.root), (TypedBoxes{{GRPH, {95, 93, 405, 300}}, {BOXR, {497, 497, 803, 703}}}));
  // Of five rules the one above the graphic is used up, while the four around the box remain in
  // the list even though they now also form its frame.
  EXPECT_EQ(page.root.lines.size(), 4);
  EXPECT_EQ(box.border_colour, 5);
  EXPECT_EQ(frame_thickness(box), 3);
}

TEST(PaletteTree, GraphicsAreMergedFlattenedAndWeeded) {
  BlankPage page;
  add_region(add_region(page.root, GRPH, {0, 0, 500, 500}), PICT, {10, 10, 90, 90});
  // Overlaps the first graphic by 40 columns, so both become {0, 0, 560, 500}.
  add_region(page.root, GRPH, {460, 0, 560, 100});
  add_region(page.root, GRPH, {700, 0, 710, 10});
  add_region(add_region(page.root, TEXT, {0, 600, 500, 700}), GRPH, {50, 620, 90, 660});
  POLY_REGN& strip = add_region(page.root, GRPH, {0, 800, 200, 808});
  // Five dashes of 20 pixels with gaps of 20 fill the strip, which must end as a single dashed
  // rule and no longer as a graphic.
  for (int x = 0; x < 200; x += 40) strip.add_child(rectangle_outline({x, 802, x + 20, 806}));

  POLY_BASE_LIST& tree = page.tree.list();
  merge_overlapping_graphics(tree);
  flatten_nested_graphics(tree);
  lift_regions_out_of_outlines(tree);
  dash_strips_to_rule_lines(tree);
  remove_tiny_graphics(tree);
  EXPECT_EQ(regions_in(page.root),
            (TypedBoxes{{GRPH, {0, 0, 560, 500}}, {TEXT, {0, 600, 500, 700}}, {GRPH, {50, 620, 90, 660}}}));
  // The picture that lay inside the first graphic must not survive as its child.
  EXPECT_TRUE(page.root.children.front()->children.empty());
  ASSERT_TRUE(page.root.lines.has_one_member());
  EXPECT_EQ(page.root.lines.front()->dash_kind, DashKind::dashed);
}

TEST(PaletteTree, BridgesOverTextGoUnlessTheyHangOnAGraphic) {
  CellMap map({20, 2});
  map.set({8, 0, 10, 2}, CellBit::text);
  map.set({5, 0, 13, 2}, CellBit::bridged);
  // This cell touches the left end of the bridge in the lower row only. The rows are judged apart:
  // the upper bridge goes, and the lower one keeps all 8 cells, columns 5 to 12.
  map.set(4, 1, CellBit::graphics);
  tidy_map_marks(map);
  EXPECT_EQ(count_cells(map, {0, 0, 20, 1}, text_margin_bit), 6);
  EXPECT_EQ(count_cells(map, {0, 0, 20, 1}, CellBit::bridged), 0);
  EXPECT_EQ(count_cells(map, {0, 1, 20, 2}, CellBit::bridged), 8);
}

}  // namespace
}  // namespace zelk::test
