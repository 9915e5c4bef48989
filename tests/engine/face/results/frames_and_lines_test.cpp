/*
 * Checks how coloured boxes and ruled lines become frames, borders and cleaned-up rules. The first
 * group builds regions and zones, turns the boxes into frames and compares what is left; the
 * second works on frames and lines that are already on the page. Both lean on the same idea: a
 * line that repeats a border is taken into it, so frames have to exist before the lines are laid
 * out again.
 */
#include <gmock/gmock.h>

#include "engine/face/results/frames.h"
#include "engine/face/results/relay_lines.h"
#include "engine/geometry/region/region.h"
#include "engine/postprocess/lines/rule_lines.h"
#include "engine/postprocess/zones/zone_colours.h"
#include "engine/postprocess/zones/zone_placement.h"
#include "tests/support/zoned_page.h"

namespace zelk {
namespace {

using Rects = std::vector<tagRECT>;

class Frames : public ::testing::Test {
 protected:
  // The tree owns the region and `boxes` merely points to it. The reference that is returned lets
  // a test set a colour afterwards.
  POLY_REGN& add_box(const I2BOX& box, int border_width = 3) {
    POLY_REGN& region = *tree.push_back(std::make_unique<POLY_REGN>(box, REGN_TYPE::BOXR))->as<POLY_REGN>();
    region.unit_width = border_width;
    boxes.push_back(&region);
    return region;
  }

  Rects make_frames(RetainColour retain = RetainColour::none) {
    // Clears earlier frames so that the answer lists what this call made.
    page.DeleteFrame(-1);
    add_frames(boxes, &palette, page, retain);
    Rects rects;
    for (const CELL_INFO& frame : page.frames()) rects.push_back(frame.rect);
    return rects;
  }

  test::ZonedPage page;
  POLY_BASE_LIST tree;
  POLY_BASE_ILIST boxes;
  Palette palette = grey_ramp();
};

TEST_F(Frames, ABoxTakesTheLinesAlongItAsBorders) {
  add_box({100, 100, 900, 500});
  page.add_text({150, 150, 850, 450}, u"Boxed");
  page.add_line(899, 100, 899, 500);
  page.lines()[0].colour = 0x0000FF;
  page.add_line(100, 700, 900, 700);
  ASSERT_EQ(make_frames(), (Rects{{100, 100, 900, 500}}));
  // The line at 899 is one unit inside the right edge at 900. It hands its colour to that side
  // alone; the left side stays black.
  EXPECT_EQ(page.Frame(0).right, (Border{LineStyle::single, 3, 0x0000FF}));
  EXPECT_EQ(page.Frame(0).left.colour, black_colour);
  relay_page_lines(page);
  // The line taken in as a border is removed from the page, while the one at 700, clear of the
  // box, remains.
  EXPECT_EQ(page.line_ends(), (Rects{{100, 700, 900, 700}}));
}

TEST_F(Frames, AFrameShrinksGrowsOrGoesRatherThanCutAZone) {
  add_box({100, 100, 900, 500});
  page.add_zone(ZONETYPE::text, {150, 150, 850, 300});
  page.add_zone(ZONETYPE::text, {150, 450, 850, 600});
  add_box({100, 1000, 900, 1400});
  page.add_zone(ZONETYPE::text, {150, 1050, 920, 1300});
  add_box({100, 2000, 900, 2400});
  page.add_zone(ZONETYPE::text, {150, 2050, 2000, 2300});
  // The zone from 450 to 600 crosses the first box's bottom, so that frame stops at 450. In the
  // second, the zone sticks out by 20 and the frame grows to 920. In the third it sticks out by
  // 1100, and no frame is made.
  EXPECT_EQ(make_frames(), (Rects{{100, 100, 900, 450}, {100, 1000, 920, 1400}}));
}

TEST_F(Frames, OfTwoThatShareTextTheFullerStays) {
  add_box({100, 100, 1000, 500});
  add_box({500, 100, 1900, 500});
  for (const int left : {150, 600, 1100, 1500}) page.add_zone(ZONETYPE::text, {left, 150, left + 300, 450});
  // The boxes share the zone at 600. The first encloses two zones, at 150 and 600, and the second
  // three, at 600, 1100 and 1500, so the second wins.
  EXPECT_EQ(make_frames(), (Rects{{500, 100, 1900, 500}}));
}

TEST_F(Frames, BoxesThatRepeatATableARuleOrThePageMakeNoFrame) {
  add_box({0, 0, 2400, 3000}, 0).set_color(200);
  add_box({100, 100, 900, 500}).set_color(128);
  page.add_zone(ZONETYPE::table, {110, 110, 890, 490});
  page.add_zone(ZONETYPE::text, {100, 600, 900, 700});
  add_box({100, 1000, 120, 2000});
  page.add_line(110, 1000, 110, 2000, 20);
  // No box survives as a frame, but two of them pass on their colour: the table takes 128 from the
  // box around it, and the page takes 200 from the box of its full size. The narrow box covers 100
  // to 120, just what a rule 20 wide centred on 110 covers.
  EXPECT_EQ(make_frames(RetainColour::own_colours), Rects{});
  EXPECT_EQ(page.OCRZone(0).colour, grey_colour(128));
  EXPECT_EQ(page.GetPageColor(), grey_colour(200));
}

TEST_F(Frames, WithUserZonesOnlyFramesInWantedOnesStay) {
  page.SetPageDescriptor(user_zones_only_page);
  page.InsertUserZone(-1, CZone(ZONETYPE::ignore, {102, 102, 898, 498}));
  page.InsertUserZone(-1, CZone(ZONETYPE::automatic, {0, 0, 2400, 1500}));
  for (const int top : {100, 1000, 2000}) add_box({100, top, 900, top + 400});
  // The first box matches the ignored zone to within 2 units, and the last begins at 2000, below
  // the automatic zone's end at 1500.
  EXPECT_EQ(make_frames(), (Rects{{100, 1000, 900, 1400}}));
}

TEST_F(Frames, ARectangleIsPlacedAmongTheZones) {
  page.add_zone(ZONETYPE::table, {100, 100, 900, 500});
  tagRECT rect{105, 95, 905, 505};
  EXPECT_EQ(find_ocr_zone_for_rect(rect, false, page).fit, ZoneFit::cuts_zone);
  // The rectangle is also an output: with this argument true it is snapped to the table, and its
  // left edge moves from 105 to 100.
  EXPECT_EQ(find_ocr_zone_for_rect(rect, true, page).fit, ZoneFit::tight_table);
  EXPECT_EQ(rect.left, 100);
  rect = rect.grown(50, 50);
  EXPECT_EQ(find_ocr_zone_for_rect(rect, true, page).fit, ZoneFit::loose_table);

  add_box({90, 90, 910, 510}).set_color(77);
  set_tablezone_colors(page, tree, nullptr);
  EXPECT_EQ(page.OCRZone(0).colour, grey_colour(77));
}

TEST(RuleLines, NestedFramesAndTwinLinesMakeDoubleBorders) {
  test::ZonedPage page;
  page.add_frame({100, 100, 900, 500});
  page.add_frame({110, 110, 890, 490});
  page.add_frame({100, 1000, 900, 1400});
  page.add_line(101, 1000, 101, 1400);
  page.add_line(111, 1005, 111, 1395);
  page.add_line(100, 1001, 900, 1001);
  EXPECT_EQ(add_rulelines(page), 1);
  ASSERT_EQ(page.FrameCount(), 2);
  EXPECT_EQ(page.Frame(0).rect, (tagRECT{100, 100, 900, 500}));
  EXPECT_EQ(page.Frame(0).bottom, (Border{LineStyle::doubled, 12}));
  EXPECT_EQ(page.Frame(1).left, (Border{LineStyle::doubled, 12}));
  EXPECT_EQ(page.Frame(1).top.style, LineStyle::single);

  // Of the twins just the one at 111 goes. The lines at 101 and 1001 are still on the page after
  // this call.
  EXPECT_EQ(remove_line_zones_from_frame_boundaries(page), 1);
  EXPECT_EQ(page.line_ends(), (Rects{{101, 1000, 101, 1400}, {100, 1001, 900, 1001}}));
}

TEST(RuleLines, ThreeCloseLinesMakeADoubleAndASingle) {
  test::ZonedPage page;
  for (const int x : {100, 112, 124}) page.add_line(x, 100, x, 900);
  EXPECT_EQ(tidy_page_rule_lines(page), 1);
  // The middle line could pair with either neighbour. It goes with the first, giving a centre of
  // (100 + 112) / 2 = 106, and the third stays single.
  EXPECT_EQ(page.line_ends(), (Rects{{106, 100, 106, 900}, {124, 100, 124, 900}}));
  EXPECT_EQ(page.Line(0).width, 14);
  EXPECT_EQ(page.Line(0).style, LineStyle::doubled);
}

TEST(RuleLines, AreCutAtZonesNudgedOutOfThemOrMadeBorders) {
  test::ZonedPage page;
  page.add_zone(ZONETYPE::text, {100, 500, 900, 1000});
  page.add_frame({1200, 500, 2000, 1000}, 0);
  page.add_line(498, 200, 502, 1060);
  page.add_line(100, 503, 900, 503);
  page.add_line(1201, 500, 1201, 1300, 4);
  page.add_line(100, 20, 900, 20);
  page.add_line(100, 2000, 900, 2000, 30);
  relay_page_lines(page);
  EXPECT_EQ(page.line_ends(), (Rects{{500, 200, 500, 500}, {100, 498, 900, 498}, {1201, 1000, 1201, 1300}}));
  EXPECT_EQ(page.Frame(0).left.width, 4);
  EXPECT_EQ(page.Frame(0).top.width, 0);
}

}  // namespace
}  // namespace zelk
