// The colours of letters, zones and cells, on pages whose layout and letters are given.
#include "engine/colour/foreground/text_colour.h"

#include <gmock/gmock.h>

#include "engine/colour/colour_distance.h"
#include "host/page/page.h"
#include "host/services/settings.h"
#include "tests/support/colour_page.h"

namespace zelk::test {
namespace {

// Each word is one letter, and all lie in one zone. Light words are black in the bilevel image too.
std::unique_ptr<CPage> recognised(const ColourPage& drawn, CZone zone, bool scanned = true) {
  auto page = std::make_unique<CPage>();
  const auto scan = std::make_shared<CImage>(scanned ? drawn.scan() : drawn.image);
  const auto ink = std::make_shared<CImage>(scan->size(), Resolution{}, 1);
  for (const ColourWord& word : drawn.words) {
    for (int y = word.box.top; y < word.box.bottom; ++y) {
      for (int x = word.box.left; x < word.box.right; ++x) {
        const RGB8 seen = RGB8::from_packed(scan->GetPixel(x, y));
        // The factor of 2 favours ink: a blurred pixel equally far from both colours still becomes
        // part of the letter. Comparing with the word's own colours also makes light letters
        // black.
        ink->SetPixel(x, y, rgb_distance(seen, word.ink) < 2 * rgb_distance(seen, word.ground));
      }
    }
    LETTER letter;
    letter.code = word.text[0];
    letter.set_rect(word.box);
    letter.ends.set(LetterEnd::word);
    // A letter finds its cell by the top left corner of its word. The zone is still needed here,
    // so it can be moved into the page only after the loop.
    if (zone.table) letter.cell = static_cast<std::uint16_t>(zone.table->cell_at(word.box.left, word.box.top));
    page->GetLetters().AddLetter(letter);
  }
  page->GetLetters().AddLineEnd();
  page->Attach(IMAGEINDEX::preprocessed, scan);
  page->Attach(IMAGEINDEX::bilevel, ink);
  // A copy of its own, so that a test can change the bilevel image without touching this one.
  page->Attach(IMAGEINDEX::recognition, std::make_shared<CImage>(*ink));
  page->InsertOCRZone(-1, std::move(zone));
  return page;
}

CLetterCont::Colours colours_of(const CPage& page, int letter) {
  // Each word was added as one letter, so a word's number in the drawing is also its letter's
  // index here.
  return page.GetLetters().colours(page.GetText()[letter]);
}

MATCHER_P2(IsNear, truth, levels, "") {
  // The marker for no colour must be ruled out first, because unpacking it would yield a colour to
  // compare.
  return is_colour(arg) && max_channel_difference(RGB8::from_packed(arg), truth) <= levels;
}

// The inks repeat every three words, so word 4 must have exactly the colours of word 1. Exact
// equality is asked between words, while the distance from the true ink may reach 30 levels on a
// scan.
TEST(TextColour, GivesTheWordsOfOneInkOneColour) {
  for (const bool by_erosion : {true, false}) {
    ASSERT_EQ(set_value("foreground_thickness", by_erosion ? "1" : "0"), SetResult::done);
    ColourPage drawn({900, 260});
    drawn.write(drawn.image.bounds(), sample_text, {black_ink, red_ink, blue_ink}, {.font = sans});
    const auto page = recognised(drawn, CZone(ZONETYPE::text, drawn.image.bounds()));
    Foreground_text_color(*page, nullptr, RetainColour::own_colours, false);

    for (int word = 0; word < std::ssize(drawn.words); ++word)
      EXPECT_EQ(colours_of(*page, word), colours_of(*page, word % 3));
    // Black is the ordinary colour of text and is recorded as no colour.
    EXPECT_EQ(colours_of(*page, 0).text, no_colour);
    EXPECT_THAT(colours_of(*page, 1).text, IsNear(red_ink, 30));
    EXPECT_THAT(colours_of(*page, 2).text, IsNear(blue_ink, 30));
    // The line end added after the last word has to share that word's colour entry.
    EXPECT_EQ(page->GetText().back().colour_entry, page->GetText()[drawn.words.size() - 1].colour_entry);
  }
  // The setting outlives the loop, so it is put back for the tests that run later.
  THRESHOLD::find("foreground_thickness").front()->reset();
}

// Thin strokes, whose measured colour is corrected on a scan.
TEST(TextColour, KeepsThePureInksOfCleanAndOfRenderedPages) {
  const std::vector<RGB8> inks{{16, 112, 48}, {119, 119, 119}, {224, 112, 0}};
  for (const auto& [ground, rendered] : {std::pair(white_paper, false), {yellow_tint, false}, {yellow_tint, true}}) {
    ColourPage drawn({900, 80}, ground);
    drawn.write(drawn.image.bounds(), u"Passenger steamers returning", inks);
    CZone zone(ZONETYPE::text, drawn.image.bounds());
    // The ground is given and the picture is unscanned, which is why the inks must come back
    // within 1 level here, against 30 on a scan.
    zone.colour = ground.packed();
    const auto page = recognised(drawn, zone, /*scanned=*/false);
    // The rendered case differs by this extra image, which holds the same clean picture.
    if (rendered) page->Attach(IMAGEINDEX::palette, std::make_shared<CImage>(drawn.image));
    Foreground_text_color(*page, nullptr, RetainColour::own_colours, false);
    for (int word = 0; word < 3; ++word) EXPECT_THAT(colours_of(*page, word).text, IsNear(inks[word], 1));
  }
}

TEST(TextColour, TakesTheGroundFromTheZoneOrMeasuresIt) {
  ColourPage drawn({600, 80}, navy_ground);
  drawn.write(drawn.image.bounds(), u"White words", {white_paper});
  CZone zone(ZONETYPE::text, drawn.image.bounds());
  // The zone is captured by reference and copied for each page, so the inverted flag set further
  // down reaches the last call.
  const auto coloured = [&](Colour zone_colour, RetainColour retain) {
    zone.colour = zone_colour;
    std::unique_ptr<CPage> page = recognised(drawn, zone);
    Foreground_text_color(*page, nullptr, retain, false);
    return std::pair{colours_of(*page, 0), page->OCRZone(0).colour};
  };
  using Colours = CLetterCont::Colours;
  const Colour navy = navy_ground.packed();
  EXPECT_EQ(coloured(navy, RetainColour::own_colours), std::pair(Colours{white_colour, navy}, navy));
  // Without colours to retain, the letters get none, and the zone's colour keeps its navy value
  // with the marker for no colour added.
  EXPECT_EQ(coloured(navy, RetainColour::none), std::pair(Colours{}, navy | no_colour));

  // The zone claims white but the picture is navy. The measured ground wins for the letters, and
  // the zone loses its wrong colour.
  const auto [measured, zone_colour] = coloured(white_colour, RetainColour::own_colours);
  EXPECT_EQ(measured.text, white_colour);
  EXPECT_THAT(measured.background, IsNear(navy_ground, 4));
  EXPECT_EQ(zone_colour, no_colour);

  zone.flags.set(ZoneFlag::inverted);
  // In this mode an inverted zone gives plain white on black, whatever ground the picture shows.
  EXPECT_EQ(coloured(no_colour, RetainColour::light_on_dark).first, (Colours{white_colour, black_colour}));
}

TEST(TextColour, MeasuresAnUndecidedTintWhenAsked) {
  ColourPage drawn({600, 80}, yellow_tint);
  drawn.write(drawn.image.bounds(), u"Black words");
  CZone zone(ZONETYPE::text, drawn.image.bounds());
  zone.colour = undecided_colour;
  for (const bool asked : {false, true}) {
    // Scoped to one round of the loop, so the setting doesn't carry over.
    const SettingsScope local_ground{{sts_RetainColor_UseLocalBGColor, asked}};
    const auto page = recognised(drawn, zone);
    Foreground_text_color(*page, nullptr, RetainColour::own_colours, false);
    // Both answers are tested at once: the background must be near the tint when asked for, and
    // must not be when the setting is off.
    EXPECT_EQ(testing::Value(colours_of(*page, 0).background, IsNear(yellow_tint, 4)), asked);
  }
}

// Cells are numbered row by row and touch without gaps. With 3 columns of 100 by 50, cell 4 lies
// in column 1 of row 1 and starts at (100, 50).
CZone table_zone(int rows, int columns, ImageSize cell) {
  std::vector<CELL_INFO> cells(rows * columns);
  for (int index = 0; index < std::ssize(cells); ++index) {
    cells[index].rect =
        tagRECT{0, 0, cell.width, cell.height}.moved(index % columns * cell.width, index / columns * cell.height);
  }
  CZone zone(ZONETYPE::table, {0, 0, columns * cell.width, rows * cell.height});
  zone.table.emplace(std::move(cells));
  zone.colour = white_colour;
  return zone;
}

TEST(CellColour, KeepsTwoShadesUnderUnevenLight) {
  const CZone zone = table_zone(4, 3, {100, 50});
  ColourPage drawn({300, 200});
  for (const int cell : {0, 1, 2, 6, 7, 8}) {
    // The tinted cells are the first and third rows. Their shade drops by up to 6 levels, as cell
    // 8 gives 8 % 5 = 3 steps of 2.
    drawn.fill(zone.table->GetCellInfo(cell).rect, RGB8::from_packed(blue_tint.packed() - 0x020202 * (cell % 5)));
  }
  const auto page = recognised(drawn, zone);
  Foreground_text_color(*page, nullptr, RetainColour::own_colours, false);
  const CTable& table = *page->OCRZone(0).table;
  EXPECT_THAT(table.GetCellColor(0), IsNear(blue_tint, 6));
  // The shaded cells must share one exact colour despite their uneven light, and the odd rows
  // between them must stay without any.
  for (int cell = 0; cell < 12; ++cell)
    EXPECT_EQ(table.GetCellColor(cell), cell / 3 % 2 ? no_colour : table.GetCellColor(0));

  // A second run over the same page has to remove the colours the first one stored; the table is
  // held by reference and so shows the change.
  Foreground_text_color(*page, nullptr, RetainColour::none, false);
  EXPECT_EQ(table.GetCellColor(0), no_colour);
}

TEST(CellColour, IsBlackOnAGreyPageWhereTheCellWasMadeNegative) {
  ColourPage drawn({600, 80});
  drawn.write({10, 10, 290, 80}, u"Dark");
  drawn.write({310, 10, 590, 80}, u"Light");
  const auto page = recognised(drawn, table_zone(1, 2, {300, 80}));
  CImage& picture = *page->GetImage(IMAGEINDEX::preprocessed);
  picture.ConvertImageArea(picture, 8);
  // Just the bilevel image is made negative, in the right cell. The grey picture stays as drawn,
  // so the black ground and white letter expected below can be learnt only from the bilevel image.
  page->GetImage(IMAGEINDEX::bilevel)->InvertRect(&page->OCRZone(0).table->GetCellInfo(1).rect);
  Foreground_text_color(*page, nullptr, RetainColour::own_colours, false);

  EXPECT_EQ(page->OCRZone(0).table->GetCellColor(1), black_colour);
  EXPECT_EQ(colours_of(*page, 0), CLetterCont::Colours{});
  EXPECT_EQ(colours_of(*page, 1), (CLetterCont::Colours{white_colour, black_colour}));
}

}  // namespace
}  // namespace zelk::test
