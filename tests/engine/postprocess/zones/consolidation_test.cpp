/*
 * Checks which recognised zones survive consolidation, which turn into graphics, and how graphic
 * rectangles are merged into zones. The page tests place text with a chosen error value, run the
 * whole pass and look at the count, types and text of the remaining zones. Outcomes depend on the
 * page descriptor, on zones and frames around the doubtful one, and on whether the page holds PDF
 * letters or a palette image. The simplification tests call the merging step directly, first with
 * fixed cases and then with random rectangles.
 */
#include <gmock/gmock.h>

#include <random>

#include "engine/postprocess/zones/consolidation/consolidate_page.h"
#include "engine/postprocess/zones/graphics/graphic_simplify.h"
#include "host/image/pixels.h"
#include "host/language/utf8.h"
#include "tests/support/zoned_page.h"

namespace zelk {
namespace {

using Rects = std::vector<tagRECT>;
// A higher error value means a less certain letter.
constexpr int unsure = 99;

TEST(Consolidation, ASpeckGoesButPageNumbersAndHeadingsStay) {
  test::ZonedPage page;
  page.add_text({200, 1500, 220, 1530}, u"~", unsure);
  page.add_text({1000, 200, 1095, 230}, u"Ends");
  page.add_text({1000, 2800, 1020, 2830}, u"7");
  page.add_text({1500, 2000, 1620, 2100}, u"- 3 -", 70);
  // This code is a Cyrillic capital that looks like a Latin P. One such letter alone is enough to
  // keep its zone.
  page.add_text({500, 1000, 520, 1030}, u"\u0420");
  // Records 0 and 1 are the tilde and its line end, so the swap puts the E between them. Deleting
  // the speck as one contiguous range would damage "Ends".
  std::swap(page.GetText()[1], page.GetText()[2]);  // the speck's records do not lie together
  ConsolidatePage(page, automatic_page);
  ASSERT_EQ(page.OCRZoneCount(), 4);
  EXPECT_EQ(page.text_of(0) + page.text_of(1), u"Ends\n7\n");
  EXPECT_EQ(page.text_of(2), u"- 3 -\n");
  EXPECT_EQ(page.text_of(3), u"\u0420\n");
}

TEST(Consolidation, ALetterThatNoDictionaryConfirmsIsNoSpeck) {
  test::ZonedPage page;
  // The error holds just the bit for a suspect word, and that alone must not count as a badly read
  // letter.
  page.add_text({1000, 1000, 1020, 1030}, u"T", LETTER::suspect_word_bit);
  ConsolidatePage(page, automatic_page);
  EXPECT_EQ(page.OCRZoneCount(), 1);
}

TEST(Consolidation, ThinCharactersAloneOnASheetStayIfAllAreSure) {
  for (const char16_t* text : {u"11.11", u"$1,111", u"(II)"}) {
    for (const int error : {30, unsure}) {
      test::ZonedPage page;
      page.add_text({1000, 1000, 1100, 1030}, text, error);
      ConsolidatePage(page, automatic_page);
      EXPECT_EQ(page.OCRZoneCount(), error == unsure ? 0 : 1) << to_utf8(text) << ' ' << error;
    }
  }
}

TEST(Consolidation, CyrillicLettersAreNoStrokes) {
  test::ZonedPage page;
  page.add_text({1000, 1000, 1100, 1030}, u"УХОД", 50);
  LETTER& last = page.GetText()[3];
  // The last letter is both taller than its neighbours and unsure, yet the three others at 50 hold
  // the zone.
  last.height += 10;
  last.error = unsure;
  ConsolidatePage(page, automatic_page);
  EXPECT_EQ(page.OCRZoneCount(), 1);
}

// In many faces a zero is as round as an O.
TEST(Consolidation, DoubtfulFiguresAloneOnASheetStayIfTheyStandLevelWithASureOne) {
  // With a drop of 8 the zeros no longer stand level with the 1, and the zone goes. The errors are
  // the same in both rounds, 91 for the zeros and 49 for the rest.
  for (const int drop : {0, 8}) {
    test::ZonedPage page;
    int left = 1000;
    for (const char16_t code : std::u16string_view(u"100.00%")) {
      const int top = 1000 + (code == u'0' ? drop : 0);
      LETTER letter;
      letter.set_rect({left, top, left + 20, top + 30});
      letter.code = code;
      letter.error = code == u'0' ? 91 : 49;
      page.GetLetters().AddLetter(letter);
      left += 24;
    }
    page.GetLetters().AddLineEnd();
    page.add_zone(ZONETYPE::text, {1000, 1000, left, 1030 + drop});
    ConsolidatePage(page, automatic_page);
    EXPECT_EQ(page.OCRZoneCount(), drop == 0 ? 1 : 0) << drop;
  }
}

// Such a zone is as narrow as a streak of dirt.
TEST(Consolidation, TheNumbersBesideAnAxisStayThoughSomeAreNegative) {
  test::ZonedPage page;
  int top = 500;
  for (const std::u16string_view number : {u"2", u"0", u"-2", u"-4", u"-6", u"-8"}) {
    int left = 1000;
    for (const char16_t code : number) {
      LETTER letter;
      letter.set_rect({left, top, left + 20, top + 30});
      letter.code = code;
      letter.error = 80;
      page.GetLetters().AddLetter(letter);
      left += 22;
    }
    page.GetLetters().AddLineEnd();
    top += 100;
  }
  // The widest entry has two characters, at 1000 and 1022, and ends at 1042. That makes a zone 42
  // wide and 530 high.
  page.add_zone(ZONETYPE::text, {1000, 500, 1042, 1030});
  ConsolidatePage(page, automatic_page);
  EXPECT_EQ(page.OCRZoneCount(), 1);
}

TEST(Consolidation, DoubtfulZonesTakeAfterTheirSurroundings) {
  for (const ZONETYPE around : {ZONETYPE::text, ZONETYPE::graphic}) {
    test::ZonedPage page;
    page.add_text({1000, 1000, 1020, 1030}, u"~", unsure);
    page.add_zone(around, {500, 500, 1500, 1500});
    // The lock is on the surrounding zone, and the doubtful one inside it is still free to change
    // its type.
    page.OCRZone(1).flags.set(ZoneFlag::locked);
    ConsolidatePage(page, automatic_page);
    ASSERT_EQ(page.OCRZoneCount(), 2);
    EXPECT_EQ(page.OCRZone(0).type, around);
    // A zone that turns into a graphic gives up its letters.
    EXPECT_EQ(page.GetLetters().empty(), around == ZONETYPE::graphic);
  }
}

TEST(Consolidation, ALargeUnreadZoneAndTheSpecksInItsFrameAreGraphics) {
  for (const PageDescriptor descriptor : {automatic_page, text_only_page}) {
    test::ZonedPage page;
    page.add_text({200, 200, 700, 700}, u"/|;~", unsure);
    page.add_text({900, 900, 920, 930}, u"~", unsure);
    // The frame encloses both zones, so the speck follows the large zone: both become graphics on
    // an automatic page, and both vanish on a text only page.
    page.add_frame({100, 100, 1000, 1000});
    ConsolidatePage(page, descriptor);
    const int expected = descriptor == automatic_page ? 2 : 0;
    EXPECT_EQ(page.OCRZoneCount(), expected);
    EXPECT_EQ(std::ranges::count(page.ocr_zones(), ZONETYPE::graphic, &CZone::type), expected);
  }
}

TEST(Consolidation, OnAPdfPageALabelInAChartJoinsIt) {
  test::ZonedPage page;
  page.add_zone(ZONETYPE::graphic, {200, 200, 1200, 1200});
  page.add_text({500, 500, 620, 530}, u"Sales");
  // The caption starts 30 below the chart's lower edge and therefore stays text.
  page.add_text({200, 1230, 1200, 1260}, u"The caption below it");
  // The letters are copied here, so this has to come after the text has been added.
  page.pdf().letters = std::make_shared<CLetterCont>(page.GetLetters());
  ConsolidatePage(page, automatic_page);
  EXPECT_EQ(page.OCRZone(1).type, ZONETYPE::graphic);
  EXPECT_EQ(page.OCRZone(2).type, ZONETYPE::text);
}

// The map has more text than labels.
TEST(Consolidation, OnAPdfPageALabelAmidTextInAGraphicStays) {
  test::ZonedPage page;
  page.add_zone(ZONETYPE::graphic, {200, 200, 1800, 1200});
  page.add_text({500, 500, 620, 530}, u"Sales");
  // The line runs almost the full width of the graphic, and its presence keeps the short label a
  // text zone too.
  page.add_text({210, 700, 1790, 730}, u"The text is long enough to be more than labels could be on any chart");
  page.pdf().letters = std::make_shared<CLetterCont>(page.GetLetters());
  ConsolidatePage(page, automatic_page);
  EXPECT_EQ(page.OCRZone(1).type, ZONETYPE::text);
  EXPECT_EQ(page.OCRZone(2).type, ZONETYPE::text);
}

TEST(Consolidation, ARenderedPageLosesOnlyEmptyAndMismatchedText) {
  test::ZonedPage page;
  page.Attach(IMAGEINDEX::palette, std::make_shared<CImage>());
  page.add_zone(ZONETYPE::text, {100, 100, 200, 200});
  page.add_text({100, 300, 200, 330}, u"x");
  // The empty zone added no letters, so record 0 is the x.
  page.GetText()[0].marks.set(LetterMark::doubtful);
  // The same speck would be removed from an automatic page without the palette image, as in the
  // first test.
  page.add_text({200, 1500, 220, 1530}, u"~", unsure);
  ConsolidatePage(page, automatic_page);
  ASSERT_EQ(page.OCRZoneCount(), 2);
  EXPECT_EQ(page.OCRZone(0).type, ZONETYPE::graphic);
  EXPECT_EQ(page.text_of(1), u"~\n");
}

// The result has one group of rectangles for each zone. Image and last argument are empty, so
// geometry alone decides.
std::vector<Rects> simplified(const Rects& graphics, const Rects& obstacles = {}) {
  return simplify_graphic_zones(PIXELS(), graphics, obstacles, {});
}

// The two gaps are both 60 high. An overlap of 200 in widths of 300 bridges the gap, one of 50
// does not. In the last case the stripe is cut back from 400 to 250, the right edge of its
// neighbour.
TEST(GraphicSimplification, JoinsWhatIsNearAndDropsWhatIsThin) {
  const struct {
    const char* what;
    Rects graphics;
    std::vector<Rects> zones;
  } cases[] = {
      {"side by side", {{0, 0, 200, 200}, {200, 0, 400, 200}}, {{{0, 0, 400, 200}}}},
      {"a gap under a wide overlap", {{0, 0, 300, 200}, {100, 260, 400, 460}}, {{{0, 0, 400, 460}}}},
      {"a gap under a slight one",
       {{0, 0, 300, 200}, {250, 260, 550, 460}},
       {{{0, 0, 300, 200}}, {{250, 260, 550, 460}}}},
      {"stripes", {{100, 0, 400, 5}, {900, 100, 905, 400}}, {}},
      {"a stripe with a neighbour", {{100, 0, 400, 5}, {100, 5, 250, 200}}, {{{100, 0, 250, 200}}}},
  };
  for (const auto& [what, graphics, zones] : cases) EXPECT_EQ(simplified(graphics), zones) << what;
}

TEST(GraphicSimplification, NeverGrowsIntoAnObstacleOrAnotherZone) {
  // The fixed seed and the plain remainders give the same rectangles with every standard library,
  // so a failing round can be repeated.
  std::mt19937 random(1);
  const auto random_rect = [&] {
    const int left = static_cast<int>(random() % 1500);
    const int top = static_cast<int>(random() % 1500);
    // Adding 1 keeps width and height at 1 or more, so no input rectangle is empty.
    return tagRECT{left, top, left + 1 + static_cast<int>(random() % 300), top + 1 + static_cast<int>(random() % 300)};
  };
  for (int round = 0; round < 50; ++round) {
    Rects taken(8);
    Rects graphics(40);
    std::ranges::generate(taken, random_rect);
    std::ranges::generate(graphics, random_rect);
    // A graphic that already overlaps an obstacle could not meet the check below, so it is taken
    // out beforehand.
    std::erase_if(graphics, [&](const tagRECT& rect) {
      return std::ranges::any_of(taken, [&](const tagRECT& obstacle) { return obstacle.overlaps(rect); });
    });
    for (const Rects& zone : simplified(graphics, taken)) {
      for (const tagRECT& rect : zone) {
        ASSERT_FALSE(rect.is_empty());
        for (const tagRECT& other : taken) ASSERT_FALSE(other.overlaps(rect)) << "round " << round;
        // Accepted rectangles become obstacles for the later ones, including those of the same
        // zone. The inner loop over the list has ended by now, so growing it is allowed.
        taken.push_back(rect);
      }
    }
  }
}

}  // namespace
}  // namespace zelk
