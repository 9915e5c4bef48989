/*
 * Puts zones, letters, rules and frames on a blank page by hand, runs one of the steps that settle
 * the final zones, and reads the same page back. The expected rectangles show how zones shrink,
 * split, merge or take in a frame. Since a step can drop or reorder zones, several tests fetch the
 * text by its new zone number, which also proves that the letters were renumbered along with their
 * zones.
 */
#include <gmock/gmock.h>

#include "engine/face/results/placeholders.h"
#include "engine/face/results/simplify_zones.h"
#include "engine/face/results/zone_fitting.h"
#include "engine/geometry/region/region.h"
#include "host/image/pixels.h"
#include "host/services/settings.h"
#include "tests/support/zoned_page.h"

namespace zelk {
namespace {

using Rects = std::vector<tagRECT>;

class FinalZones : public ::testing::Test {
 protected:
  void simplify() { SimplifyZones(page, PIXELS(page.GetImage(IMAGEINDEX::recognition))); }

  void place_picture(const I2BOX& box) {
    POLY_BASE_LIST tree;
    tree.push_back(std::make_unique<POLY_REGN>(box, REGN_TYPE::GRPH));
    insert_graphic_placeholders(page, tree, {});
  }

  test::ZonedPage page;
};

TEST_F(FinalZones, AZoneShrinksToItsLettersAndStaysInOnePiece) {
  page.add_text({100, 100, 900, 200}, u"ab");
  page.add_text({600, 250, 900, 400}, u"cd");
  page.DeleteOCRZone(1);
  page.AddOCRZoneRect(0, {100, 200, 900, 400});
  page.AddOCRZoneRect(0, {100, 400, 300, 500});
  for (LETTER& letter : page.GetText()) letter.zone = 0;
  EXPECT_EQ(adjust_zone_coordinates(page), RECERR::ok);
  // The letters of the second rectangle start at 600, yet its left edge is expected at 136. That
  // is ten short of 146, where the first rectangle ends, so the two still overlap and the zone
  // stays connected. The third rectangle holds no letters and goes.
  EXPECT_THAT(page.OCRZone(0).rects(),
              ::testing::ElementsAre(tagRECT{100, 100, 146, 200}, tagRECT{136, 200, 646, 400}));
}

TEST_F(FinalZones, AnOverlapGoesToTheZoneWithLettersInIt) {
  page.InsertOCRZone(-1, CZone());
  page.add_text({100, 100, 900, 300}, u"upper");
  page.add_text({100, 250, 900, 500}, u"lower");
  EXPECT_EQ(separate_overlapping_zones(page), RECERR::ok);
  // Both texts claim the band from 250 to 300; it goes to the lower one, so the upper zone ends at
  // 250. The empty zone inserted first is gone, which turns the lower text from zone 2 into zone
  // 1.
  EXPECT_EQ(page.zone_bounds(), (Rects{{100, 100, 900, 250}, {100, 250, 900, 500}}));
  EXPECT_EQ(page.text_of(1), u"lower\n");
  page.add_text({100, 260, 900, 500}, u"clash");
  EXPECT_EQ(separate_overlapping_zones(page), RECERR::zone_conflict);
}

TEST_F(FinalZones, ARaggedPictureBecomesOneZoneThatAvoidsItsCaptionAndCutsRules) {
  for (const tagRECT& piece : Rects{{500, 500, 1200, 800}, {600, 820, 1500, 1000}, {450, 950, 1000, 1300}}) {
    page.add_zone(ZONETYPE::graphic, piece);
  }
  const tagRECT caption{1050, 1100, 1500, 1300};
  page.add_text(caption, u"Figure");
  page.add_line(100, 700, 1550, 700);
  simplify();
  ASSERT_EQ(page.zone_bounds(), (Rects{caption, {450, 500, 1500, 1300}}));
  EXPECT_FALSE(page.OCRZone(1).intersects(caption));
  EXPECT_TRUE(page.OCRZone(1).RectInZone({450, 500, 1500, 1000}));
  EXPECT_EQ(page.text_of(0), u"Figure\n");
  // The picture covers 450 to 1500 at this height. The rule keeps its left part, while the 50 left
  // over beyond 1500 are dropped.
  EXPECT_EQ(page.line_ends(), (Rects{{100, 700, 450, 700}}));
}

TEST_F(FinalZones, AFramedPictureFillsItsFrameAndLaterLettersKeepTheirZone) {
  page.add_zone(ZONETYPE::graphic, {200, 200, 300, 300});
  page.add_zone(ZONETYPE::graphic, {200, 600, 300, 700});
  for (CZone& zone : page.ocr_zones()) zone.flags.set(ZoneFlag::turned);
  page.add_zone(ZONETYPE::graphic, {500, 200, 850, 850});
  page.add_text({100, 1000, 900, 1100}, u"Below");
  page.add_frame({150, 150, 350, 350});
  page.add_frame({100, 100, 900, 900});
  simplify();
  // The merged picture is the outer frame drawn in by 2 on each side, not the union of the three
  // pieces.
  EXPECT_EQ(page.zone_bounds(), (Rects{{102, 102, 898, 898}, {100, 1000, 900, 1100}}));
  EXPECT_EQ(page.text_of(1), u"Below\n");
  EXPECT_EQ(page.FrameCount(), 0);
}

TEST_F(FinalZones, TextOnGraphicsSurvivesOnlyWhenAskedFor) {
  page.add_text({100, 100, 500, 500}, u"on");
  page.OCRZone(0).type = ZONETYPE::graphic;
  page.add_zone(ZONETYPE::graphic, {400, 400, 800, 800});
  page.add_text({100, 1000, 900, 1100}, u"Below");
  {
    const SettingsScope scope{{img_textongraphic, 1}};
    simplify();
  }
  EXPECT_EQ(page.zone_bounds(), (Rects{{100, 1000, 900, 1100}, {100, 100, 800, 800}}));
  EXPECT_EQ(page.text_of(1), u"on\n");
  // The setting was in force for the block above alone, so this second run takes the letters off
  // the picture.
  simplify();
  EXPECT_EQ(page.text_of(0), u"Below\n");
  EXPECT_EQ(page.text_of(1), u"");
}

TEST_F(FinalZones, SmallPicturesGetAPlaceInTheText) {
  page.add_text({100, 100, 900, 200}, u"a b");
  page.add_text({100, 500, 900, 900}, u"cell");
  page.OCRZone(1).type = ZONETYPE::table;
  page.add_line(610, 650, 650, 650);
  page.add_line(600, 660, 700, 660);
  for (const I2BOX& box : {I2BOX(130, 100, 140, 130), I2BOX(300, 100, 330, 130), I2BOX(600, 600, 700, 700)}) {
    place_picture(box);
  }
  place_picture({105, 100, 118, 130});
  place_picture({500, 100, 508, 130});
  // The pictures at 130 and 300 each get a placeholder. The two placed last, one over the "a" and
  // one just 8 wide, leave no trace.
  EXPECT_EQ(page.text_of(0), u"a \uFFFC b\uFFFC\n");
  // The single space of "a b" has become two, and this second one starts at the picture's right
  // edge, 140.
  EXPECT_EQ(page.GetText()[3].rect(), (tagRECT{140, 100, 145, 130}));
  EXPECT_EQ(page.text_of(1), u"\uFFFC\ncell\n");
  EXPECT_EQ(page.line_ends(), (Rects{{600, 660, 700, 660}}));
}

}  // namespace
}  // namespace zelk
