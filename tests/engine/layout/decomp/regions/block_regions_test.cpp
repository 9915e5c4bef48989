/*
 * Builds small trees of outlines and regions by hand and checks how the block passes retype lines,
 * carve out text and graphics regions, and sort containers. The fixture pairs a block with cell
 * maps laid over it: a test paints cells, adds matching outlines, runs a pass and reads types,
 * boxes and parents back. The tree owns what the helpers add, while clumps and lines merely point
 * into it, so a pass that moves or deletes an outline has to keep those pointers in step.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/region_clumps.h"
#include "engine/layout/decomp/regions/box_retyping.h"
#include "engine/layout/decomp/regions/containers.h"
#include "engine/layout/decomp/regions/line_retyping.h"
#include "engine/layout/decomp/regions/nontext_regions.h"
#include "engine/layout/decomp/regions/text_regions.h"
#include "engine/model/clump/clump.h"
#include "tests/support/outlines.h"

namespace zelk {
namespace {

POLY_STEP& add_outline(POLY_BASE& parent, const I2BOX& box, POLY_SHAPE shape = POLY_SHAPE::smooth) {
  POLY_STEP& outline = *parent.add_child(test::rectangle_outline(box));
  outline.set_shape(shape);
  return outline;
}

POLY_REGN& add_region(POLY_BASE& parent, const I2BOX& box, REGN_TYPE type, int tally = 0) {
  POLY_REGN& region = *parent.add_child(std::make_unique<POLY_REGN>(box, type));
  region.text_tally = tally;
  return region;
}

void add_clump(POLY_REGN& region, const I2BOX& box) {
  POLY_STEP& outline = add_outline(region, box);
  outline.set_flag(POLY_FLAGS::in_clump);
  region.clumps.emplace_back(&outline);
}

// A block away from the page's corner.
class BlockRegions : public testing::Test {
 protected:
  void paint(const I2BOX& box, Cell bits) {
    maps.kinds.set(to_rect({maps.kinds.cell_of(box.min_corner()), maps.kinds.cell_of(box.max_corner())}), bits);
  }

  // The stroke runs along the top edge of the box, and its outline is a child of the block that
  // the line merely points to.
  RULE_LINE& add_line(POLY_SHAPE shape, const I2BOX& box) {
    RULE_LINE& line = *block.lines.emplace_back(shape, box.min_corner(), I2COORD(box.right, box.top), 2.0f);
    line.box = box;
    line.members.push_back(&add_outline(block, box, shape));
    line.members.front()->set_flag(POLY_FLAGS::rule_piece);
    return line;
  }

  // Lists direct children only, in tree order, so a region moved into another one drops out of the
  // count.
  std::vector<POLY_REGN*> regions() {
    std::vector<POLY_REGN*> found;
    for (POLY_REGN& region : only<POLY_REGN>(block.children)) found.push_back(&region);
    return found;
  }

  POLY_REGN block{I2BOX(100, 200, 1700, 2200)};
  // Has to follow block: members are initialised in order of declaration, and this one reads
  // block.box for its size and origin.
  TTBK_INFO maps{cells_for(block.box.size()), block.box.min_corner()};
};

TEST_F(BlockRegions, ColumnsBecomeTextRegionsAndSpecksDoNot) {
  // The gap runs from x = 580 to 612, which gives the column cut checked below: 32 wide, with its
  // middle at 596.
  const I2BOX narrow(180, 280, 580, 1880), wide(612, 280, 1412, 1880);
  paint(narrow | wide, CellBit::text_area);
  for (const I2BOX& column : {narrow, wide}) {
    paint(column, {CellBit::text, CellBit::horizontal});
    add_clump(block, I2BOX(0, 0, 20, 30).moved(column.centre()));
  }
  // This patch of 16 by 16 with a mark of 2 by 2 forms no region, so its clump is the one still
  // left in the block at the end.
  paint({1604, 2000, 1620, 2016}, CellBit::undecided);
  add_clump(block, {1610, 2005, 1612, 2007});

  make_text_regions(block, maps, nullptr, true, {});
  ASSERT_EQ(regions().size(), 2u);
  EXPECT_EQ(regions()[0]->box, wide);
  EXPECT_EQ(regions()[1]->box, narrow);
  EXPECT_EQ(regions()[1]->clumps.size(), 1);
  EXPECT_EQ(block.clumps.size(), 1);
  EXPECT_EQ(maps.kinds.at(20, 20), Cell(CellBit::text, CellBit::text_area));
  ASSERT_EQ(block.colcuts.size(), 1);
  EXPECT_EQ(block.colcuts.front()->start, F4COORD(596, 280));
  EXPECT_EQ(block.colcuts.front()->width, 32);
}

TEST_F(BlockRegions, OnAPdfPageALineThatTouchesNothingStaysAmongText) {
  const RULE_LINE& alone = add_line(POLY_SHAPE::horizontal_line, {300, 600, 900, 603});
  const RULE_LINE& touching = add_line(POLY_SHAPE::horizontal_line, {300, 1200, 900, 1203});
  // Its bottom edge, y = 1200, is the top of the second line and lies within that line's x range;
  // nothing comes near the first line at y = 600.
  add_outline(block, {500, 1100, 600, 1200});
  retype_lines_PDF(block, maps.kinds, {300, 300});
  EXPECT_EQ(alone.shape, POLY_SHAPE::horizontal_line);
  EXPECT_EQ(touching.shape, POLY_SHAPE::horizontal_rule);
}

TEST(ClipRegion, MovesOnlyTheSidesThatStickOut) {
  POLY_REGN region(I2BOX(-5, 10, 50, 120));
  region.set_levels(3);
  clip_region(region, {0, 0, 100, 100});
  EXPECT_EQ(region.is_rectangle(), I2BOX(0, 10, 50, 100));
  EXPECT_EQ(region.levels, 3);
}

TEST_F(BlockRegions, NontextAreasAreTypedByTheirContent) {
  // Four painted areas give two regions: the photo, whose outline has no graphics flag, becomes
  // PICT, and the flagged drawing GRPH. The area with just a rule and the one with just a clump
  // yield none, and their outlines stay with the block.
  const I2BOX photo(180, 280, 980, 680), drawing(180, 840, 580, 1240), rule(180, 1400, 980, 1416);
  for (const I2BOX& area : {photo, drawing, rule, I2BOX(1300, 280, 1380, 360)}) paint(area, CellBit::graphics);
  add_outline(block, photo.grown(-8, -8));
  add_outline(block, drawing.grown(-8, -8)).set_flag(POLY_FLAGS::graphics);
  const POLY_BASE* rule_outline = add_line(POLY_SHAPE::horizontal_rule, rule.grown(-4, -4)).members.front();
  const POLY_REGN& label = add_region(block, {300, 900, 400, 930}, REGN_TYPE::TEXT, 50);
  add_clump(block, {1320, 300, 1330, 310});

  make_nontext_regions(block, maps.kinds, {});
  ASSERT_EQ(regions().size(), 2u);
  EXPECT_EQ(regions()[0]->type, REGN_TYPE::PICT);
  EXPECT_EQ(regions()[0]->box, photo);
  EXPECT_EQ(regions()[1]->type, REGN_TYPE::GRPH);
  // The label lies inside the drawing, so it moves under that region and is no longer counted
  // among the block's own.
  EXPECT_EQ(label.parent, regions()[1]);
  EXPECT_EQ(label.type, REGN_TYPE::CGRR);
  EXPECT_TRUE(block.children.contains(rule_outline));
  ASSERT_EQ(block.clumps.size(), 1);
  EXPECT_EQ(block.clumps.front()->first_outline()->parent, &block);
}

TEST_F(BlockRegions, APdfGraphicSpansItsCaptionAndTakesNoText) {
  const I2BOX bar(180, 280, 580, 384), leg(180, 384, 284, 784);
  for (const I2BOX& part : {bar, leg}) paint(part, CellBit::graphics);
  add_outline(block, bar.grown(-8, -8)).set_flag(POLY_FLAGS::graphics);
  const I2BOX label(300, 320, 340, 340), caption(200, 809, 500, 829);
  const I2BOX beside_leg(400, 560, 560, 580), next_line(400, 590, 560, 610);
  for (const I2BOX& text : {label, caption, beside_leg, next_line}) add_region(block, text, REGN_TYPE::TEXT, 50);

  make_nontext_regions(block, maps.kinds, {.y_resolution = 300, .textual_pdf = true});
  ASSERT_EQ(regions().size(), 5u);
  EXPECT_EQ(std::ranges::count(regions(), REGN_TYPE::TEXT, &POLY_REGN::type), 4);
  // The caption starts at 809, 25 below the leg's end at 784, and stretches the graphic to 829,
  // yet it stays a text region of its own like the other three.
  EXPECT_EQ(regions().back()->box, bar | leg | caption);
}

TEST_F(BlockRegions, LinesAreRetypedByTheTextAroundThem) {
  struct Case {
    POLY_SHAPE before;
    int y;
    int text_width;
    Cell text;
    POLY_SHAPE after;
  };
  using enum POLY_SHAPE;
  const Cell big_text{CellBit::text, CellBit::horizontal};
  // Each line is 795 long. With big text 80 wide above it a line becomes a rule; with 88 a rule
  // becomes a line. Other text keeps an underline when it spans the line but not when it covers
  // about half, while three rules 100 and 90 apart, with the same half cover, turn into lines.
  const Case cases[] = {
      {horizontal_line, 240, 80, big_text, horizontal_rule},
      {horizontal_rule, 560, 88, big_text, horizontal_line},
      {underline, 880, 800, CellBit::text, underline},
      {underline, 1200, 400, CellBit::text, horizontal_rule},
      // The lines of a form.
      {horizontal_rule, 1600, 400, CellBit::text, horizontal_line},
      {horizontal_rule, 1700, 400, CellBit::text, horizontal_line},
      {horizontal_rule, 1790, 400, CellBit::text, horizontal_line},
      {horizontal_line, 2160, 0, {}, horizontal_line},  // At the page's edge.
  };
  for (const Case& c : cases) {
    add_line(c.before, {180, c.y, 975, c.y + 2});
    paint({180, c.y - 24, 180 + c.text_width, c.y - 8}, c.text);
  }
  retype_lines(block, maps.kinds, {1800, 2200}, {300, 300}, false);

  auto line = block.lines.begin();
  for (const Case& c : cases) {
    EXPECT_EQ(line->shape, c.after) << c.y;
    EXPECT_EQ(line++->members.front()->shape_metric(), c.after) << c.y;
  }
  // The map follows the new shapes: the row of the first line, now a rule, reads graphics, and
  // that of the second, now a line, picture.
  EXPECT_EQ(maps.kinds.at(50, maps.kinds.row_of(240)), Cell(CellBit::graphics));
  EXPECT_EQ(maps.kinds.at(50, maps.kinds.row_of(560)), Cell(CellBit::picture));
}

TEST(BoxRetyping, AFrameBecomesAGraphicUnlessItHoldsMuchText) {
  struct Case {
    int text_top;
    int tally;
    bool pdf;
    REGN_TYPE frame, text;
  };
  using enum REGN_TYPE;
  // Below the drawing, which ends at y = 300, a tally of 999 still lets the frame become a graphic
  // and 1000 keeps it a box. Text starting at 100 stands beside the drawing, where even 4999 does
  // not save the box, but in a textual PDF 300 does.
  const Case cases[] = {{400, 999, false, GRPH, CGRR},
                        {400, 1000, false, BOXR, TEXT},
                        {100, 4999, false, GRPH, CGRR},  // Beside the drawing.
                        {100, 300, true, BOXR, TEXT}};
  for (const Case& c : cases) {
    POLY_REGN frame(I2BOX(0, 0, 600, 600), BOXR);
    add_outline(frame, {10, 10, 300, 300}).set_flag(POLY_FLAGS::graphics);
    POLY_REGN& text = add_region(frame, {320, c.text_top, 580, c.text_top + 50}, TEXT, c.tally);
    add_clump(text, text.box.grown(-5, -5));
    decomp_containers(frame, 0, {.textual_pdf = c.pdf});
    EXPECT_EQ(frame.type, c.frame) << c.tally;
    EXPECT_EQ(text.type, c.text) << c.tally;
  }
}

TEST_F(BlockRegions, AFramedPictureKeepsItsCaption) {
  POLY_REGN& frame = add_region(block, {200, 300, 900, 900}, REGN_TYPE::BOXR);
  POLY_REGN& picture = add_region(frame, {220, 320, 880, 800}, REGN_TYPE::GRPH);
  picture.area = picture.box.area();
  add_region(frame, {500, 350, 530, 380}, REGN_TYPE::TEXT, 20);  // A label on the picture.
  POLY_REGN& caption = add_region(frame, {400, 840, 600, 870}, REGN_TYPE::TEXT, 100);
  add_clump(caption, caption.box);

  retype_box_region_PDF(block, maps.kinds);
  // Both modes run in turn on the same frame, so each starts from what the pass before it left.
  for (const bool pdf : {true, false}) retype_box_region(frame, pdf, false);
  EXPECT_EQ(frame.type, REGN_TYPE::BOXR);
  EXPECT_EQ(caption.type, REGN_TYPE::TEXT);
}

TEST_F(BlockRegions, AGraphicsContainerFullOfTextKeepsIt) {
  POLY_REGN& container = add_region(block, {200, 300, 900, 900}, REGN_TYPE::CGRR);
  add_outline(container, {210, 310, 260, 360});
  POLY_REGN& text = add_region(container, {300, 400, 800, 800}, REGN_TYPE::TEXT, 400);
  add_clump(text, {300, 400, 800, 440});
  // A plain sum would be 400 - 2000 = -1600, so the container would seem to hold no text if
  // negative tallies counted.
  add_region(container, {600, 820, 700, 880}, REGN_TYPE::TEXT, -2000);  // specks, which are no evidence against it

  decomp_containers(block, 1, {});
  EXPECT_EQ(container.type, REGN_TYPE::NONB);
  EXPECT_EQ(text.type, REGN_TYPE::TEXT);
  EXPECT_EQ(text.parent, region_of_type(container.children.front(), REGN_TYPE::CGRR));
}

TEST(ConsolidateContainers, LeavesNoPointerToADeletedFrame) {
  POLY_BASE_LIST tree;
  POLY_REGN& page = *tree.push_back(std::make_unique<POLY_REGN>(I2BOX(0, 0, 1000, 1000)))->as<POLY_REGN>();
  add_clump(page, {100, 100, 500, 300});
  POLY_BASE& frame = *page.children.front();
  const POLY_STEP& inner = add_outline(frame, {110, 110, 150, 150});
  RULE_LINE& line = *page.lines.emplace_back();
  line.members.push_back(&frame);
  add_clump(page, {100, 500, 500, 700});
  POLY_BASE_ILIST text_regions;
  text_regions.push_back(&add_region(page, {200, 150, 400, 250}, REGN_TYPE::TEXT));

  // Deletes the frame around the text region, so the reference to it is dead from here on; its
  // child moves up to the page, and the line and the clump list drop it.
  consolidate_containers(tree, text_regions);
  EXPECT_EQ(inner.parent, &page);
  EXPECT_TRUE(line.members.empty());
  ASSERT_EQ(page.clumps.size(), 1);
  EXPECT_EQ(page.clumps.front()->box.top, 500);
}

// The letters stand just below the marks, in a region that begins at their tops.
TEST_F(BlockRegions, AccentsAboveARegionAreItsOwnButTheDashesOfARuleAreNot) {
  constexpr int letters = 3;
  for (const int step : {25, 14}) {
    POLY_REGN page(I2BOX(0, 0, 600, 400));
    for (int i = 0; i < letters; ++i) add_clump(page, {200 + 25 * i, 104, 218 + 25 * i, 133});
    const bool is_rule = step < 25;
    // A step of 25 gives three marks, at 204, 229 and 254, one over each letter. With 14 the
    // dashes start at 100 and go on to 394, 4 apart and well past the region on both sides, and
    // none is taken.
    for (int x = is_rule ? 100 : 204; x < (is_rule ? 400 : 270); x += step) add_clump(page, {x, 92, x + 10, 96});
    POLY_REGN region(I2BOX(192, 104, 280, 136), REGN_TYPE::TEXT);
    // The marks end at y = 96, 8 above the region's top, so a search by its box alone would miss
    // the accents.
    BlockClumps(page.clumps).find_in(region);
    EXPECT_EQ(region.clumps.size(), is_rule ? letters : 2 * letters) << step;
  }
}

}  // namespace
}  // namespace zelk
