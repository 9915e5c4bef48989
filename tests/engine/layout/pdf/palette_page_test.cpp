// Whole pages down the palette road, through the exported entries.
#include <gtest/gtest.h>

#include "engine/face/page_engine.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/page/pdf_info.h"
#include "host/services/settings.h"
#include "tests/pages/read_page.h"
#include "tests/support/colour_page.h"

namespace zelk::test {
namespace {

// Straightening and turning are off so that zones and boxes can be compared with the coordinates
// of the drawing. One shared picture then stands in both the preprocessed and the palette slot.
std::unique_ptr<CPage> palette_page(const CImage& picture) {
  std::unique_ptr<CPage> page =
      make_page(prepare_page(picture, {.dpi = 300, .straighten = false, .turn_upright = false}));
  const std::shared_ptr<CImage> source = page->Detach(IMAGEINDEX::preprocessed);
  page->Attach(IMAGEINDEX::preprocessed, source);
  page->Attach(IMAGEINDEX::palette, source);
  return page;
}

// As a PDF reader would hand it over, but with a letter for each word.
std::unique_ptr<CPage> rendered_page(const ColourPage& drawn, const std::vector<tagRECT>& bitmaps = {}) {
  PdfContent content;
  for (const ColourWord& word : drawn.words) {
    // The letter takes the box of the whole word but only its first character. The layout thus
    // learns where words stand, while their full text has to come from the picture. A word must
    // not be empty, since front() needs a character.
    content.letters.emplace_back().set_rect(word.box);
    content.letters.back().code = word.text.front();
  }
  std::ranges::transform(bitmaps, std::back_inserter(content.bitmaps), PDBITMAP::upright);
  std::unique_ptr<CPage> page = palette_page(drawn.image);
  EXPECT_EQ(attach_pdf_content(*page, std::move(content)), RECERR::ok);
  return page;
}

// Finds the zones without reading them. The last two arguments are the progress callback and the
// pointer handed to it, both unused here.
RECERR locate(CPage& page, PageDescriptor descriptor = automatic_page) {
  return LocateTarvoZones(&page, descriptor.bits(), 0, nullptr, nullptr);
}

// The pointers lead into the region tree of the page, so they hold only while the page lives and
// its tree is left unchanged.
std::vector<const POLY_REGN*> regions_of_type(const CPage& page, REGN_TYPE type) {
  std::vector<const POLY_REGN*> found;
  for_each_region(face_of(page)->regions->tree, [&](const POLY_REGN& region) {
    if (region.type == type) found.push_back(&region);
  });
  return found;
}

// Order counts; spaces and line ends do not.
double reading_error(const CPage& page, const ColourPage& drawn) {
  std::u16string read = text_of(page), truth;
  std::erase_if(read, [](char16_t code) { return code == u' ' || code == u'\n'; });
  // The words are joined without separators, to match the text that has just lost its spaces and
  // line ends.
  for (const ColourWord& word : drawn.words) truth += word.text;
  return error_percent(read, truth);
}

// Lets each side stray by the tolerance either way. With a left side drawn at 900 and a tolerance
// of 16, a found left side from 884 to 916 passes.
bool is_near(const tagRECT& found, const tagRECT& drawn, int tolerance) {
  return drawn.grown(tolerance, tolerance).contains(found) && found.contains(drawn.grown(-tolerance, -tolerance));
}

TEST(PalettePage, TwoColumnsAndAPictureAreTwoTextsAndAGraphic) {
  constexpr tagRECT picture{900, 100, 1600, 500};
  ColourPage drawn({1700, 1000});
  drawn.write({100, 100, 800, 900}, sample_text.substr(0, 200));
  // The second column starts elsewhere in the sample, so the columns differ and a wrong reading
  // order shows up in the error.
  drawn.write({900, 580, 1600, 900}, sample_text.substr(sample_text.find(u"When"), 120));
  drawn.photograph(picture);
  const auto page = rendered_page(drawn, {picture});

  ASSERT_EQ(locate(*page), RECERR::ok);
  // Makes sure that the page went down the palette road, since the zone counts alone would not
  // tell.
  EXPECT_TRUE(face_of(*page)->palette_page);
  EXPECT_EQ(std::ranges::count(page->ocr_zones(), ZONETYPE::text, &CZone::type), 2);
  ASSERT_EQ(std::ranges::count(page->ocr_zones(), ZONETYPE::graphic, &CZone::type), 1);
  EXPECT_TRUE(is_near(std::ranges::find(page->ocr_zones(), ZONETYPE::graphic, &CZone::type)->bounds(), picture, 16));
  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_LT(reading_error(*page, drawn), 1);
}

TEST(PalettePage, ATintedBoxAndThePageKeepTheirColours) {
  constexpr tagRECT tinted{100, 300, 1100, 600};
  // The setting has to be in force before the zones are located, and the scope object keeps it so
  // to the end of the test.
  const SettingsScope scope{{sts_RetainColor, 1}};
  ColourPage drawn({1200, 700}, blue_tint);
  drawn.write({100, 100, 1100, 250}, u"Words on the page itself.");
  drawn.fill(tinted, yellow_tint);
  drawn.write(tinted.grown(-50, -50), u"Words in the tinted box, in black and in red.", {black_ink, red_ink});
  const auto page = rendered_page(drawn);

  ASSERT_EQ(locate(*page), RECERR::ok);
  const auto boxes = regions_of_type(*page, REGN_TYPE::BOXR);
  ASSERT_EQ(boxes.size(), 1u);
  EXPECT_EQ(to_rect(boxes[0]->box), tinted);
  // The three channel differences are added up, so a colour may drift by 12 in all, for example by
  // 4 in each channel.
  const auto expect_colour = [](Colour found, RGB8 wanted) {
    const RGB8 colour = RGB8::from_packed(found);
    EXPECT_LE(
        std::abs(colour.red - wanted.red) + std::abs(colour.green - wanted.green) + std::abs(colour.blue - wanted.blue),
        12);
  };
  expect_colour(page->GetPageColor(), blue_tint);
  ASSERT_EQ(page->OCRZoneCount(), 2);
  // Zones come in reading order: the line on the page first, then the words in the tinted box.
  expect_colour(page->OCRZone(0).colour, blue_tint);
  expect_colour(page->OCRZone(1).colour, yellow_tint);
}

TEST(PalettePage, AScanYieldsItsTextAndItsTableAtAnyDepth) {
  const ColourPage drawn = mixed_colour_page();
  for (const int depth : {24, 8}) {
    // A new scan is taken for each depth, so the 8-bit picture is not made from the result of the
    // 24-bit round. No PDF content is attached, so text and table must be found from the pixels
    // alone.
    CImage scan = drawn.scan();
    scan.ConvertImageArea(scan, depth);
    const auto page = palette_page(scan);
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_LT(reading_error(*page, drawn), 2) << depth;
    const auto table = std::ranges::find(page->ocr_zones(), ZONETYPE::table, &CZone::type);
    // Stops the test here when no table was found, because the next line reads through the
    // iterator.
    ASSERT_NE(table, page->ocr_zones().end()) << depth;
    EXPECT_EQ(table->table->GetCellNumber(), 15) << depth;
  }
}

TEST(PalettePage, TextInAFrameAndOverAnUnderlineIsRead) {
  ColourPage drawn({1200, 700});
  drawn.fill({100, 100, 1100, 350}, black_ink);
  // White painted 4 pixels inside the black rectangle leaves a frame 4 pixels thick.
  drawn.fill({104, 104, 1096, 346}, white_paper);
  drawn.write({150, 150, 1050, 300}, u"A frame stands round these words.");
  drawn.write({100, 450, 1100, 600}, u"Judging by appearances, they are underlined.");
  // The last word but one, "are", has no descender, so the bottom of its box is the baseline. The
  // rule starts 3 pixels below that and so cuts through the tails of letters such as g, y and p.
  const int baseline = drawn.words[drawn.words.size() - 2].box.bottom;
  drawn.fill({100, baseline + 3, drawn.words.back().box.right, baseline + 6}, black_ink);

  CImage bilevel;
  bilevel.ConvertImageArea(drawn.image, 1);
  // The same drawing is read twice, once in colour with a text layer and once in black and white
  // without one.
  for (const auto& page : {rendered_page(drawn), palette_page(bilevel)}) {
    ASSERT_EQ(run_steps(*page), RECERR::ok);
    EXPECT_LT(reading_error(*page, drawn), 3);
  }
}

TEST(PalettePage, TextThatTouchesTheBorderOfItsTintMakesNoGraphic) {
  ColourPage drawn({1200, 600});
  drawn.fill({100, 100, 1100, 500}, yellow_tint);
  drawn.write({100, 130, 1100, 480}, sample_text.substr(0, 120));
  // The left bar covers the three columns before this x. With a first word starting at 100, left
  // is 101 and the bar fills columns 98 to 100, so it touches the first column of the word.
  const int left = drawn.words.front().box.left + 1;
  drawn.fill({left - 3, 97, left, 503}, black_ink);
  drawn.fill({1100, 97, 1103, 503}, black_ink);
  for (const int top : {97, 500}) drawn.fill({left, top, 1100, top + 3}, black_ink);
  const auto page = rendered_page(drawn);

  ASSERT_EQ(locate(*page), RECERR::ok);
  ASSERT_EQ(page->OCRZoneCount(), 1);
  EXPECT_EQ(page->OCRZone(0).type, ZONETYPE::text);
}

// As small type is when it has been enlarged for reading.
TEST(PalettePage, BlurredTypeInABoxWithRoundCornersMakesNoGraphic) {
  constexpr tagRECT panel{100, 100, 1100, 300};
  constexpr int radius = 40;
  ColourPage drawn({1200, 600});
  drawn.fill(panel, navy_ground);
  for (int row = 0; row < radius; ++row) {
    // The width to cut from a row so that a quarter circle remains. Row 0 loses the full 40
    // pixels, and row 8 loses 40 - sqrt(640 - 64) = 16.
    const int cut = radius - static_cast<int>(std::sqrt(2 * radius * row - row * row));
    for (const int y : {panel.top + row, panel.bottom - 1 - row}) {
      drawn.fill({panel.left, y, panel.left + cut, y + 1}, white_paper);
      drawn.fill({panel.right - cut, y, panel.right, y + 1}, white_paper);
    }
  }
  drawn.write(panel.grown(-50, -50), u"White words stand on a panel", {white_paper, yellow_tint});
  drawn.write({100, 400, 1100, 500}, u"and black ones below it.");
  // Only the picture is replaced by its blurred scan; the words keep the boxes they got in the
  // sharp drawing.
  drawn.image = drawn.scan(0);
  const auto page = rendered_page(drawn);

  ASSERT_EQ(locate(*page), RECERR::ok);
  EXPECT_EQ(std::ranges::count(page->ocr_zones(), ZONETYPE::text, &CZone::type), page->OCRZoneCount());
}

TEST(PalettePage, ACaptionWithinAPlacedPhotographIsRead) {
  ColourPage drawn({1300, 1000});
  drawn.write({100, 50, 1200, 150}, u"Only this line is in the text layer.");
  // Copied before the caption is written, so the text layer holds the first line alone. The page
  // gets this short list, while drawn keeps all words as the truth to compare with.
  const std::vector<ColourWord> layer = drawn.words;
  drawn.photograph({100, 200, 1200, 780});
  drawn.write({120, 840, 1200, 940}, u"The harbour seen from the northern hills");
  ColourPage told = drawn;
  told.words = layer;
  // The placed image reaches down to 950, past the photograph that ends at 780, and so takes in
  // the caption at 840 to 940.
  const auto page = rendered_page(told, {{100, 200, 1200, 950}});

  ASSERT_EQ(run_steps(*page), RECERR::ok);
  EXPECT_LT(reading_error(*page, drawn), 3);
}

TEST(PalettePage, ABrokenRuleComesOutAsOneLineOfItsColour) {
  ColourPage drawn({1200, 500});
  drawn.write({100, 100, 1100, 200}, u"A heading over a red rule");
  drawn.fill({100, 300, 600, 304}, red_ink);
  drawn.fill({608, 300, 1100, 304}, red_ink);
  const auto page = rendered_page(drawn);

  ASSERT_EQ(run_steps(*page), RECERR::ok);
  ASSERT_EQ(page->LineCount(), 1);
  const RLINE& line = page->Line(0);
  // The pieces leave a gap of 8 pixels, from 600 to 608. The joined line must run from 100 to 1100
  // at y = 302, the middle of a rule drawn from 300 to 304.
  EXPECT_TRUE(is_near({line.x1, line.y1, line.x2, line.y2}, {100, 302, 1100, 302}, 2));
  EXPECT_NEAR(RGB8::from_packed(line.colour).red, red_ink.red, 8);
}

TEST(PalettePage, OnlyTheUsersZonesAreRead) {
  ColourPage drawn({1200, 900});
  drawn.write({100, 100, 1100, 200}, u"Prescribed as text");
  drawn.write({100, 300, 1100, 400}, u"Found in a zone");
  // Copied after the two lines that should be read, so the words in the graphic zone and those
  // outside the zones are not part of the truth.
  ColourPage wanted = drawn;
  drawn.write({100, 500, 1100, 600}, u"Prescribed as a graphic");
  drawn.write({100, 700, 1100, 800}, u"Outside every zone");
  const auto page = rendered_page(drawn);
  page->InsertUserZone(-1, CZone(ZONETYPE::text, {80, 80, 1120, 220}));
  CZone stepped(ZONETYPE::automatic, {80, 280, 1120, 400});
  // The narrower second rectangle continues the zone below its left part, which gives it a step
  // instead of a plain rectangle.
  stepped.AddRect({80, 400, 600, 460});
  page->InsertUserZone(-1, stepped);
  page->InsertUserZone(-1, CZone(ZONETYPE::graphic, {80, 480, 1120, 620}));

  ASSERT_EQ(locate(*page, user_zones_only_page), RECERR::ok);
  ASSERT_EQ(page->OCRZoneCount(), 3);
  // Each zone found must name the user zone it came from, in the order of insertion.
  for (int index = 0; index < 3; ++index) EXPECT_EQ(page->OCRZone(index).user_zone, index);
  EXPECT_EQ(page->OCRZone(2).type, ZONETYPE::graphic);
  ASSERT_EQ(TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0), RECERR::ok);
  // Words read from the graphic zone or from outside the zones would be surplus text and raise the
  // error above zero.
  EXPECT_EQ(reading_error(*page, wanted), 0);
}

TEST(PalettePage, ACallbackStopsItBeforeThereAreZones) {
  ColourPage drawn({600, 300});
  drawn.write({50, 100, 550, 200}, u"Some words");
  const auto page = rendered_page(drawn);
  // Zero lets the work go on. Any other value stops it and comes back as the result, here 7 at 30
  // percent.
  const auto stop_at_thirty = [](const ProgressRecord* record, void*) { return record->percent == 30 ? 7 : 0; };
  EXPECT_EQ(LocateTarvoZones(page.get(), automatic_page.bits(), 0, stop_at_thirty, nullptr), RECERR{7});
  EXPECT_EQ(page->OCRZoneCount(), 0);
  EXPECT_NE(face_of(*page), nullptr);
}

}  // namespace
}  // namespace zelk::test
