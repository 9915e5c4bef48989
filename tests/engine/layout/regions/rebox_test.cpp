/*
 * Checks how the boxes of lines and the outlines of regions are drawn around their letters. The
 * first tests look at boxes after text is added or rebox_text_regions is run; the others call the
 * slicing and outline functions directly. Line boxes have a margin of one pixel around the
 * letters, which explains most of the odd numbers.
 */
#include "engine/layout/regions/rebox.h"

#include <gtest/gtest.h>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/regions/line_outline.h"
#include "tests/support/region_page.h"

namespace zelk::test {
namespace {

TEST(Rebox, LinesOfOneRowShareABoxThatStopsAtAFixedZone) {
  RegionPage p;
  p.add_other({0, 0, 100, 500}, REGN_TYPE::GRPH).set_region_flag(REGN_FLAGS::from_zone);
  const POLY_REGN& region = p.add_text({{100, 100, 5}, {300, 102, 5}, {120, 150, 5}});
  // The first two lines share the rows from 100 - 21 to 102 + 1 and the right end of the farther
  // one. With its margin the row would start at 99, but the zone's edge holds it at 100.
  const I2BOX row(100, 79, 377, 103);
  EXPECT_EQ(line_boxes(region), (std::vector{row, row, I2BOX(119, 129, 197, 151)}));
  EXPECT_EQ(region.is_rectangle(), I2BOX(100, 79, 377, 151));
}

TEST(Rebox, ALineTakesInOnlyTheUnderlineThatFitsIt) {
  // The text spans 100 to 256 and its box ends at 101. The second rule lies too low and the third
  // runs far past the text, so neither moves the bottom.
  const std::pair<I2BOX, int> cases[] = {
      {{100, 103, 250, 105}, 105}, {{100, 109, 250, 111}, 101}, {{100, 103, 400, 105}, 101}};
  for (const auto& [underline, bottom] : cases) {
    RegionPage p;
    // The rule has to be on the page first, as add_text already returns a region with its lines
    // boxed.
    p.add_rule(underline, POLY_SHAPE::underline);
    EXPECT_EQ(p.add_text({{100, 100, 10}}).box.bottom, bottom);
  }
}

TEST(Rebox, AnEmptiedRegionLeavesItsContentToItsParent) {
  RegionPage p;
  POLY_REGN& region = p.add_text({{100, 100}});
  const POLY_BASE* child = region.add_child(std::make_unique<POLY_REGN>(region.box));
  region.lines.emplace_back();
  // Without clumps in its one line the region vanishes from the list and the tree, so its child
  // and its rule must pass to the root to survive.
  bk_line(*region.textlines.front())->clumps.clear();
  rebox_text_regions(p.page);
  EXPECT_TRUE(p.text.empty());
  EXPECT_EQ(p.root().children.pointers(), std::vector{const_cast<POLY_BASE*>(child)});
  EXPECT_EQ(child->parent, &p.root());
  EXPECT_EQ(p.root().lines.size(), 1);
}

TEST(RegionLines, OverlappingLinesBecomeSlabs) {
  POLY_REGN region;
  // The boxes are out of order on purpose. The last two overlap in rows 5 to 10, which become a
  // slab as wide as both, while the rows above and below keep their own widths.
  for (const I2BOX box : {I2BOX(0, 30, 9, 40), I2BOX(0, 0, 10, 10), I2BOX(5, 5, 20, 20)}) {
    region.textlines.emplace_back()->box = box;
  }
  slice_overlapping_lines(region);
  EXPECT_EQ(line_boxes(region), (std::vector<I2BOX>{{0, 0, 10, 5}, {0, 5, 20, 10}, {5, 10, 20, 20}, {0, 30, 9, 40}}));
}

TEST(LineOutline, TheRowsBetweenTwoLinesTakeTheirCommonColumns) {
  RegionPage p;
  // The padded lines span 99 to 257 and 149 to 307, so the rows between them, 101 to 129, get the
  // shared 149 to 257.
  EXPECT_EQ(region_band_boxes(p.add_text({{100, 100, 10}, {150, 150, 10}})),
            (BOX1_LIST{{99, 79, 257, 101}, {149, 101, 257, 129}, {149, 129, 307, 151}}));
}

TEST(LineOutline, StepsRoundPicturesOnBothSides) {
  const I2BOX upper_right(500, 0, 800, 170);
  const I2BOX lower_left(0, 270, 300, 400);
  for (const bool by_runs : {true, false}) {
    RegionPage p;
    POLY_REGN& region =
        p.add_text({{100, 100, 20}, {100, 150, 22}, {100, 200}, {100, 250}, {340, 300, 25}, {330, 350, 25}});
    for (TEXT_LINE& line : region.textlines) {
      // The limits hold the two upper lines left of 500 and the two lower ones right of 300. With
      // the full lines between them the outline steps once on each side, which makes eight
      // corners.
      if (line.box.v_overlap(upper_right) > 0) line.right_limit = upper_right.left;
      if (line.box.v_overlap(lower_left) > 0) line.left_limit = lower_left.right;
    }
    if (by_runs) {
      EXPECT_TRUE(make_region_outline(0, false, region).empty());
      EXPECT_EQ(region.intersect(upper_right) + region.intersect(lower_left), 0);
    } else {
      make_line_outline(region);
    }
    EXPECT_EQ(region.count, 8);
    for (const I2BOX& box : line_boxes(region)) EXPECT_EQ(region.intersect(box), box.area());
  }
}

TEST(LineOutline, SplitsWhereTheSidesWouldCross) {
  RegionPage p;
  // The third line starts at 600, right of where the upper two end, so no single outline can run
  // down both sides. The upper two come back as a part of their own.
  POLY_REGN& region = p.add_text({{100, 100, 10}, {100, 150, 10}, {600, 230, 10}});
  for (TEXT_LINE& line : region.textlines) line.set_sides(line.box);
  const POLY_BASE_ILIST parts = make_region_outline(0, false, region);
  ASSERT_EQ(parts.size(), 1);
  EXPECT_EQ(parts.front()->as<POLY_REGN>()->textlines.size(), 2);
  EXPECT_EQ(parts.front()->box.right, 257);
}

}  // namespace
}  // namespace zelk::test
