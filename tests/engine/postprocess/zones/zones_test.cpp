/*
 * Checks the way from user zones to regions and back to finished zones, together with the steps
 * around it: masking the image, filling uncovered paper, choosing colours, and removing lines and
 * tables that belong to letters or pictures. The fixture holds a blank page, a region tree and two
 * lists that point into that tree. A typical test adds zones, plants their regions, hangs further
 * regions below them and converts the lists. Zones must be added before planting, and regions
 * before converting.
 */
#include <gtest/gtest.h>

#include "engine/geometry/region/region.h"
#include "engine/postprocess/page/title_areas.h"
#include "engine/postprocess/zones/lines_inside_text.h"
#include "engine/postprocess/zones/parse_masks.h"
#include "engine/postprocess/zones/user_zone_regions.h"
#include "engine/postprocess/zones/zone_conversion.h"
#include "host/services/settings.h"
#include "tests/support/blocking_lines.h"
#include "tests/support/rendered_text.h"

namespace zelk::test {
namespace {

using enum ZONETYPE;

class Zones : public testing::Test {
 protected:
  Zones() { page.Attach(IMAGEINDEX::bilevel, std::make_shared<CImage>(ImageSize{2000, 2000}, Resolution{}, 1)); }

  CImage& image() { return *page.GetImage(IMAGEINDEX::bilevel); }
  void add_user_zone(ZONETYPE type, const tagRECT& rect) { page.InsertUserZone(-1, CZone(type, rect)); }
  // Returns the first region of the tree, under which the regions of the user zones hang as
  // children. Tests use it as the parent of their own regions.
  POLY_REGN& plant() {
    add_user_and_grid_zones(page, tree, nullptr, automatic_page, false, nullptr);
    return *tree.front()->as<POLY_REGN>();
  }
  // The parent owns the new region, and a plain pointer to it goes into the list that suits its
  // type. Conversion reads the lists, so a region that is merely in the tree would not be
  // converted.
  POLY_REGN& add_region(POLY_BASE& parent, REGN_TYPE type, const I2BOX& box) {
    POLY_REGN* region = parent.add_child(std::make_unique<POLY_REGN>(box, type));
    (type == REGN_TYPE::TEXT ? text_regions : other_regions).push_back(region);
    return *region;
  }
  void convert() {
    // ASSERT leaves this helper alone when it fails; the calling test goes on to its own checks.
    ASSERT_EQ(ZConv(text_regions, other_regions, page, nullptr, automatic_page, {}, false), RECERR::ok);
  }

  CPage page;
  POLY_BASE_LIST tree;
  POLY_BASE_ILIST text_regions;
  POLY_BASE_ILIST other_regions;
};

TEST_F(Zones, MasksBlankWhatIsNotToBeParsed) {
  // From here on the page is inked, so a pixel that reads 0 below has been blanked.
  image().nsW32_SetRect();
  EXPECT_TRUE(make_pageparse_images(image(), page, user_zones_only_page, {}).nothing_to_parse);
  EXPECT_TRUE(make_pageparse_images(image(), page, automatic_page, {}).image.empty());

  add_user_zone(text, {150, 150, 300, 300});
  // The two zones overlap from 150 to 200. The text zone wins there: the pixel at 170 keeps its
  // ink, while the one at 120, under the ignore zone alone, loses it.
  add_user_zone(ignore, {100, 100, 200, 200});
  const ParseMask mask = make_pageparse_images(image(), page, automatic_page, {});
  EXPECT_EQ(image().GetPixel(120, 120), 0);
  EXPECT_EQ(image().GetPixel(170, 170), 1);
  EXPECT_EQ(image().GetPixel(500, 500), 1);
  // Inside the text zone the mask is 0, on paper that no zone covers it is 1.
  EXPECT_EQ(mask.image.GetPixel(250, 250), 0);
  EXPECT_EQ(mask.image.GetPixel(500, 500), 1);

  // The call also changes the image it is given: paper outside the user zones is now blank as
  // well.
  EXPECT_TRUE(make_pageparse_images(image(), page, user_zones_only_page, {}).skip_lines);
  EXPECT_EQ(image().GetPixel(170, 170), 1);
  EXPECT_EQ(image().GetPixel(500, 500), 0);
}

TEST_F(Zones, StandingZonesBecomeRegions) {
  add_user_zone(text, {10, 10, 200, 100});
  add_user_zone(left_text, {300, 10, 400, 500});
  // The right edge lies one pixel beyond the image, which is 2000 wide.
  add_user_zone(text, {1900, 10, 2001, 100});
  CZone barcode(text, {10, 600, 200, 700});
  barcode.filling_method = FILLINGMETHOD::barcode;
  page.InsertOCRZone(-1, CZone(text, {10, 800, 200, 900}));
  page.InsertOCRZone(-1, barcode);

  std::vector<REGN_TYPE> types;
  for (const POLY_REGN& region : only<POLY_REGN>(plant().children)) types.push_back(region.type);
  EXPECT_EQ(types, (std::vector{REGN_TYPE::TEXT, REGN_TYPE::NOIS, REGN_TYPE::TEXT, REGN_TYPE::NOIS}));
  // Two zones stay on the page beside their regions: the barcode and the left_text zone, which
  // remembers its index 1 among the user zones.
  ASSERT_EQ(page.OCRZoneCount(), 2);
  EXPECT_TRUE(page.OCRZone(0).is_barcode());
  EXPECT_EQ(page.OCRZone(1).user_zone, 1);
  EXPECT_EQ(page.OCRZone(1).region->box, I2BOX(300, 10, 400, 500));
}

TEST_F(Zones, OfThoseSetAsideOnlyATableOfTheUserKeepsItsBounds) {
  CZone drawn(table, {10, 10, 200, 100});
  drawn.flags.set(ZoneFlag::from_user);
  for (const CZone& zone : {drawn, CZone(table, {10, 200, 200, 300}), CZone(text, {10, 400, 200, 500})}) {
    page.InsertOCRZone(-1, zone);
  }
  // The true argument sets the existing zones aside. All three get a region with that flag, but a
  // single one is also marked as having fixed bounds.
  add_user_and_grid_zones(page, tree, nullptr, automatic_page, true, nullptr);
  std::vector<bool> fixed;
  for (const CZone& zone : page.ocr_zones()) {
    EXPECT_TRUE(zone.region->as<POLY_REGN>()->region_flag(REGN_FLAGS::set_aside));
    fixed.push_back(zone.region->as<POLY_REGN>()->region_flag(REGN_FLAGS::from_zone));
  }
  EXPECT_EQ(std::ranges::count(fixed, true), 1);
}

TEST_F(Zones, RegionsBecomeZonesInTheirOrder) {
  POLY_REGN& master = plant();
  POLY_REGN& left = add_region(master, REGN_TYPE::TEXT, {10, 10, 900, 900});
  // The box runs 10 past the image, and the finished zone is cut back to 2000.
  add_region(master, REGN_TYPE::TEXT, {1000, 10, 2010, 900}).set_region_flag(REGN_FLAGS::inverse);
  add_region(master, REGN_TYPE::PICT, {10, 1000, 900, 1500});
  add_region(master, REGN_TYPE::NOIS, {10, 1600, 900, 1700});
  // Six regions go in and three zones come out. The noise, the table and the text within the table
  // give none.
  add_region(add_region(master, REGN_TYPE::TABL, {1000, 1000, 1500, 1500}), REGN_TYPE::TEXT, {1010, 1010, 1100, 1100});
  convert();
  ASSERT_EQ(page.OCRZoneCount(), 3);
  EXPECT_EQ(page.OCRZone(0).region, &left);
  EXPECT_EQ(page.OCRZone(1).bounds(), (tagRECT{1000, 10, 2000, 900}));
  EXPECT_EQ(page.OCRZone(1).flags, ZoneFlag::inverted);
  EXPECT_EQ(page.OCRZone(2).type, graphic);
}

TEST_F(Zones, TextTakesIndexAndOrderOfItsUserZone) {
  add_user_zone(automatic, {0, 1000, 2000, 2000});
  add_user_zone(text, {0, 0, 2000, 900});
  POLY_REGN& master = plant();
  // The text zone's own region goes into the list first, though its user zone is the second. The
  // finished zones come out in user zone order all the same.
  text_regions.push_back(master.children.back());
  add_region(*master.children.front(), REGN_TYPE::TEXT, {10, 1010, 500, 1100});
  convert();
  ASSERT_EQ(page.OCRZoneCount(), 2);
  for (int i : {0, 1}) {
    EXPECT_EQ(page.OCRZone(i).user_zone, i);
    // Text found inside the automatic zone is the engine's own work, so the flag is set for zone 1
    // alone.
    EXPECT_EQ(page.OCRZone(i).flags.has(ZoneFlag::from_user), i == 1);
  }
}

TEST_F(Zones, AnLShapedUserZoneKeepsItsShapeAndFilter) {
  CZone zone(text, {100, 100, 900, 300});
  zone.AddRect({100, 300, 400, 800});
  zone.filter = 4;
  page.InsertUserZone(-1, zone);
  text_regions.push_back(plant().children.front());
  convert();
  ASSERT_EQ(page.OCRZoneCount(), 1);
  EXPECT_EQ(page.OCRZone(0).bounds(), zone.bounds());
  // This rectangle is the notch of the L. It lies within the bounds, so a zone reduced to its
  // bounding box would fail here.
  EXPECT_FALSE(page.OCRZone(0).intersects({400, 300, 900, 800}));
  EXPECT_EQ(page.OCRZone(0).filter, zone.filter);
}

TEST_F(Zones, WhatNoUserZoneCoversCanBeIgnored) {
  page.Attach(IMAGEINDEX::recognition, std::make_shared<CImage>(image()));
  page.SetPageDescriptor(user_zones_only_page);
  add_user_zone(text, {0, 0, 2000, 500});
  // The user's ignore zone lies in the uncovered part and makes no hole in it: one zone covers
  // everything below 500.
  add_user_zone(ignore, {0, 900, 300, 1000});
  fill_page_outside_user_zones(page);
  ASSERT_EQ(page.OCRZoneCount(), 1);
  EXPECT_EQ(page.OCRZone(0).type, ignore);
  EXPECT_EQ(page.OCRZone(0).bounds(), (tagRECT{0, 500, 2000, 2000}));
}

TEST_F(Zones, ColoursComeFromTheRegionOrItsPolarity) {
  // The setting applies for the lifetime of the scope object.
  const SettingsScope scope{{sts_RetainColor, 1}};
  POLY_REGN& master = plant();
  add_region(master, REGN_TYPE::TEXT, {10, 10, 90, 90}).set_color(200);
  POLY_REGN& inverted = add_region(master, REGN_TYPE::TEXT, {110, 10, 190, 90});
  inverted.set_color(no_outline_color);
  inverted.set_region_flag(REGN_FLAGS::inverse);
  add_region(master, REGN_TYPE::TEXT, {210, 10, 290, 90}).set_color(no_outline_color_inverse);
  convert();
  ASSERT_EQ(page.OCRZoneCount(), 3);
  // Conversion leaves this colour open, and the next call fills it in, so the two steps must run
  // in this order.
  EXPECT_EQ(page.OCRZone(2).colour, undecided_colour);
  set_missing_zone_colours(page);
  EXPECT_EQ(page.OCRZone(0).colour, grey_colour(200));
  EXPECT_EQ(page.OCRZone(1).colour, black_colour);
  EXPECT_EQ(page.OCRZone(2).colour, white_colour);
}

TEST_F(Zones, OnlyHorizontalRulesGiveRectangles) {
  POLY_REGN& master = plant();
  POLY_REGN& inner = add_region(master, REGN_TYPE::TEXT, {0, 0, 500, 500});
  master.lines.emplace_back(POLY_SHAPE::vertical_line, F4COORD{600, 0}, F4COORD{600, 400}, 2);
  // The rule belongs to a nested region, so the search has to go down the tree. The box is set by
  // hand, one pixel to either side of the rule at 50, and comes back unchanged.
  inner.lines.emplace_back(POLY_SHAPE::horizontal_line, F4COORD{0, 50}, F4COORD{400, 50}, 2)->box = {0, 49, 400, 51};
  EXPECT_EQ(create_hor_line_rects(tree), (std::vector<tagRECT>{{0, 49, 400, 51}}));
}

TEST_F(Zones, TurnedTextIsToldFromGraphics) {
  const SettingsScope scope{{sts_DecompFindRotatedText, 1}};
  POLY_REGN& master = plant();
  int x = 100;
  for (const IMG_ROTATE turn : {IMG_ROTATE::left, IMG_ROTATE::right}) {
    PIXELS line = bilevel_pixels(render_line(u"The little black kitten hid behind the old cellar door."));
    line.rotate(turn);
    image().paste(x, 100, *line.get_cimage(), line.get_cimage()->bounds());
    add_region(master, REGN_TYPE::GRPH, {x, 100, x + line.x_size(), 100 + line.y_size()});
    x += 500;
  }
  // There is no ink under this region, so it stays a graphic even though it carries the same
  // vertical text flag as the two turned lines.
  add_region(master, REGN_TYPE::GRPH, {1500, 100, 1600, 900});
  for (POLY_REGN& region : only<POLY_REGN>(other_regions)) region.set_region_flag(REGN_FLAGS::vertical_text);
  convert();
  std::vector<ZONETYPE> types;
  for (const CZone& zone : page.ocr_zones()) types.push_back(zone.type);
  EXPECT_EQ(types, (std::vector{left_text, right_text, graphic}));
}

TEST_F(Zones, LinesAndTablesInsideLettersOrGraphicsGo) {
  POLY_REGN& master = plant();
  add_line(add_region(master, REGN_TYPE::TEXT, {0, 0, 500, 200}), {{10, 10, 80, 70}, {100, 10, 160, 70}});
  add_region(master, REGN_TYPE::PICT, {0, 500, 500, 900});
  // The first line spans the letter from 10 to 80 exactly and goes; the second ends one pixel
  // outside it and stays. The third stays as well, although it fits its letter, which is 60 wide
  // instead of 70. The vertical one lies within the picture and goes.
  for (const tagRECT& ends : {tagRECT{10, 20, 80, 20}, {10, 30, 81, 30}, {100, 20, 160, 20}, {50, 510, 50, 890}}) {
    const LineFlag direction = ends.height() == 0 ? LineFlag::horizontal : LineFlag::vertical;
    page.InsertLine(
        -1, {.x1 = ends.left, .y1 = ends.top, .x2 = ends.right, .y2 = ends.bottom, .width = 4, .flags = direction});
  }
  PIXELS pixels(&image());
  mark_lines_touching_text(pixels, text_regions, other_regions);
  ASSERT_EQ(page.LineCount(), 2);
  EXPECT_EQ(page.Line(0).x2, 81);
  EXPECT_EQ(page.Line(1).x2, 160);

  // The picture ends at 500, so the first table lies wholly inside it and is dropped, while the
  // second sticks out by one pixel and remains.
  for (int right : {500, 501}) page.InsertOCRZone(-1, CZone(table, {10, 510, right, 800}));
  validate_gridded_tables(page, other_regions);
  ASSERT_EQ(page.OCRZoneCount(), 1);
  EXPECT_EQ(page.OCRZone(0).bounds().right, 501);
}

TEST_F(Zones, OnlyUnclaimedTitlesGetZones) {
  add_user_zone(graphic, {500, 0, 900, 200});
  // The second title runs into the user zone that starts at 500 and gets no zone of its own.
  check_title_rects_against_zones(page, automatic_page, {{0, 0, 400, 100}, {450, 0, 800, 100}});
  ASSERT_EQ(page.OCRZoneCount(), 1);
  // Title rectangles include their last row and column, zones do not, hence 401 and 101.
  EXPECT_EQ(page.OCRZone(0).bounds(), (tagRECT{0, 0, 401, 101}));
}

}  // namespace
}  // namespace zelk::test
