/*
 * Traces bitmaps into outline trees and checks the trees by rendering them back, by measuring
 * their ink and by looking at their nesting. Random images cover the general round trip, and
 * hand-made ones cover regions, zones and palette colours. A tree hangs below a page region: black
 * outlines contain holes, and holes contain black again. Where regions are laid out beforehand,
 * they have to be in the tree before complete_outline_tree() runs, since they decide where ink is
 * traced.
 */
#include "engine/geometry/region/trace_page.h"

#include <gtest/gtest.h>

#include <random>

#include "host/page/page.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {
namespace {

Art random_art(std::mt19937& random) {
  // Drawn once per image, so the rounds range from blank art at 0 to nearly solid art at 99.
  const auto density = random() % 100;
  Art art(1 + random() % 40, std::string(1 + random() % 90, '.'));
  for (std::string& row : art) {
    for (char& pixel : row) pixel = random() % 100 < density ? '#' : '.';
  }
  return art;
}

int ink_of(const Art& art) {
  int ink = 0;
  for (const std::string& row : art) ink += static_cast<int>(std::ranges::count(row, '#'));
  return ink;
}

// Of the outlines traced directly in a region.
int traced_ink(const POLY_BASE& region) {
  int ink = 0;
  // The full area has to allow for what is nested, so that a ring with a dot counts its real
  // pixels. Child regions are skipped here and their ink is measured separately.
  for (const POLY_STEP& outline : only<POLY_STEP>(region.children)) ink += outline.full_area();
  return ink;
}

TEST(TracePage, RandomBitmapsComeBackInBothPolarities) {
  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    const Art art = random_art(random);
    PIXELS pixels = pixels_from_art(art);
    // The expected art stays the same after invert(): it changes which pixel value stands for ink,
    // not the picture.
    if (round % 2) pixels.invert();
    OutlineTree tree(pixels);

    ASSERT_EQ(art_of(render_tree(tree.page(), pixels.x_size(), pixels.y_size())), art);
    ASSERT_EQ(traced_ink(tree.page()), ink_of(art));
    for (POLY_STEP* top : tree.outlines()) {
      for_each_in_tree(*top, [](const POLY_BASE& outline) {
        EXPECT_FALSE(outline.flag(POLY_FLAGS::invalid));
        // The outermost outlines have the page as parent, which is no step outline, so they must
        // not be holes.
        EXPECT_EQ(outline.is_hole(), outline.parent->is_step() && !outline.parent->is_hole());
      });
    }
  }
}

TEST(TracePage, DotInRingNestsBlackHoleBlack) {
  OutlineTree tree(Art{"#####", "#...#", "#.#.#", "#...#", "#####"});
  ASSERT_EQ(tree.outlines().size(), 1u);
  const POLY_BASE& hole = *tree.outline().children.front();
  // The area of an outline takes in what it encloses: 5 * 5 for the ring, and 3 * 3 with a minus
  // sign for the hole although it contains a dot.
  EXPECT_EQ(tree.outline().area, 25);
  EXPECT_EQ(hole.area, -9);
  EXPECT_EQ(hole.children.front()->box, I2BOX(2, 2, 3, 3));
}

TEST(TracePage, TurningTheTreeMatchesTracingTheTurnedImage) {
  std::mt19937 random(2);
  for (int round = 0; round < 20; ++round) {
    const Art art = random_art(random);
    OutlineTree tree(art);
    const I2COORD size = tree.page().box.size();
    PIXELS turned = tree.pixels();
    turned.rotate(IMG_ROTATE::left);

    // rotate_left takes the size before the turn. The way back needs the turned size, hence the
    // transposed one.
    tree.page().rotate_left(size, true);
    ASSERT_EQ(art_of(render_tree(tree.page(), size.y, size.x)), art_of(turned));
    tree.page().rotate_right(size.transposed(), true);
    ASSERT_EQ(art_of(render_tree(tree.page(), size.x, size.y)), art);
  }
}

TEST(TracePage, InkIsTracedOnceInTheInnermostRegion) {
  for (const bool zero_is_black : {false, true}) {
    PIXELS pixels = pixels_from_boxes(50, 30, {{0, 0, 50, 30}});
    if (zero_is_black) pixels.invert();
    POLY_BASE_LIST tree;
    POLY_REGN& page = *make_master_outline(50, 30, tree);
    POLY_REGN& corner = *page.add_child(std::make_unique<POLY_REGN>());
    corner.setup_from_vertices(std::vector<I2COORD>{{3, 2}, {3, 22}, {23, 22}, {23, 12}, {13, 12}, {13, 2}});
    POLY_REGN& picture = *page.add_child(std::make_unique<POLY_REGN>(I2BOX(30, 5, 40, 15)));
    // With parsing off the picture gets no outlines, yet its ink is still withheld from the page.
    picture.set_parse_controls(PARSE_CONTROL::off, PARSE_CONTROL::off, PARSE_CONTROL::forced);

    complete_outline_tree(pixels, tree);
    EXPECT_EQ(traced_ink(corner), 300);
    EXPECT_TRUE(picture.children.empty());
    // The page covers 50 * 30 = 1500. The L takes 10 * 10 + 20 * 10 = 300 and the picture 10 * 10
    // = 100.
    EXPECT_EQ(traced_ink(page), 1500 - 300 - 100);
    // The new outline is put ahead of the existing regions, so the picture remains last.
    EXPECT_EQ(page.children.back(), &picture);
  }
}

TEST(TracePage, HoleLeftByAColourContainerIsRemoved) {
  for (const bool container : {false, true}) {
    PIXELS pixels = pixels_from_boxes(200, 200, {{0, 0, 200, 200}});
    POLY_BASE_LIST tree;
    POLY_REGN& page = *make_master_outline(200, 200, tree);
    page.add_child(std::make_unique<POLY_REGN>(I2BOX(50, 50, 100, 100)))
        ->set_region_flag(REGN_FLAGS::color_container, container);
    complete_outline_tree(pixels, tree);
    // Withholding the region's ink leaves a hole in the black square. The hole is kept around an
    // ordinary region and dropped for a colour container.
    EXPECT_EQ(page.children.front()->children.empty(), container);
  }
}

TEST(TracePage, ZonesMaskThePageInEitherPolarity) {
  for (const bool zero_is_black : {false, true}) {
    CPage host_page;
    host_page.InsertUserZone(-1, CZone(ZONETYPE::text, {0, 0, 5, 10}));
    host_page.InsertUserZone(-1, CZone(ZONETYPE::graphic, {0, 0, 20, 10}));
    PIXELS pixels = pixels_from_boxes(30, 10, {{0, 0, 30, 4}});
    // The zones are reached through the image's parent page.
    pixels.get_cimage()->SetParentPage(&host_page);
    if (zero_is_black) pixels.invert();

    POLY_BASE_LIST tree;
    POLY_REGN& page = *make_master_outline(30, 10, tree);
    complete_outline_tree(pixels, tree, true);
    // The graphic zone blanks columns 5 to 19 but not the text zone inside it. What remains is 5
    // columns of text zone and 10 outside both zones, each 4 high.
    EXPECT_EQ(traced_ink(page), (5 + 10) * 4);
  }
}

TEST(TracePage, PaletteImageGivesNestedColouredOutlines) {
  PIXELS pixels(20, 20, 8);
  pixels.fill(7);
  pixels.fill({5, 5, 15, 15}, 254);
  OutlineTree tree(pixels);

  const POLY_STEP& ground = tree.outline();
  EXPECT_EQ(ground.color(), 7);
  EXPECT_EQ(ground.two_level_area(), 300);
  // Even between two colours there is a hole level, so the patch is a grandchild of the ground.
  const POLY_BASE& patch = *ground.children.front()->children.front();
  EXPECT_EQ(patch.box, I2BOX(5, 5, 15, 15));
  EXPECT_TRUE(patch.flag(POLY_FLAGS::off_palette));
  EXPECT_EQ(patch.color(), no_outline_color);
}

}  // namespace
}  // namespace zelk::test
