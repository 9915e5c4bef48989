/*
 * Checks the building of outline trees from boxes and the sorting of a page's regions into reading
 * order. The box tests paint the resulting tree back into pixels and compare it with the boxes
 * drawn directly, so an error in joining or nesting shows as a differing picture. The order tests
 * build small pages through add(), then compare the extracted pointers with those of the regions
 * created. The page owns its regions, and the lists and local variables only refer to them.
 */
#include "engine/geometry/region/region_tree.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/polygon_scan.h"
#include "tests/support/outline_trees.h"

namespace zelk::test {
namespace {

using testing::ElementsAre;

constexpr int side = 40;

void paint_without_children(const POLY_BASE& node, PIXELS& pixels) {
  // With true the scanner leaves out what the children cover. Otherwise holes would be painted
  // over and the comparison with the mask would fail.
  POLY_VECT_RUN_IT scanner(*node.as<POLY_VECT>(), true);
  for (int y = 0; y < side; ++y) {
    for (const I2COORD run : scanner.scan_line(y)) pixels.fill({run.x, y, run.y, y + 1}, 1);
  }
}

TEST(BoxUnion, RandomBoxesAgreeWithAPixelMask) {
  std::mt19937 random(3);
  for (int round = 0; round < 400; ++round) {
    // The list may be empty, and a length of 0 gives boxes without area. Coordinates stay below
    // 40, as 29 + 9 = 38, so nothing falls outside the mask.
    std::vector<I2BOX> boxes(random() % 120);
    for (I2BOX& box : boxes) {
      const I2COORD corner(random() % 30, random() % 30);
      const int length = random() % 10;
      box = I2BOX(corner, corner + (random() % 2 ? I2COORD(length, 1) : I2COORD(1, length)));
    }
    PIXELS painted(side, side, 1);
    for (const POLY_BASE& top : boxarray_to_tree(boxes)) {
      for_each_in_tree(top, [&](const POLY_BASE& node) {
        EXPECT_EQ(node.is_hole(), node.parent && !node.parent->is_hole());
        if (!node.is_hole()) paint_without_children(node, painted);

        std::int64_t covered = 0;
        for (const tagRECT& rect : Poly2Shape(*node.as<POLY_VECT>())) covered += rect.area();
        // Holes have a negative area, while the rectangles they are cut into count positively.
        EXPECT_EQ(covered, std::abs(node.area));
      });
    }
    ASSERT_EQ(art_of(painted), art_of(pixels_from_boxes(side, side, boxes)));
  }
}

TEST(BoxUnion, OneBoxStartsAtItsTopRightAndCornersDoNotJoin) {
  // The boxes share just the point (4, 3), which must not make them one outline. Corners run from
  // top right to top left and on down, anticlockwise on the screen.
  const POLY_BASE_LIST tree = boxarray_to_tree(std::vector<I2BOX>{{0, 0, 4, 3}, {4, 3, 9, 9}});
  ASSERT_EQ(tree.size(), 2);
  EXPECT_THAT(tree.front()->as<POLY_VECT>()->vertices(),
              ElementsAre(I2COORD(4, 0), I2COORD(0, 0), I2COORD(0, 3), I2COORD(4, 3)));
}

POLY_REGN* add(POLY_REGN& parent, I2BOX box, REGN_TYPE type) {
  return parent.add_child(std::make_unique<POLY_REGN>(box, type));
}

TEST(RegionOrder, ColumnsComeInReadingOrderAndTablesKeepTheirContent) {
  POLY_REGN page(I2BOX(0, 0, 1000, 1000));
  POLY_REGN* table = add(page, {500, 500, 900, 900}, REGN_TYPE::TABL);
  POLY_REGN* right = add(page, {500, 0, 900, 400}, REGN_TYPE::TEXT);
  POLY_REGN* lower_left = add(page, {0, 500, 400, 900}, REGN_TYPE::TEXT);
  POLY_REGN* upper_left = add(page, {10, 0, 400, 400}, REGN_TYPE::TEXT);
  POLY_REGN* cell_text = add(*table, {510, 510, 600, 600}, REGN_TYPE::TEXT);
  add(*table, {700, 510, 800, 600}, REGN_TYPE::PICT);

  POLY_BASE_ILIST text;
  POLY_BASE_ILIST other;
  // The left column is read to its end before the right one, even though upper_left is indented by
  // 10. The table goes to the other list, its text comes last, and its picture appears in neither
  // list.
  sort_and_extract_regions(page.children, text, other, false);
  EXPECT_THAT(text.pointers(), ElementsAre(upper_left, lower_left, right, cell_text));
  EXPECT_THAT(other.pointers(), ElementsAre(table));

  text.clear();
  right->set_textcol_flag(PARSE_CONTROL::off);
  // right drops out because its text column flag is off. The text in the table is no longer listed
  // but gets a new type.
  sort_and_extract_regions(page.children, text, other, true);
  EXPECT_THAT(text.pointers(), ElementsAre(upper_left, lower_left));
  EXPECT_EQ(cell_text->type, REGN_TYPE::CGRR);
}

TEST(RegionOrder, UserZonesKeepTheirOrder) {
  POLY_REGN page(I2BOX(0, 0, 100, 100));
  POLY_REGN* first = add(page, {50, 0, 90, 40}, REGN_TYPE::TEXT);
  POLY_REGN* second = add(page, {0, 0, 40, 40}, REGN_TYPE::TEXT);
  // By position second would come first, as it lies to the left. The zone indexes override that.
  first->zone_index = 0;
  second->zone_index = 1;
  POLY_BASE_ILIST text;
  POLY_BASE_ILIST other;
  sort_and_extract_regions(page.children, text, other, false);
  EXPECT_THAT(text.pointers(), ElementsAre(first, second));
}

}  // namespace
}  // namespace zelk::test
