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
  POLY_VECT_RUN_IT scanner(*node.as<POLY_VECT>(), true);
  for (int y = 0; y < side; ++y) {
    for (const I2COORD run : scanner.scan_line(y)) pixels.fill({run.x, y, run.y, y + 1}, 1);
  }
}

TEST(BoxUnion, RandomBoxesAgreeWithAPixelMask) {
  std::mt19937 random(3);
  for (int round = 0; round < 400; ++round) {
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
        EXPECT_EQ(covered, std::abs(node.area));
      });
    }
    ASSERT_EQ(art_of(painted), art_of(pixels_from_boxes(side, side, boxes)));
  }
}

TEST(BoxUnion, OneBoxStartsAtItsTopRightAndCornersDoNotJoin) {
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
  sort_and_extract_regions(page.children, text, other, false);
  EXPECT_THAT(text.pointers(), ElementsAre(upper_left, lower_left, right, cell_text));
  EXPECT_THAT(other.pointers(), ElementsAre(table));

  text.clear();
  right->set_textcol_flag(PARSE_CONTROL::off);
  sort_and_extract_regions(page.children, text, other, true);
  EXPECT_THAT(text.pointers(), ElementsAre(upper_left, lower_left));
  EXPECT_EQ(cell_text->type, REGN_TYPE::CGRR);
}

TEST(RegionOrder, NoRegionComesBeforeOneThatStandsOverIt) {
  // A centred title, two columns, a wide paragraph and a short line at the left margin. By their left sides alone, the
  // last would precede the title and the right column.
  const std::vector<I2BOX> boxes{
      {200, 0, 700, 50}, {0, 100, 420, 400}, {500, 100, 900, 400}, {10, 450, 900, 600}, {5, 650, 100, 700}};
  std::vector<int> handed_over{0, 1, 2, 3, 4};
  do {
    POLY_REGN page(I2BOX(0, 0, 1000, 1000));
    for (const int i : handed_over) add(page, boxes[i], REGN_TYPE::TEXT);
    POLY_BASE_ILIST text;
    POLY_BASE_ILIST other;
    sort_and_extract_regions(page.children, text, other, false);
    ASSERT_TRUE(std::ranges::equal(text, boxes, {}, &POLY_BASE::box)) << testing::PrintToString(handed_over);
  } while (std::ranges::next_permutation(handed_over).found);
}

TEST(RegionOrder, TitlesAndArticlesAreReadFromTheTopDown) {
  const std::pair<const char*, std::vector<I2BOX>> layouts[] = {
      {"over the gutter", {{430, 0, 490, 50}, {0, 100, 420, 400}, {500, 100, 900, 400}}},
      {"over the middle column", {{350, 0, 550, 50}, {0, 100, 280, 400}, {310, 100, 590, 400}, {620, 100, 900, 400}}},
      {"a date as wide as the middle column",
       {{315, 0, 585, 20}, {0, 60, 280, 400}, {310, 50, 590, 400}, {620, 60, 900, 400}}},
      {"a column that begins higher", {{0, 200, 420, 400}, {500, 0, 900, 150}, {500, 200, 900, 400}}},
      {"a heading to each column", {{0, 0, 100, 50}, {0, 100, 420, 400}, {500, 0, 600, 50}, {500, 100, 900, 400}}},
      {"two articles",
       {{0, 0, 420, 300}, {480, 0, 900, 320}, {0, 340, 250, 380}, {0, 400, 470, 700}, {540, 400, 900, 700}}},
      {"a letterhead with an address", {{0, 0, 200, 30}, {700, 0, 880, 30}, {0, 100, 420, 400}, {500, 100, 900, 400}}},
      {"a title over the issue and its date",
       {{300, 0, 600, 40}, {0, 60, 100, 80}, {780, 60, 900, 80}, {0, 100, 420, 400}, {500, 100, 900, 400}}},
      {"an address flush with the prices far below it",
       {{0, 0, 180, 20}, {600, 0, 760, 20}, {0, 50, 250, 70}, {0, 160, 300, 400}, {600, 160, 900, 400}}},
      {"a running foot", {{0, 0, 420, 400}, {500, 0, 900, 700}, {0, 950, 200, 980}}},
      {"a page number far above the end of the paper", {{0, 0, 420, 400}, {500, 0, 900, 400}, {0, 500, 50, 520}}},
      {"the closing of a letter over its enclosures",
       {{0, 0, 900, 60}, {500, 100, 700, 120}, {500, 200, 710, 220}, {0, 260, 180, 280}}},
      {"the totals of a bill over its terms",
       {{0, 0, 500, 20}, {560, 60, 660, 160}, {800, 60, 880, 160}, {0, 200, 400, 220}}},
      {"the name of a firm far above its references",
       {{560, 0, 860, 20}, {0, 210, 180, 270}, {560, 200, 870, 280}, {0, 400, 900, 600}}},
      {"an address and references over the items of a bill",
       {{0, 0, 200, 60}, {600, 0, 850, 60}, {0, 100, 150, 120}, {0, 140, 400, 300}, {820, 140, 900, 300}}},
      {"an address at the right of a name, over nothing",
       {{0, 0, 300, 40}, {700, 0, 880, 60}, {0, 150, 120, 500}, {200, 150, 600, 500}}},
      {"headings beside their paragraphs",
       {{0, 0, 100, 20},
        {200, 0, 900, 100},
        {0, 130, 80, 150},
        {200, 130, 900, 250},
        {0, 280, 90, 300},
        {200, 280, 900, 400}}},
      {"references over the subject of a letter",
       {{0, 0, 500, 40}, {650, 0, 800, 42}, {0, 100, 250, 120}, {0, 140, 120, 160}, {0, 180, 800, 220}}},
      {"a column beside a parted table",
       {{0, 0, 200, 300}, {260, 0, 560, 300}, {0, 340, 560, 600}, {640, 0, 900, 320}, {640, 335, 900, 700}}},
  };
  for (const auto& [name, boxes] : layouts) {
    POLY_REGN page(I2BOX(0, 0, 1000, 1000));
    for (auto box = boxes.rbegin(); box != boxes.rend(); ++box) add(page, *box, REGN_TYPE::TEXT);
    POLY_BASE_ILIST text;
    POLY_BASE_ILIST other;
    sort_and_extract_regions(page.children, text, other, false);
    EXPECT_TRUE(std::ranges::equal(text, boxes, {}, &POLY_BASE::box)) << name;
  }
}

TEST(RegionOrder, LinesTellTextThatGoesOnFromAddresses) {
  const std::tuple<const char*, std::vector<I2BOX>, std::vector<int>> layouts[] = {
      {"text of the first column beside its heading",
       {{0, 50, 100, 70}, {0, 100, 420, 400}, {500, 0, 880, 60}, {500, 300, 700, 400}},
       {1, 12, 3, 4}},
      {"the same over an indented list, under a title",
       {{0, 0, 300, 30}, {0, 100, 100, 120}, {0, 140, 420, 700}, {500, 80, 880, 130}, {560, 160, 880, 680}},
       {1, 1, 20, 2, 20}},
      {"the caption of a picture under the first column",
       {{0, 0, 420, 400}, {0, 600, 200, 620}, {500, 0, 900, 500}},
       {16, 1, 20}},
      {"two addresses over the references and their values",
       {{0, 0, 150, 80}, {500, 0, 650, 80}, {0, 100, 180, 130}, {0, 180, 300, 210}, {500, 180, 600, 210}},
       {4, 4, 1, 2, 2}},
  };
  for (const auto& [name, boxes, line_counts] : layouts) {
    POLY_REGN page(I2BOX(0, 0, 1000, 1000));
    for (std::size_t i = 0; i < boxes.size(); ++i) {
      POLY_REGN* region = add(page, boxes[i], REGN_TYPE::TEXT);
      for (int line = 0; line < line_counts[i]; ++line) region->textlines.emplace_back();
    }
    POLY_BASE_ILIST text;
    POLY_BASE_ILIST other;
    sort_and_extract_regions(page.children, text, other, false);
    EXPECT_TRUE(std::ranges::equal(text, boxes, {}, &POLY_BASE::box)) << name;
  }
}

TEST(RegionOrder, UserZonesKeepTheirOrder) {
  POLY_REGN page(I2BOX(0, 0, 100, 100));
  POLY_REGN* first = add(page, {50, 0, 90, 40}, REGN_TYPE::TEXT);
  POLY_REGN* second = add(page, {0, 0, 40, 40}, REGN_TYPE::TEXT);
  first->zone_index = 0;
  second->zone_index = 1;
  POLY_BASE_ILIST text;
  POLY_BASE_ILIST other;
  sort_and_extract_regions(page.children, text, other, false);
  EXPECT_THAT(text.pointers(), ElementsAre(first, second));
}

}  // namespace
}  // namespace zelk::test
